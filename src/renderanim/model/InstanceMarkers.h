#pragma once

#include <vector>

#include "renderanim/model/RenderModel.h"

namespace ra
{
/// The markers of one model instance: those of its model, those made while it lives, and second names for any
/// of them. All share one numbering, in which -1 is none.
class InstanceMarkers
{
public:
    static constexpr int FirstDynamic = 10000; // below: the model's attachments
    static constexpr int FirstRememberedOfModel = 100000;
    static constexpr int FirstRememberedOfInstance = 200000;

    explicit InstanceMarkers(const RenderModel& model) : mModel(model) {}

    /// It hides earlier ones of its name.
    int AddDynamicMarker(const Marker& marker);

    /// Gives a marker another name, or the name another marker.
    void RememberMarker(int marker, const char* name);

    int GetMarkerIndex(const char* name) const;

    /// In the model's space. The identity for a number that names nothing.
    void GetMarkerTransform(int marker, const RunTimeStruct::Buffer& pose, Math::Matrix43f& out) const;

private:
    struct Dynamic
    {
        Dictionary::Key name;
        int bone;
        Math::Matrix43f transform;
    };

    struct Remembered
    {
        Dictionary::Key name;
        int marker;
    };

    Math::Matrix43f GetDynamicTransform(int marker, const RunTimeStruct::Buffer& pose) const;

    const RenderModel& mModel;
    std::vector<Dynamic> mDynamic;
    std::vector<Remembered> mOfModel, mOfInstance;
};
}

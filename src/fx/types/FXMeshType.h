#pragma once

#include <string>
#include <vector>

#include "fx/data/FXType.h"
#include "fx/data/Reflection.h"
#include "fx/types/FXShapes.h"
#include "renderanim/model/RenderModel.h"

/// A model that spins, grows and fades: a piece of a wreck, a stone. Its materials need a shader of the
/// "fxmesh" kind. Its animations play, its actions don't. Curves run over its life.
class FXMeshType : public FXClass<FXMeshType, FXType>, private ra::RenderModel::Listener
{
public:
    static constexpr const char* ClassName = "FXMeshType";
    static void Describe(Members& members);

    using FXClass::FXClass;
    ~FXMeshType() override;

    float GetLifetime() const override { return duration; }
    bool IsLooping() const override { return loops; }
    uint32_t GetRenderPassMask() const override;
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;

    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override; // not while it has live effects
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    const Inv::ResourceRef& GetModel() const { return mModel; }

    /// Where the materials take their tint in the pose.
    const std::vector<RunTimeStruct::Ref>& GetColourChannels() const { return mColourChannels; }

    std::string mesh;   // below the folder of the effects, unless it has an alias
    float duration = 5; // seconds
    bool loops = false;
    TimeVaryingFloat scale;
    TimeVaryingVector offset;             // in the model's frame, times its length
    TimeVaryingFloat spinX, spinY, spinZ; // ten degrees a second
    TimeVaryingColour colour;
    float scaleEpsilon = 0, rateEpsilon = 0, spinEpsilonX = 0, spinEpsilonY = 0, spinEpsilonZ = 0;
    bool isSpinRandom = false; // either way round
    bool usesDepthTest = false;
    bool isLit = false; // and casts a shadow
    float collisionRadius = 1;

protected:
    void ListProperties() override;

private:
    void OnModelReplaced(const Inv::ResourceRef& replacement) override;
    void FetchModel();
    void ReleaseModel();
    void FindColourChannels(const ra::Mesh& root);

    Inv::ResourceRef mModel;
    std::vector<RunTimeStruct::Ref> mColourChannels;
};

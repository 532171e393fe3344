#pragma once

#include "nis/curves/Controller.h"

namespace NIS
{
/// Where links and look-ats find the streams that they follow.
class TransformSource
{
public:
    /// Null when there is no such stream, or it has no place.
    virtual const TransformController* FindTransformController(uint32_t streamId) const = 0;

protected:
    ~TransformSource() = default;
};

/// Numbers, makes, loads, copies and converts controllers. One for the program; main thread.
class ControllerTable
{
public:
    /// As at the start: the next id is 1, and there are no streams.
    static void Reset();
    static uint32_t TakeId();

    // The cinematic that is being played; may be null.
    static void SetStreams(const TransformSource* streams);
    static const TransformSource* GetStreams();

    // With default children and without channels. Null for a number that is no kind.
    static std::unique_ptr<Controller> CreateController(ControllerKind kind, uint32_t id);
    static std::unique_ptr<Controller> NewController(ControllerKind kind);
    static std::unique_ptr<Controller> CreateWithId(ControllerKind kind, uint32_t id); // 0: a fresh one
    static std::unique_ptr<FloatController> NewFloatController();

    /// A position, and a rotation that looks at another stream.
    static std::unique_ptr<TransformController> NewPRSController();

    // With their empty channels, as streams want them. Id 0: a fresh one.
    static std::unique_ptr<TransformController> NewTransform();
    static std::unique_ptr<FloatController> NewCurve(const char* name, float lower, float upper,
                                                     uint32_t id = 0);
    static std::unique_ptr<ColourController> NewColour(const char* name, uint32_t id = 0);
    static std::unique_ptr<EventController> NewEvents(const char* name, EventKind kind, uint32_t id = 0);

    /// Null, and nothing is read, when the next chunk is no controller. Throws what the reader throws.
    static std::unique_ptr<Controller> LoadController(Chunky& in);

    /// Throws too when the next chunk is no T.
    template<class T> static std::unique_ptr<T> Load(Chunky& in)
    {
        std::unique_ptr<Controller> loaded = LoadController(in);
        if (!dynamic_cast<T*>(loaded.get()))
        {
            RefuseController();
        }
        return std::unique_ptr<T>(static_cast<T*>(loaded.release()));
    }

    /// `keepIds` is about children and keys.
    static std::unique_ptr<Controller> CloneController(const Controller& source, bool keepIds, uint32_t id);

    /// A controller of another kind with the source's keys; null where that isn't possible.
    static std::unique_ptr<Controller> ConvertController(const Controller& source, ControllerKind kind);

private:
    static std::unique_ptr<Controller> CreateBare(ControllerKind kind, uint32_t id);
    [[noreturn]] static void RefuseController();
};
}

#pragma once

#include <cstdint>
#include <string>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"

namespace dca
{
class Action;
}

namespace ra
{
class Atmosphere;
}

/// Actions that a map keeps running at fixed places: smoke, sounds and the like. With an unknown name nothing
/// happens, and the answer is false or 0.
class TerrainActionInterface
{
public:
    /// In which weather an action runs: it needs the bit of each of the three kinds that holds.
    enum Mask : uint32_t
    {
        NoRain = 1,
        Rain = 2,
        Wet = 4,
        Dry = 8,
        Night = 16,
        Dawn = 32,
        Day = 64,
        Dusk = 128,
        Always = 255
    };

    virtual ~TerrainActionInterface() = default;

    /// Not yet started. One of the same name stays as it is.
    virtual bool AddAction(const dca::Action& action, const Math::Vector3f& position,
                           const Math::Matrix3f& rotation) = 0;
    virtual bool RemoveAction(dca::Key name) = 0;

    /// Starts it in place of the one with its name.
    virtual bool ReplaceAction(const dca::Action& action) = 0;

    // One that runs starts again.
    virtual bool SetActionPosition(dca::Key name, const Math::Vector3f& position) = 0;
    virtual bool SetActionRotation(dca::Key name, const Math::Matrix3f& rotation) = 0;

    virtual bool StartAction(dca::Key name) = 0;
    virtual bool StopAction(dca::Key name) = 0;
    virtual void StartActions() = 0;

    /// All of them, and at once: nothing fades out.
    virtual void EndActions() = 0;

    /// Each frame. The atmosphere may be null.
    virtual void Update(float seconds, const ra::Atmosphere* atmosphere) = 0;
    virtual void BroadcastToBindings(uint8_t value) = 0;

    virtual bool GetActionDefinition(dca::Key name, dca::Action& out) const = 0;
    virtual bool GetAction(dca::Key name, dca::Action& action, Math::Vector3f& position,
                           Math::Matrix3f& rotation) const = 0;
    virtual bool GetActionByIndex(size_t index, dca::Key& name, Math::Matrix3f& rotation,
                                  Math::Vector3f& position) const = 0;

    virtual uint32_t GetActionMask(dca::Key name) const = 0;
    virtual bool SetActionMask(dca::Key name, uint32_t mask) = 0;

    /// Starts the actions that have all its bits, and stops the others.
    virtual void SetActiveMask(uint32_t mask) = 0;

    // Whether Update takes the active mask from the atmosphere.
    virtual bool GetAutoMask() const = 0;
    virtual void SetAutoMask(bool isAutomatic) = 0;

    /// "1", "2", ...
    virtual std::string NextName() = 0;
};

#pragma once

#include <cstdint>

namespace MathCollision
{
class Proxy;
}

namespace Viz
{
class Factory;
class Object;

/// What the manager knows about an object. The object itself writes here, from Init on.
struct Record
{
    /// Views that an object may be seen in: bit 0 is view class 0, and so on.
    enum RenderMask : uint32_t
    {
        InWorld = 1,
        InShadows = 2,
        InReflections = 4
    };

    enum Request : uint8_t
    {
        UpdateWhilePaused = 0x04, // Update is called with 0 seconds, too
        UpdatePose = 0x10,
        UpdatePhysics = 0x20,
        UpdateTransform = 0x40,
        UpdateMarkers = 0x80
    };

    /// Objects of a lower depth are updated before those of a higher one.
    enum Depth : uint8_t
    {
        Units = 0,    // up to 9: what hangs on a unit follows it
        Ground = 10,  // from here on objects reach for things that only one thread may touch
        Effects = 20, // the units move them
        Others = 100
    };

    /// After renderMask or visible was written directly.
    void ApplyMask();

    Object* object = nullptr;
    Factory* factory = nullptr;
    MathCollision::Proxy* proxies[2] = {}; // for views, for questions about places

    uint32_t renderMask = 0;
    bool visible = true;
    bool latent = false;   // out of view it is updated every quarter of a second, otherwise not at all
    bool notify = true;    // wants OnEnterView and OnLeaveView
    bool refresh = false;  // wants one Refresh
    bool removed = false;  // goes at the next flush
    bool occludes = false; // keeps light from the ground close to it; to be said in Init
    uint8_t requests = 0;
    uint8_t depth = Others;
    float scale = 1; // above 1: is still drawn when it looks smaller
};
}

#pragma once

#include <cstdint>

class WorldScene;

/// An image of the world in more pixels than the screen has: the screen shows one tile after the other, and
/// each is saved. ViewSwitches say how many, and when.
class SuperScreenshot
{
public:
    /// Saves "NAME_Row 0_Col 0.tga" and so on into the folder of screenshots. False when one can't be
    /// written. Within a frame, outside all scenes.
    static bool Capture(WorldScene& scene, const char* name);

    /// After the scenes of each frame: saves "Timed" or "Timed0001" and so on when the interval has passed.
    static void CaptureWhenDue();
};

#pragma once

#include <optional>

#include "kits/calc/Camera.h"

class CameraMan;

namespace NIS
{
class Cinematic;

/// The camera's way from the game into a cinematic, and out of it. One without cameras takes the same time,
/// and the camera stands still.
class CameraTransition
{
public:
    void StartIn(const MathPrim::Camera& gameCamera, const Cinematic& cinematic);

    /// Puts the game's camera where the cinematic ends.
    void StartOut(CameraMan& gameCamera, const Cinematic& cinematic);

    /// True once it has arrived.
    bool Update(float seconds, MathPrim::Camera& camera);

    struct Times
    {
        float in = 1, out = 1; // seconds
    } times;

    /// Where the way out leads instead of to the game's camera: the first one of another cinematic.
    std::optional<MathPrim::Camera> outTarget;

private:
    struct Blend
    {
        void Apply(float share, MathPrim::Camera& camera) const;

        MathPrim::Camera from, to;
    };

    std::optional<Blend> mBlend;
    float mDuration = 0, mRemaining = 0;
};
}

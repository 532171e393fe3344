#pragma once

#include "terrain/paint/CompositeJob.h"
#include "terrain/paint/FastRectPacker.h"

namespace Dirt::TT
{
/// Decides where the pictures of all areas in sight lie. The first four take a quarter of the primary target
/// each and keep it as long as they are among the first. The others share the secondary target, all reduced
/// alike until they fit.
class Packer
{
public:
    struct Size
    {
        int width, height; // texels
    };

    /// Most important first. Where the packer was asked for the same layout before, the jobs come as `kept`:
    /// what was painted there is still good. Areas that no longer fit at a hundredth of their size get no
    /// job.
    void Pack(const std::vector<AreaRequest>& requests, Size primary, Size secondary,
              std::vector<CompositeJob>& toDraw, std::vector<CompositeJob>& kept);

    /// Forgets what was painted.
    void Reset();

    /// How much the areas in the secondary target had to be reduced, 0 to 1.
    float GetScale() const { return mScale; }

private:
    static constexpr size_t QuadrantCount = 4;

    bool PackAt(float scale, const std::vector<AreaRequest>& requests, Size secondary);

    std::vector<CompositeJob> mQuadrants, mPacked; // the last layout
    std::vector<CompositeJob> mAttempt;
    FastRectPacker mRectPacker;
    float mScale = 1;
};
}

#pragma once

#include <deque>

#include "kits/world/Paths.h"
#include "simvis/walls/WallSpline.h"

/// The walls of a world.
class WallSplineManager : public WallSplineInterface
{
public:
    /// Reads the next chunk if that is a WALS folder, and joins the sections' models. The world has its
    /// entities and its terrain by now. Throws Chunky::Exception for a damaged chunk.
    static std::unique_ptr<WallSplineManager> Create(Chunky& in, World& world);

    void Save(Chunky& out) const;

    /// Without sections, and with the next id.
    WallSpline& CreateSpline();

    bool FindSection(Entity* entity, int& spline, int& section) override;
    bool GetSectionEntity(int spline, int section, Entity*& out) override;

private:
    void ReadSpline(Chunky& in, World& world);

    std::deque<WallSpline> mSplines;
    uint32_t mNextId = 0;
};

#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/world/Fwd.h"

/// Where the units stand at the beginning of a frame, sorted into squares, so that a search for neighbours
/// needn't look at all others. Its order depends on places and ids alone.
class UnitGrid
{
public:
    struct Unit
    {
        Entity* entity;
        const Player* owner; // null: neutral
        Math::Vector2f place;
        float radius;
        int32_t team;
        uint32_t id;
        bool moves, fights, canBeHurt;
    };

    void SetSize(float sizeX, float sizeZ);
    void Rebuild(const std::vector<Entity*>&);

    /// Calls f(const Unit&) for everything in the squares that a circle touches; f tests the distance itself.
    template<class F> void ForEachNear(Math::Vector2f centre, float radius, F&& f) const
    {
        const int firstX = Index(centre.x - radius, mHalfX, mWidth);
        const int lastX = Index(centre.x + radius, mHalfX, mWidth);
        const int lastZ = Index(centre.y + radius, mHalfZ, mHeight);
        for (int z = Index(centre.y - radius, mHalfZ, mHeight); z <= lastZ; ++z)
        {
            const uint32_t end = mStart[size_t(z * mWidth + lastX + 1)];
            for (uint32_t i = mStart[size_t(z * mWidth + firstX)]; i < end; ++i)
            {
                f(mUnits[i]);
            }
        }
    }

    /// The nearest enemy of `owner` whose edge lies within the range; those who can shoot come first. 0 for
    /// none. So that an army doesn't fire at one man, he counts as farther away for each group that fights
    /// him already, as `countRivals` tells.
    uint32_t FindEnemy(const Player* owner, Math::Vector2f centre, float range,
                       std::span<const uint32_t> except,
                       const std::function<int(uint32_t enemy)>& countRivals) const;

    float GetLargestRadius() const { return mLargestRadius; } // of all things

private:
    static constexpr float SquareSize = 8;
    static constexpr float Crowding = 5; // for each rival

    static int Index(float coordinate, float half, int count)
    {
        const float square = (coordinate + half) * (1 / SquareSize);
        if (square < 0)
        {
            return 0;
        }
        if (square >= float(count))
        {
            return count - 1;
        }
        return int(square);
    }

    float mHalfX = 0, mHalfZ = 0;
    int mWidth = 1, mHeight = 1;
    float mLargestRadius = 0;
    std::vector<uint32_t> mStart = {0, 0}; // first unit of each square, one more for the end
    std::vector<Unit> mUnits;
    std::vector<Unit> mUnsorted;
    std::vector<uint32_t> mSquares; // of mUnsorted
};

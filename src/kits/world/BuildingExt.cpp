#include "kits/world/BuildingExt.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"

namespace
{
constexpr float CrackingShare = 0.3f;  // of a panel's health
constexpr float HullTolerance = 0.05f; // faces are given to the centimetre
}

BuildingExt::BuildingExt(const BuildingBag& bag) : mBag(&bag)
{
    for (const BuildingFace& face : bag.faces)
    {
        for (int i = 0; i < face.columns * face.rows; ++i)
        {
            const int column = i % face.columns, row = i / face.columns;
            mPanels.push_back({&face, column, row,
                               face.corner + face.across * ((float(column) + 0.5f) / float(face.columns)) +
                                   face.down * ((float(row) + 0.5f) / float(face.rows))});
        }
    }
}

/// A gable's face is a rectangle, of which the roof cuts two corners off.
bool BuildingExt::IsOnHull(const Math::Vector3f& place) const
{
    return std::ranges::all_of(mBag->faces, [&](const BuildingFace& face) {
        return Math::Dot(place - face.corner, face.GetNormal()) <= HullTolerance;
    });
}

std::optional<BuildingExt::Hit> BuildingExt::Trace(const Math::Vector3f& origin, const Math::Vector3f& way,
                                                   float reach) const
{
    std::optional<Hit> hit;
    uint32_t next = 0;
    for (const BuildingFace& face : mBag->faces)
    {
        const uint32_t first = std::exchange(next, next + uint32_t(face.columns * face.rows));
        const float approach = Math::Dot(way, face.GetNormal());
        const float t = approach != 0 ? Math::Dot(face.corner - origin, face.GetNormal()) / approach : -1;
        if (!(t >= 0 && t < reach))
        {
            continue;
        }
        const Math::Vector3f place = origin + way * t;
        const float u = Math::Dot(place - face.corner, face.across) / Math::LengthSquared(face.across);
        const float v = Math::Dot(place - face.corner, face.down) / Math::LengthSquared(face.down);
        if (!(u >= 0 && u < 1 && v >= 0 && v < 1) || !IsOnHull(place))
        {
            continue;
        }
        const int column = std::min(int(u * float(face.columns)), face.columns - 1);
        const int row = std::min(int(v * float(face.rows)), face.rows - 1);
        if (const uint32_t panel = first + uint32_t(row * face.columns + column); GetState(panel) != Broken)
        {
            hit = {panel, place};
            reach = t;
        }
    }
    return hit;
}

void BuildingExt::Damage(const Hit& hit, float amount, float radius)
{
    for (uint32_t i = 0; i < mPanels.size(); ++i)
    {
        const float distance = Math::Length(mPanels[i].middle - hit.place);
        const float share = i == hit.panel ? 1 : distance < radius ? 1 - distance / radius : 0;
        const State before = GetState(i);
        mPanels[i].damage = std::min(mPanels[i].damage + amount * share, mBag->panelHealth);
        mRevision += GetState(i) != before;
    }
}

BuildingExt::State BuildingExt::GetState(uint32_t panel) const
{
    const float damage = mPanels[panel].damage;
    if (damage >= mBag->panelHealth)
    {
        return Broken;
    }
    if (damage >= mBag->panelHealth * CrackingShare)
    {
        return Cracked;
    }
    return Intact;
}

Math::Vector3f BuildingExt::GetNormal(uint32_t panel) const
{
    return mPanels[panel].face->GetNormal();
}

uint8_t BuildingExt::GetBrokenNeighbours(uint32_t panel) const
{
    constexpr int steps[8][2] = {{0, -1}, {0, 1}, {1, 0}, {-1, 0}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};
    const Panel& own = mPanels[panel];
    uint8_t bits = 0;
    for (int bit = 0; bit < 8; ++bit)
    {
        const auto [right, down] = steps[bit];
        const int column = own.column + right, row = own.row + down;
        if (column >= 0 && column < own.face->columns && row >= 0 && row < own.face->rows &&
            GetState(uint32_t(int(panel) + down * own.face->columns + right)) == Broken)
        {
            bits |= uint8_t(1 << bit);
        }
    }
    return bits;
}

void BuildingExt::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(GetPanelCount());
    for (const Panel& panel : mPanels)
    {
        out.WriteF32(panel.damage);
    }
}

void BuildingExt::LoadState(ByteStreamAdapter& in)
{
    if (in.ReadU32() != GetPanelCount())
    {
        throw Chunky::Exception("a building has other panels than its saved state",
                                Chunky::Exception::BadData);
    }
    for (Panel& panel : mPanels)
    {
        panel.damage = in.ReadF32();
        if (!(panel.damage >= 0))
        {
            throw Chunky::Exception("a panel with less than no damage", Chunky::Exception::BadData);
        }
    }
    ++mRevision;
}

BuildingExt* FindPanels(const Entity& entity)
{
    return entity.GetController() ? entity.GetController()->Get<BuildingExt>() : nullptr;
}

#include "kits/world/Crater.h"

#include <algorithm>

#include "kits/world/Appearance.h"
#include "kits/world/Flat.h"
#include "kits/world/TerrainVis.h"
#include "kits/world/World.h"

namespace
{
// In radii of the bowl.
constexpr float CraterDepth = 0.3f, RimHeight = 0.07f, RimEnd = 1.6f, BurntReach = 1.9f;

class CraterBrush : public SimDeformationBrush
{
public:
    explicit CraterBrush(float radius) : mRadius(radius) {}
    uint32_t GetWidth() const override { return Size; }
    uint32_t GetHeight() const override { return Size; }
    uint32_t GetPassCount() const override { return 1; }
    bool IsClamped() const override { return true; }
    bool Marks(uint32_t, uint32_t) const override { return false; }

    float NewHeight(uint32_t, uint32_t u, uint32_t v, float current, float centre, float average,
                    float) const override
    {
        const float x = (float(u) + 0.5f) * 2 / Size - 1, y = (float(v) + 0.5f) * 2 / Size - 1;
        const float away = Flat::Length({x, y}) * RimEnd;
        const float bowl = std::max(1 - away * away, 0.0f);
        const float rim = std::max(1 - std::fabs(away - 1) / (RimEnd - 1), 0.0f);
        // The deeper the hollow that it lands in, the less a shell adds: a barrage digs no well.
        const float strength = std::clamp(1 - (average - centre) / (CraterDepth * mRadius), 0.0f, 1.0f);
        return current + strength * mRadius * (RimHeight * rim - CraterDepth * bowl);
    }

private:
    static constexpr uint32_t Size = 32;
    float mRadius;
};

void SettleUnits(World& world, Flat::Vec place, float reach)
{
    for (Entity* entity : world.GetEntities())
    {
        const Flat::Vec at = Flat::Of(entity->GetPosition());
        if (!entity->CanMove() || Flat::Distance(at, place) > reach)
        {
            continue;
        }
        Math::Matrix43f transform = entity->GetTransform();
        transform.row[3].y =
            world.MakeTransform(at, {0, 1}, entity->GetBlueprint()->QueryBag<MoveBag>().canSwim).row[3].y;
        entity->SetTransform(transform, true, 1);
        if (Appearance* appearance = entity->GetAppearance())
        {
            appearance->ShowNewGround();
        }
    }
}
}

void MakeCrater(World& world, const Math::Vector2f& place, float radius)
{
    SimTerrain* terrain = world.GetTerrain();
    SimTerrainDeformationInterface* ground = terrain ? terrain->GetDeformationInterface() : nullptr;
    if (!ground || !(radius > 0))
    {
        return;
    }
    const float side = 2 * radius * RimEnd;
    delete ground->Deform(place, {side, side}, 0, CraterBrush(radius), false);
    SettleUnits(world, place, side / 2 + 2 * terrain->GetCellSize());

    auto* visible = dynamic_cast<TerrainVis*>(terrain);
    if (TerrainGrassInterface* grass = visible ? visible->GetGrassManager() : nullptr)
    {
        grass->ClearGrass(place, radius);
        grass->DamageGrass(place, radius * BurntReach, TerrainGrassInterface::Burnt);
    }
}

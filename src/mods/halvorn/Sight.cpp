#include "mods/halvorn/Sight.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/world/Appearance.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNS");
constexpr uint32_t DataVersion = 4, FirstVersionWithBuildings = 2, FirstVersionWithPoints = 3,
                   FirstVersionWithDead = 4;
constexpr int MaxCells = 2048; // along a side

int CountCells(float size)
{
    return std::clamp(int(std::ceil(size / Sight::CellSize)), 1, MaxCells);
}

/// Column or row of a place, from the middle of the map. Far outside for one that isn't a number.
int FindCell(float place, int count)
{
    constexpr float far = 2 * MaxCells;
    const float cell = std::floor(place / Sight::CellSize + float(count) / 2);
    return int(std::min(std::max(-far, cell), far)); // in this order, not-a-number becomes -far
}

AnimatorFactoryInterface* GetAnimatorFactory()
{
    const World* world = World::Current();
    return world && world->GetEngine() ? world->GetEngine()->GetAnimatorFactory() : nullptr;
}

/// Shows a building that is no longer there.
void ShowFallen(Sight::Building& building)
{
    AnimatorFactoryInterface* factory = GetAnimatorFactory();
    const auto* looks = building.kind->FindBag<EntityExtInfo>();
    if (building.animator || !factory || !looks || looks->modelName.empty())
    {
        return;
    }
    const std::string model = ToLowerAscii("art\\models\\" + looks->modelName);
    building.animator = factory->CreateAnimator(model.c_str(), building.place, 0);
    if (!building.animator)
    {
        return;
    }
    building.animator->SetVisualSaved(false); // made anew after loading
    building.animator->SetActionParameter(dca::GetKey("player"), dca::GetKey(std::to_string(building.owner)));
    building.animator->StartAction(dca::GetKey("team_colour"), 0, 0, nullptr, true);
}

void HideFallen(Sight::Building& building)
{
    AnimatorFactoryInterface* factory = GetAnimatorFactory();
    if (EntityAnimator* animator = std::exchange(building.animator, nullptr); animator && factory)
    {
        factory->DestroyAnimator(animator);
    }
}

Appearance::Outline ChooseOutline(const World& world, const Entity& entity, const Player* viewer)
{
    if (CaptureExt::Find(entity))
    {
        return Appearance::NoOutline; // a flag pole hides nothing
    }
    if (!entity.CanMove())
    {
        return Appearance::Environment;
    }
    if (!entity.IsAlive() || !entity.GetOwner())
    {
        return Appearance::NoOutline;
    }
    if (entity.GetOwner() == viewer)
    {
        return Appearance::Self;
    }
    return world.AreEnemies(viewer, entity.GetOwner()) ? Appearance::Enemy : Appearance::Ally;
}
}

void Sight::Start(const World& world, bool isLandKnown)
{
    const SimTerrain* terrain = world.GetTerrain();
    mWidth = CountCells(terrain ? float(terrain->GetMapSizeX()) : 512);
    mHeight = CountCells(terrain ? float(terrain->GetMapSizeZ()) : 512);
    mCells.resize(size_t(mWidth) * size_t(mHeight), Anywhere | (isLandKnown ? uint32_t(Explored) : 0));
    mFrame = ~0u;
}

void Sight::Update(World& world, const Player* viewer)
{
    const uint32_t viewerId = viewer ? viewer->GetID() : 0;
    const bool isStarted = !mCells.empty(); // not in a match without an interface
    if (!isStarted || (world.GetCurrentFrame() == mFrame && viewerId == mViewerId))
    {
        return;
    }
    mFrame = world.GetCurrentFrame();
    if (mViewerId && viewerId && viewerId != mViewerId)
    {
        ForgetAll(); // another one's
    }
    mViewerId = viewerId;
    if (viewer)
    {
        LookAround(world, *viewer);
        for (const Entity* entity : world.GetEntities()) // a building is found as a whole
        {
            const Math::Vector2f place = Flat::Of(entity->GetPosition());
            if (!entity->CanMove() && entity->GetRadius() > CellSize && KnowsPlace(place))
            {
                Explore(place, entity->GetRadius() + CellSize);
            }
        }
    }
    else
    {
        std::fill(mCells.begin(), mCells.end(), Seen | Explored | Anywhere);
    }
    Shade();
    ++mVersion;
    RememberBuildings(world, viewer);
    RememberDead(world);
    RememberPoints(world, viewer);
    ShowEntities(world, viewer);
}

void Sight::RememberBuildings(World& world, const Player* viewer)
{
    const auto find = [this](uint32_t id) { return std::ranges::find(mBuildings, id, &Building::entity); };
    for (const Entity* entity : world.GetEntities())
    {
        const bool isFound = viewer && !entity->CanMove() && entity->IsAlive() &&
                             entity->GetMaxHealth() > 0 && world.AreEnemies(viewer, entity->GetOwner()) &&
                             Sees(*entity);
        if (isFound && find(entity->GetID()) == mBuildings.end())
        {
            mBuildings.push_back({entity->GetID(), entity->GetOwner()->GetID(), entity->GetBlueprint(),
                                  entity->GetTransform(), true, nullptr});
        }
    }
    std::erase_if(mBuildings, [&](Building& building) {
        const Entity* entity = world.FindEntity(building.entity);
        const bool stands = entity && entity->IsAlive();
        building.isSeen = stands ? Sees(*entity) : SeesPlace(Flat::Of(building.place.row[3]));
        if (building.isSeen || stands)
        {
            HideFallen(building);
        }
        else
        {
            ShowFallen(building);
        }
        return building.isSeen && !stands;
    });
}

void Sight::RememberDead(const World& world)
{
    std::vector<uint32_t> dead;
    for (const Entity* entity : world.GetEntities()) // by id
    {
        if (!entity->IsAlive() && Knows(*entity))
        {
            dead.push_back(entity->GetID());
        }
    }
    mDead = std::move(dead);
}

/// Nobody sees who takes a point far away, but each side knows which ones are its own.
void Sight::RememberPoints(const World& world, const Player* viewer)
{
    const auto isOurs = [&](const Player* owner) { return owner && !world.AreEnemies(viewer, owner); };
    for (const Entity* point : world.GetEntities())
    {
        if (!CaptureExt::Find(*point))
        {
            continue;
        }
        const Player* owner = point->GetOwner();
        const std::pair now(point->GetID(), owner ? owner->GetID() : 0);
        const auto known = std::ranges::find(mPointOwners, now.first, &std::pair<uint32_t, uint32_t>::first);
        if (known == mPointOwners.end())
        {
            mPointOwners.push_back(now);
        }
        else if (!viewer || SeesPlace(Flat::Of(point->GetPosition())) || isOurs(owner) ||
                 isOurs(FindPointOwner(*point)))
        {
            *known = now;
        }
    }
}

const Player* Sight::FindPointOwner(const Entity& point) const
{
    World* world = World::Current();
    const auto known = std::ranges::find(mPointOwners, point.GetID(), &std::pair<uint32_t, uint32_t>::first);
    if (!world || known == mPointOwners.end())
    {
        return point.GetOwner();
    }
    const Player* owner = world->GetPlayerManager().GetPlayerFromID(known->second);
    return owner && owner->IsPlayerDead() ? nullptr : owner; // the beaten hold nothing
}

void Sight::ForgetAll()
{
    std::ranges::for_each(mBuildings, &HideFallen);
    mBuildings.clear();
    mDead.clear();
    mPointOwners.clear();
}

/// Armies see the same ground many times over. So each unit only marks where its sight begins and ends in a
/// row, and one walk over the map counts who sees a cell.
void Sight::LookAround(const World& world, const Player& viewer)
{
    const size_t stride = size_t(mWidth) + 1;
    mEdges.assign(stride * size_t(mHeight), 0);
    for (const Entity* entity : world.GetEntities())
    {
        if (!entity->GetOwner() || !entity->IsAlive() || world.AreEnemies(&viewer, entity->GetOwner()))
        {
            continue;
        }
        const auto* info =
            entity->GetBlueprint() ? entity->GetBlueprint()->FindBag<EntityExtInfo>() : nullptr;
        ForEachRow(Flat::Of(entity->GetPosition()), info ? info->sight : 0, [&](int row, int first, int end) {
            ++mEdges[size_t(row) * stride + size_t(first)];
            --mEdges[size_t(row) * stride + size_t(end)];
        });
    }
    for (size_t row = 0; row < size_t(mHeight); ++row)
    {
        const int32_t* edge = mEdges.data() + row * stride;
        uint32_t* cell = mCells.data() + row * size_t(mWidth);
        int32_t viewers = 0;
        for (const uint32_t* end = cell + mWidth; cell != end; ++cell)
        {
            viewers += *edge++;
            *cell = (*cell & ~uint32_t(Seen)) | (viewers ? uint32_t(Seen | Explored) : 0);
        }
    }
}

/// Calls function(row, first, end) for the columns of each row that lie within the radius.
template<class Function> void Sight::ForEachRow(Math::Vector2f place, float radius, Function function) const
{
    const int column = FindCell(place.x, mWidth), row = FindCell(place.y, mHeight);
    radius /= CellSize;
    const int reach = int(std::min(radius, float(MaxCells)));
    for (int y = std::max(row - reach, 0); y <= std::min(row + reach, mHeight - 1); ++y)
    {
        const float away = float(y - row);
        const int half = int(std::sqrt(std::max(radius * radius - away * away, 0.0f)));
        const int first = std::max(column - half, 0), end = std::min(column + half + 1, mWidth);
        if (first < end)
        {
            function(y, first, end);
        }
    }
}

void Sight::Explore(Math::Vector2f place, float radius)
{
    ForEachRow(place, radius, [this](int row, int first, int end) {
        uint32_t* cells = mCells.data() + size_t(row) * size_t(mWidth);
        for (int x = first; x < end; ++x)
        {
            cells[x] |= Explored;
        }
    });
}

void Sight::Shade()
{
    constexpr MathPrim::PackedColour unknown = 0xB0080A0C, explored = 0x68080A0C;
    mShades.resize(mCells.size());
    std::transform(mCells.begin(), mCells.end(), mShades.begin(), [](uint32_t cell) {
        return cell & Seen ? 0 : cell & Explored ? explored : unknown;
    });
}

/// Hides the enemies out of sight and what stands in unknown land, and lets units show through what stands in
/// front of them.
void Sight::ShowEntities(const World& world, const Player* viewer) const
{
    for (const Entity* entity : world.GetEntities())
    {
        Appearance* appearance = entity->GetAppearance();
        if (!appearance)
        {
            continue;
        }
        entity->GetActor()->SetVisible(Knows(*entity) && KnowsPlace(Flat::Of(entity->GetPosition())));
        appearance->SetInSight(SeesPlace(Flat::Of(entity->GetPosition())));
        appearance->ShowOutline(ChooseOutline(world, *entity, viewer));
        if (CaptureExt::Find(*entity))
        {
            const Player* owner = FindPointOwner(*entity);
            appearance->PretendOwner(SeesPlace(Flat::Of(entity->GetPosition()))
                                         ? std::nullopt
                                         : std::optional(owner ? owner->GetID() : 0));
        }
    }
}

void Sight::ShowAll(const World& world)
{
    for (const Entity* entity : world.GetEntities())
    {
        Appearance* appearance = entity->GetAppearance();
        if (!appearance)
        {
            continue;
        }
        entity->GetActor()->SetVisible(true);
        appearance->SetInSight(true);
        appearance->ShowOutline(Appearance::NoOutline);
        appearance->PretendOwner(std::nullopt);
    }
    std::ranges::for_each(mBuildings, &HideFallen);
    mFrame = ~0u;
}

bool Sight::KnowsPlace(Math::Vector2f place) const
{
    const size_t column = size_t(std::clamp(FindCell(place.x, mWidth), 0, mWidth - 1)),
                 row = size_t(std::clamp(FindCell(place.y, mHeight), 0, mHeight - 1));
    return mCells[row * size_t(mWidth) + column] & Explored;
}

bool Sight::SeesPlace(Math::Vector2f place) const
{
    const int column = FindCell(place.x, mWidth), row = FindCell(place.y, mHeight);
    const bool isOnMap = column >= 0 && row >= 0 && column < mWidth && row < mHeight;
    return isOnMap && mCells[size_t(row) * size_t(mWidth) + size_t(column)] & Seen;
}

bool Sight::Sees(const Entity& entity) const
{
    World* world = World::Current();
    const Player* viewer =
        world && mViewerId ? world->GetPlayerManager().GetPlayerFromID(mViewerId) : nullptr;
    if (!viewer || entity.GetMaxHealth() <= 0 || !world->AreEnemies(viewer, entity.GetOwner()))
    {
        return true;
    }
    const Math::Vector3f place = entity.GetPosition();
    return SeesPlace({place.x, place.z});
}

bool Sight::Knows(const Entity& entity) const
{
    return Sees(entity) ||
           (entity.IsAlive() ? std::ranges::count(mBuildings, entity.GetID(), &Building::entity) > 0
                             : std::ranges::binary_search(mDead, entity.GetID()));
}

const Player* Sight::Building::FindOwner() const
{
    World* world = World::Current();
    return world ? world->GetPlayerManager().GetPlayerFromID(owner) : nullptr;
}

void Sight::Save(Chunky& out) const
{
    std::vector<uint8_t> bits((mCells.size() + 7) / 8);
    for (size_t i = 0; i < mCells.size(); ++i)
    {
        bits[i / 8] |= uint8_t((mCells[i] & Explored ? 1 : 0) << i % 8);
    }
    out.WriteDataChunk(DataChunk, DataVersion);
    out.WriteU32(uint32_t(mWidth));
    out.WriteU32(uint32_t(mHeight));
    out.WriteU32(uint32_t(bits.size()));
    out.WriteArray(bits.data(), bits.size());
    out.WriteU32(uint32_t(mBuildings.size()));
    for (const Building& building : mBuildings)
    {
        out.WriteU32(building.entity);
        out.WriteU32(building.owner);
        out.WriteString(building.kind->GetName());
        for (const Math::Vector3f& row : building.place.row)
        {
            for (const float value : {row.x, row.y, row.z})
            {
                out.WriteF32(value);
            }
        }
    }
    out.WriteU32(uint32_t(mPointOwners.size()));
    for (const auto& [point, owner] : mPointOwners)
    {
        out.WriteU32(point);
        out.WriteU32(owner);
    }
    out.WriteU32(uint32_t(mDead.size()));
    std::ranges::for_each(mDead, [&out](uint32_t entity) { out.WriteU32(entity); });
    out.PopChunk();
}

void Sight::LoadBuildings(Chunky& in)
{
    constexpr size_t leastBytes = 3 * 4 + 12 * 4; // of one
    for (uint32_t left = in.ReadCount(leastBytes); left > 0; --left)
    {
        Building building{in.ReadU32(), in.ReadU32(), nullptr, {}, false, nullptr};
        std::string kind;
        in.ReadString(kind);
        bool isSound = true;
        for (Math::Vector3f& row : building.place.row)
        {
            for (float* value : {&row.x, &row.y, &row.z})
            {
                *value = in.ReadF32();
                isSound &= std::isfinite(*value);
            }
        }
        const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(kind.c_str());
        building.kind = group;
        if (isSound && group && group->GetKind() == EntityGroupKind && group->IsUsable())
        {
            mBuildings.push_back(building);
        }
    }
}

void Sight::Load(Chunky& in)
{
    ForgetAll();
    const uint32_t version = in.ReadDataChunk(DataChunk, DataVersion).GetVersion();
    const uint32_t width = in.ReadU32(), height = in.ReadU32();
    std::vector<uint8_t> bits(in.ReadCount(1));
    in.ReadArray(bits.data(), bits.size());
    if (version >= FirstVersionWithBuildings)
    {
        LoadBuildings(in);
    }
    for (uint32_t left = version >= FirstVersionWithPoints ? in.ReadCount(2 * 4) : 0; left > 0; --left)
    {
        const uint32_t point = in.ReadU32();
        mPointOwners.emplace_back(point, in.ReadU32());
    }
    for (uint32_t left = version >= FirstVersionWithDead ? in.ReadCount(4) : 0; left > 0; --left)
    {
        mDead.push_back(in.ReadU32());
    }
    std::ranges::sort(mDead);
    in.PopChunk();
    if (width != uint32_t(mWidth) || height != uint32_t(mHeight) || bits.size() < (mCells.size() + 7) / 8)
    {
        return; // of another map: this one is explored anew
    }
    for (size_t i = 0; i < mCells.size(); ++i)
    {
        mCells[i] = Anywhere | (bits[i / 8] >> i % 8 & 1 ? uint32_t(Explored) : 0);
    }
    mFrame = ~0u;
}
}

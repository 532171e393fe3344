#include "terrain/TerrainActionManager.h"

#include <algorithm>
#include <map>

#include "dca/ActionDatabase.h"
#include "dca/KeyText.h"
#include "fx/FXManager.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/world/SimTerrain.h"
#include "scene/weather/Atmosphere.h"

namespace Dirt
{
namespace
{
constexpr uint32_t TerrainActionsChunk = dbChannel("TACT");
constexpr int LeastDensityForEffects = 2;

/// Effects that start while it lives are part of the scenery.
class AmbientEffectsScope
{
public:
    AmbientEffectsScope() { Set(true); }
    ~AmbientEffectsScope() { Set(mWasSet); }

private:
    void Set(bool isSet)
    {
        if (mEffects)
        {
            mEffects->SetTerrainActionsRunning(isSet);
        }
    }

    FXManager* const mEffects = FXManager::Instance();
    const bool mWasSet = mEffects && mEffects->AreTerrainActionsRunning();
};

uint32_t GetWeatherMask(const ra::Atmosphere& atmosphere)
{
    using Mask = TerrainActionInterface;
    constexpr float leastWetness = 0.25f;
    return (atmosphere.StateA() == 0 ? Mask::NoRain : Mask::Rain) | Mask::Night << atmosphere.StateB() |
           (atmosphere.StateC() < leastWetness ? Mask::Dry : Mask::Wet);
}

bool IsTooDear(const dca::Action& action)
{
    const FXManager* effects = FXManager::Instance();
    return effects && effects->GetDensity() < LeastDensityForEffects &&
           std::ranges::count(action.GetCommands(), "fx_attach", &dca::Command::GetName) > 0;
}
}

int TerrainActionManager::ActionContext::TriggerEvent(dca::Key action, bool allowsLooping, float timeOffset,
                                                      const Math::Matrix43f* transform)
{
    return mManager.Start(action, transform ? *transform : GetCurrentTransform(), allowsLooping, timeOffset);
}

void TerrainActionManager::ActionContext::StopTrigger(int handle)
{
    if (handle != 0)
    {
        StopAction(handle);
    }
}

bool TerrainActionManager::ActionContext::GetMarkerTransform(int, Math::Matrix43f& out)
{
    out = GetCurrentTransform();
    return true;
}

bool TerrainActionManager::ActionContext::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out)
{
    const SimTerrainHit hit = mTerrain.TraceRayResult(ray.origin, ray.direction, true, 0);
    if (hit.type != 0)
    {
        out = hit.hit;
    }
    return hit.type != 0;
}

TerrainActionManager::TerrainActionEntry* TerrainActionManager::Find(dca::Key name)
{
    const auto found = std::ranges::find(mEntries, name, [](auto& entry) { return entry.action.GetName(); });
    return found == mEntries.end() ? nullptr : &*found;
}

const TerrainActionManager::TerrainActionEntry* TerrainActionManager::Find(dca::Key name) const
{
    return const_cast<TerrainActionManager*>(this)->Find(name);
}

bool TerrainActionManager::AddAction(const dca::Action& action, const Math::Vector3f& position,
                                     const Math::Matrix3f& rotation)
{
    if (!Find(action.GetName()))
    {
        mEntries.push_back({action, Matrix43::Make(rotation, position)});
    }
    return true;
}

bool TerrainActionManager::RemoveAction(dca::Key name)
{
    return StopAction(name) &&
           std::erase_if(mEntries, [=](auto& entry) { return entry.action.GetName() == name; });
}

bool TerrainActionManager::ReplaceAction(const dca::Action& action)
{
    TerrainActionEntry* entry = Find(action.GetName());
    if (entry)
    {
        entry->action = action;
    }
    return StartAction(action.GetName());
}

bool TerrainActionManager::Move(TerrainActionEntry& entry, const Math::Matrix43f& placement)
{
    entry.placement = placement;
    return entry.runningId == 0 || StartAction(entry.action.GetName());
}

bool TerrainActionManager::SetActionPosition(dca::Key name, const Math::Vector3f& position)
{
    TerrainActionEntry* entry = Find(name);
    return entry && Move(*entry, Matrix43::Make(Matrix3::FromMatrix43(entry->placement), position));
}

bool TerrainActionManager::SetActionRotation(dca::Key name, const Math::Matrix3f& rotation)
{
    TerrainActionEntry* entry = Find(name);
    return entry && Move(*entry, Matrix43::Make(rotation, entry->placement.row[3]));
}

/// A name that is none of the map's is looked for among the global actions.
int TerrainActionManager::Start(dca::Key name, const Math::Matrix43f& placement, bool allowsLooping,
                                float timeOffset)
{
    const int id = ++mNextId;
    const dca::Context::TriggerScope trigger(mContext, id, allowsLooping, &placement);
    if (TerrainActionEntry* entry = Find(name))
    {
        entry->runningId = id;
        mContext.StartAction(entry->action, &mData, timeOffset);
        return id;
    }
    dca::ActionDatabase* globals = dca::ActionDatabase::Instance();
    return globals && globals->StartAction(name, mContext, &mData, timeOffset) ? id : 0;
}

bool TerrainActionManager::StartAction(dca::Key name)
{
    return StopAction(name) && Start(name, Find(name)->placement, true, 0) != 0;
}

bool TerrainActionManager::StopAction(dca::Key name)
{
    TerrainActionEntry* entry = Find(name);
    if (entry)
    {
        mContext.StopTrigger(std::exchange(entry->runningId, 0));
    }
    return entry != nullptr;
}

void TerrainActionManager::StartActions()
{
    const AmbientEffectsScope ambient;
    for (const TerrainActionEntry& entry : mEntries)
    {
        if (!StartAction(entry.action.GetName()))
        {
            dbTimeStampedTracefAux("GameEngine - Failed to start viz action: %s",
                                   dca::GetText(entry.action.GetName()));
        }
    }
}

void TerrainActionManager::EndActions()
{
    for (const TerrainActionEntry& entry : mEntries)
    {
        StopAction(entry.action.GetName());
    }
    mContext.KillAll();
}

void TerrainActionManager::Update(float seconds, const ra::Atmosphere* atmosphere)
{
    mContext.Update(seconds);
    if (mAutoMask && atmosphere)
    {
        SetActiveMask(GetWeatherMask(*atmosphere));
    }
}

void TerrainActionManager::SetActiveMask(uint32_t mask)
{
    if (std::exchange(mActiveMask, mask) == mask)
    {
        return;
    }
    const AmbientEffectsScope ambient;
    for (const TerrainActionEntry& entry : mEntries)
    {
        const bool matches = (mask & entry.mask) == mask;
        if (matches != (entry.runningId != 0))
        {
            if (matches)
            {
                StartAction(entry.action.GetName());
            }
            else
            {
                StopAction(entry.action.GetName());
            }
        }
    }
}

bool TerrainActionManager::GetActionDefinition(dca::Key name, dca::Action& out) const
{
    Math::Vector3f position;
    Math::Matrix3f rotation;
    return GetAction(name, out, position, rotation);
}

bool TerrainActionManager::GetAction(dca::Key name, dca::Action& action, Math::Vector3f& position,
                                     Math::Matrix3f& rotation) const
{
    const TerrainActionEntry* entry = Find(name);
    if (entry)
    {
        action = entry->action;
        position = entry->placement.row[3];
        rotation = Matrix3::FromMatrix43(entry->placement);
    }
    return entry != nullptr;
}

bool TerrainActionManager::GetActionByIndex(size_t index, dca::Key& name, Math::Matrix3f& rotation,
                                            Math::Vector3f& position) const
{
    dca::Action action;
    return index < mEntries.size() &&
           GetAction(name = mEntries[index].action.GetName(), action, position, rotation);
}

uint32_t TerrainActionManager::GetActionMask(dca::Key name) const
{
    const TerrainActionEntry* entry = Find(name);
    return entry ? entry->mask : 0;
}

bool TerrainActionManager::SetActionMask(dca::Key name, uint32_t mask)
{
    TerrainActionEntry* entry = Find(name);
    if (entry)
    {
        entry->mask = mask;
    }
    return entry != nullptr;
}

void TerrainActionManager::Save(Chunky& out) const
{
    std::vector<TerrainActionEntry> all = mEntries;
    all.insert(all.end(), mLeftOut.begin(), mLeftOut.end());
    out.WriteFolderChunk(TerrainActionsChunk, 2000);
    out.WriteDataChunk(DataChunkId, 2001);
    out.WriteU32(uint32_t(all.size()));
    for (const TerrainActionEntry& entry : all)
    {
        dca::WriteKey(out, entry.action.GetName());
        out.WriteGenericStruct(&entry.placement, sizeof(entry.placement));
        out.WriteU32(entry.mask);
    }
    out.PopChunk();
    for (const TerrainActionEntry& entry : all)
    {
        entry.action.Save(out);
    }
    out.PopChunk();
}

void TerrainActionManager::Load(Chunky& in)
{
    in.ReadFolderChunk(TerrainActionsChunk, 2000);
    const uint32_t version = in.ReadDataChunk(DataChunkId, 2001).GetVersion();
    const uint32_t count = in.ReadCount(sizeof(Math::Matrix43f));
    std::map<dca::Key, TerrainActionEntry> records;
    for (uint32_t i = 0; i < count; ++i)
    {
        TerrainActionEntry& record = records[dca::ReadKey(in)];
        float numbers[12];
        in.ReadArray(numbers, std::size(numbers));
        if (!IsValidFloatArray(numbers, std::size(numbers), FloatCheckFinite))
        {
            throw Chunky::Exception("an action of the ground that lies nowhere", Chunky::Exception::BadData);
        }
        record.placement = std::bit_cast<Math::Matrix43f>(numbers);
        record.mask = version >= 2001 ? in.ReadU32() : uint32_t(Always);
    }
    in.PopChunk();

    std::vector<TerrainActionEntry> loaded;
    for (uint32_t i = 0; i < count; ++i)
    {
        if (dca::Action action; action.Load(in))
        {
            loaded.push_back(records[action.GetName()]);
            loaded.back().action = action;
        }
    }
    in.PopChunk();

    std::ranges::stable_partition(loaded, [](auto& entry) { return !IsTooDear(entry.action); });
    for (TerrainActionEntry& entry : loaded)
    {
        entry.action.SetName(dca::GetKey(NextName()));
        (IsTooDear(entry.action) ? mLeftOut : mEntries).push_back(entry);
    }
    for (const TerrainActionEntry& entry : mEntries)
    {
        entry.action.Precache("Dirt Actions");
    }
}
}

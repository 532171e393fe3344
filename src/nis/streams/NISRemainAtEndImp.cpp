#include "nis/streams/NISRemainAtEndImp.h"

#include <algorithm>
#include <bit>

#include "kits/calc/Text.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "nis/playback/Cinematic.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorFactoryImp.h"

namespace
{
/// By its index plus 1; null for 0.
Player* FindRemainOwner(World& world, uint32_t number)
{
    return number != 0 ? world.GetPlayerManager().GetPlayerAt(number - 1) : nullptr;
}

/// The cinematic has left the visual between two frames, and perhaps hidden. A move, though it leads nowhere,
/// has the simulation's next frames bring all its values to rest.
void SettleVisual(const NIS::RemainInterface::EntityData& data)
{
    AnimatorDispatch& dispatch = *AnimatorDispatch::Get();
    dispatch.SetVisible(data.visualId, true);
    dispatch.SetTransform(data.visualId, &data.transform, false, 1);
    dispatch.SetTransform(data.visualId, &data.transform, true, 1);
}
}

void NISRemainAtEndImp::CreateRemainingActors(std::span<const EntityData> entities,
                                              std::span<const SquadData> squads,
                                              std::vector<VisualId>& adopted)
{
    if (!AnimatorFactoryImp::Get())
    {
        return;
    }
    mEnableSimulation();
    std::vector<std::pair<std::string, Squad*>> made;
    for (const SquadData& data : squads)
    {
        if (Squad* squad = CreateSquad(data))
        {
            made.emplace_back(data.name, squad);
        }
    }
    for (const EntityData& data : entities)
    {
        const std::string& squadName = data.info.squadName;
        const auto found = std::ranges::find_if(made, [&](const auto& entry) {
            return !squadName.empty() && StrEqualNoCase(entry.first, squadName);
        });
        Squad* squad = found == made.end() ? nullptr : found->second;
        if (!squad && !squadName.empty())
        {
            dbWarningfAux(
                NIS::WarningChannel,
                "NIS Remain At End Entity '%s' could not be added to squad '%s'.  Squad does not exist.",
                data.name, squadName);
        }
        if (Entity* entity = data.visualId ? CreateEntity(data, squad) : nullptr)
        {
            adopted.push_back(data.visualId);
            Enlist(*entity, data, squad);
        }
    }
    for (const auto& [name, squad] : made)
    {
        if (!mCreation.SettleSquad(squad))
        {
            dbWarningfAux(NIS::WarningChannel, "NIS Remain At End Squad '%s' is empty, deleting it.", name);
        }
    }
}

Squad* NISRemainAtEndImp::CreateSquad(const SquadData& data) const
{
    PropertyBagGroup* type = PropertyBagGroupManager::Instance()->GetGroup(data.squadType.c_str());
    if (!type)
    {
        dbWarningfAux(NIS::WarningChannel,
                      "NIS Remain At End could not create Squad '%s', Squad type '%s' not found.", data.name,
                      data.squadType);
        return nullptr;
    }
    Squad* squad = mCreation.CreateSquad(type);
    if (!squad)
    {
        return nullptr;
    }
    if (Player* owner = FindRemainOwner(mWorld, data.playerIndex))
    {
        owner->AddSquad(squad);
    }
    if (!data.sGroupName.empty())
    {
        mWorld.GetSimManager()
            .GetVesk()
            ->GetSGroupManager()
            ->CreateGroup(data.sGroupName.c_str())
            ->AddSquad(squad);
    }
    return squad;
}

Entity* NISRemainAtEndImp::CreateEntity(const EntityData& data, const Squad* squad) const
{
    AnimatorFactoryImp& factory = *AnimatorFactoryImp::Get();
    const NIS::RemainInfo& info = data.info;
    RemainEntity record{.animator = factory.CreateAnimatorForVisual(data.visualId),
                        .blueprint = data.blueprint.c_str(),
                        .ebpName = info.ebpName.c_str(),
                        .inSquad = squad != nullptr,
                        .owner =
                            squad ? squad->GetOwner() : FindRemainOwner(mWorld, uint32_t(info.playerIndex)),
                        .element = info.element,
                        .squadLeader = info.squadLeader,
                        .elementLeader = info.elementLeader,
                        .states = {},
                        .variables = {}};
    for (const auto& [state, value] : data.states)
    {
        record.states.emplace_back(state.value, value.value);
    }
    for (const auto& [variable, value] : data.variables)
    {
        record.variables.emplace_back(variable.value, std::bit_cast<uint32_t>(value));
    }
    SettleVisual(data);
    record.animator->SetVisualSaved(true);
    Entity* entity = mCreation.CreateEntity(record, data.transform);
    if (!entity)
    {
        factory.DestroyAnimator(record.animator);
    }
    return entity;
}

void NISRemainAtEndImp::Enlist(Entity& entity, const EntityData& data, Squad* squad) const
{
    if (squad && data.info.element == -1)
    {
        dbWarningfAux(
            NIS::WarningChannel,
            "NIS Remain At End Entity '%s' could not be added to squad '%s'.  Element Extension not set.",
            data.name, data.info.squadName);
    }
    else if (squad)
    {
        squad->AddEntity(&entity);
    }
    if (!data.info.eGroupName.empty())
    {
        mWorld.GetSimManager()
            .GetVesk()
            ->GetEGroupManager()
            ->CreateGroup(data.info.eGroupName.c_str())
            ->AddEntity(&entity);
    }
}

#pragma once

#include "kits/pack/SimInterface.h"

namespace Halvorn
{
/// Actors of a cinematic who stay become real units, with the visual that they had.
class StayingActors final : public RemainCreation
{
public:
    Entity* CreateEntity(const RemainEntity&, const Math::Matrix43f&) override;
    Squad* CreateSquad(PropertyBagGroup*) override;
    bool SettleSquad(Squad*) override;
};

/// Kinds of commands: 1 kills, 2 sets the state `primaryName` of the visual to `secondaryName`, 3 damages by
/// the property "amount". At a place they reach everything within the property "radius", 5 when it is
/// missing.
class CinematicCommands final : public SimTriggerHandler
{
public:
    void TriggerEntity(uint32_t id, const NIS::CommandList&) override;
    void TriggerAt(const Math::Matrix43f&, const NIS::CommandList&) override;
};
}

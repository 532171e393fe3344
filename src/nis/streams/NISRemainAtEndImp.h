#pragma once

#include <functional>

#include "nis/streams/RemainInterface.h"

class Entity;
class RemainCreation;
class Squad;
class World;

/// Has the mod make the entities and squads of the actors that remain, and enters them in the scripts'
/// groups.
class NISRemainAtEndImp final : public NIS::RemainInterface
{
public:
    /// The last is called before the world is touched.
    NISRemainAtEndImp(World& world, RemainCreation& creation, std::function<void()> enableSimulation)
        : mWorld(world), mCreation(creation), mEnableSimulation(std::move(enableSimulation))
    {}

    void CreateRemainingActors(std::span<const EntityData> entities, std::span<const SquadData> squads,
                               std::vector<VisualId>& adopted) override;

private:
    Squad* CreateSquad(const SquadData& data) const;
    Entity* CreateEntity(const EntityData& data, const Squad* squad) const;
    void Enlist(Entity& entity, const EntityData& data, Squad* squad) const;

    World& mWorld;
    RemainCreation& mCreation;
    const std::function<void()> mEnableSimulation;
};

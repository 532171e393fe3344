/*
 * Engine gives the world its factories, which keep entities and squads in maps by id, and Match
 * builds the world on it, adds the players and passes on frames and commands. The current world is
 * global state, so whatever acts on a match makes its world current first; several matches can
 * then live side by side. Save and Load walk through the same chunks in the same order, and a step
 * changed in one must change in the other. The battle functions at the end set up a map and play
 * both sides from nothing but the match's state.
 */
#pragma once
// The smallest mod and program around a world: factories, two players, saved games, a simple opponent.

#include <bit>
#include <cmath>
#include <cstring>
#include <map>
#include <memory>
#include <vector>

#include "kits/fault/Fault.h"
#include "kits/vault/FilePath.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/SaveHelpers.h"
#include "kits/world/UnitGrid.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "tests/support/Folders.h"

namespace TestMatch
{
// What both factories share: finding by id and handing out ids. The map is sorted, so walking it
// gives the same order for the same ids, which saved games and GetAll build on.
template<class Base, class T> class FactoryBase : public Base
{
public:
    uint32_t GetNextID() const override { return mNextID; }
    void SetNextID(uint32_t id) override
    {
        // Does not go down to an id in use. With objects up to 5, asking for 3 gives 6 and asking
        // for 9 gives 9; with no objects the lowest is 1.
        mNextID = std::max(id, mObjects.empty() ? 1 : mObjects.rbegin()->first + 1);
    }
    T* FindById(uint32_t id) override
    {
        const auto found = mObjects.find(id);
        return found == mObjects.end() ? nullptr : found->second;
    }
    // Lends the lookup to const callers. The cast changes nothing, since FindById just reads the
    // map.
    const T* FindById(uint32_t id) const override { return const_cast<FactoryBase*>(this)->FindById(id); }
    const std::map<uint32_t, T*>& GetObjects() const { return mObjects; }

protected:
    void Insert(uint32_t id, T* object)
    {
        // The id must be free, because an entry under the same id would be replaced. Ids from a
        // saved game may come in any order: after 7 the next is 8, and a 3 that follows leaves it
        // at 8.
        mObjects[id] = object;
        mNextID = std::max(mNextID, id + 1);
    }

    std::map<uint32_t, T*> mObjects;
    uint32_t mNextID = 1;
};

class Entities : public FactoryBase<EntityFactory, Entity>
{
public:
    Entity* Create(PropertyBagGroup* group, const Math::Matrix43f& at, int flag) override
    {
        return CreateWithId(group, at, mNextID, flag);
    }
    // Load calls this directly to give an entity its old id. The entity can be found, has its
    // place and has its actor before the standard controller is made from it.
    Entity* CreateWithId(PropertyBagGroup* group, const Math::Matrix43f& at, uint32_t id, int flag)
    {
        auto* entity = new Entity(id, group);
        Insert(id, entity);
        entity->SetTransform(at, false, 1);
        entity->SetActor(new EntityActor(entity, flag));
        entity->GetActor()->SetTransform(at, false, 1);
        entity->SetController(CreateStandardController(entity));
        return entity;
    }
    bool ReloadBlueprint(Entity*) override { return false; }
    void GetAll(std::vector<Entity*>& out) override { Copy(out); }
    void GetAll(std::vector<const Entity*>& out) const override { Copy(out); }
    void SetBlueprint(Entity*, PropertyBagGroup*, bool, bool) override {}
    void Destroy(Entity* entity) override
    {
        // Out of the map first, so that nobody finds an entity that is being taken apart. The
        // actor and controller are fetched before the entity lets go of them, then deleted ahead
        // of it. mNextID stays, so the id is not handed out again by Create unless SetNextID
        // lowers it.
        mObjects.erase(entity->GetID());
        EntityActor* actor = entity->GetActor();
        EntityController* controller = entity->GetController();
        entity->SetController(nullptr);
        entity->SetActor(nullptr);
        delete controller;
        delete actor;
        delete entity;
    }

private:
    // A template because the two GetAll calls differ in the constness of their pointers. What the
    // list held before is dropped.
    template<class List> void Copy(List& out) const
    {
        out.clear();
        for (const auto& [id, entity] : mObjects)
        {
            out.push_back(entity);
        }
    }
};

// A squad gets its controller here but no entities; these are added by whoever creates it, as Load
// does.
class Squads : public FactoryBase<SquadFactory, Squad>
{
public:
    Squad* Create(PropertyBagGroup* group) override { return CreateWithId(group, mNextID); }
    Squad* CreateWithId(PropertyBagGroup* group, uint32_t id)
    {
        auto* squad = new Squad(id, group);
        Insert(id, squad);
        squad->SetController(new SquadController(squad));
        return squad;
    }
    void Destroy(Squad* squad) override
    {
        mObjects.erase(squad->GetID());
        delete squad->GetController();
        delete squad;
    }
};

// Holds the factories by value, so it has to outlive the world that uses them. The animator
// factory is optional and belongs to the caller.
struct Engine : SimEngineInterface
{
    Entities entities;
    Squads squads;
    AnimatorFactoryInterface* animators = nullptr;

    EntityFactory* GetEntityFactory() override { return &entities; }
    SquadFactory* GetSquadFactory() override { return &squads; }
    AnimatorFactoryInterface* GetAnimatorFactory() override { return animators; }
};

/// Of the first folder that is asked for.
inline void LoadBlueprints(const std::string& folder = TestDataFolder() + "/world")
{
    // The initialiser of a static runs once per process, so the alias is not added again by the
    // next match. Whether loading worked is not asked here; a blueprint that did not arrive shows
    // up in Group.
    static const bool loaded = [&] {
        FilePath::AddAlias("data", "test world", 10, FilePathHD::Create(folder.c_str(), 1, false, false));
        return PropertyBagGroupManager::Instance()->LoadAll();
    }();
    (void)loaded;
}

inline PropertyBagGroup* Group(const char* name)
{
    PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name);
    if (!group)
    {
        // Names the blueprint and ends the test there, so callers use the result without a check
        // for null.
        dbFatalfAux("no test blueprint %s", name);
    }
    return group;
}

/// One match with the players 1000 and 1001, in teams 0 and 1.
class Match
{
public:
    explicit Match(SimTerrain* terrain = nullptr, uint32_t seed = 7,
                   AnimatorFactoryInterface* animators = nullptr)
    {
        // Blueprints come before the world, because spawning looks them up. The random seed is set
        // before anything is spawned, so that two matches with equal seeds and equal calls can be
        // compared by their checksums.
        LoadBlueprints();
        engine.animators = animators;
        world = new World(&engine);
        world->SetTerrain(terrain);
        world->GetSimManager().GetRandom().SetSeed(seed);
        for (int i = 0; i < 2; ++i)
        {
            auto* player = new Player(Player::Base_PlayerID + uint32_t(i));
            player->SetTeam(i);
            world->GetPlayerManager().AddPlayer(player);
        }
    }
    ~Match()
    {
        // Another match may have been current last. The world is given up through Destroy, while
        // the engine, a member, is still there.
        World::SetCurrent(world);
        world->Destroy();
    }

    Player* GetPlayer(int index) { return world->GetPlayerManager().GetPlayerAt(uint32_t(index)); }
    Squad* AddSquad(const char* group, int player, float x, float z, Flat::Vec front = {0, 1})
    {
        World::SetCurrent(world);
        return world->SpawnSquad(Group(group), GetPlayer(player), {x, z}, front);
    }
    Entity* AddEntity(const char* group, int player, float x, float z, Flat::Vec front = {0, 1})
    {
        World::SetCurrent(world);
        // A negative player means no owner, as for points and rocks.
        return world->SpawnEntity(Group(group), player < 0 ? nullptr : GetPlayer(player), {x, z}, front);
    }

    void Run(int frames)
    {
        World::SetCurrent(world);
        for (int i = 0; i < frames; ++i)
        {
            world->SimulateFrame();
        }
    }
    // A part of a frame is cut off.
    void RunSeconds(float seconds) { Run(int(seconds * World::FramesPerSecond)); }
    uint32_t GetChecksum() const { return world->ComputeChecksum(); }

    /// As a player's command arrives from the network.
    void Command(StandardCommand type, Player* sender, std::vector<WorldCommandReceiver*> receivers,
                 std::vector<uint8_t> data = {}, bool append = false)
    {
        // Goes straight to ExecuteCommand and does not wait for the next frame. Custom data is
        // attached just when there is some, so a command without it differs from one with zero
        // bytes of it.
        WorldCommand command(uint32_t(type), append, sender, std::move(receivers));
        command.SetTrusted(false);
        if (!data.empty())
        {
            command.SetCustomDataRaw(1, data.data(), uint32_t(data.size()));
        }
        World::SetCurrent(world);
        world->ExecuteCommand(command);
    }

    Engine engine;
    World* world;
};

// Puts the raw memory of the values one after the other, left to right and without gaps. The type
// decides the size: a uint8_t takes one byte and two floats take eight, so a plain int where one
// byte is expected would shift what follows.
template<class... T> std::vector<uint8_t> Bytes(T... values)
{
    std::vector<uint8_t> out;
    const auto add = [&out](auto value) {
        uint8_t raw[sizeof value];
        std::memcpy(raw, &value, sizeof value);
        for (const uint8_t byte : raw)
        {
            out.push_back(byte);
        }
    };
    (add(values), ...);
    return out;
}

// Saved games, in the order in which the program writes and reads them --------------------------------------

constexpr uint32_t Folder = dbChannel("FOLD");

// The content must close the chunks it opens, because PopChunk ends the innermost one.
template<class F> void WriteFolder(Chunky& out, F&& content)
{
    out.WriteFolderChunk(Folder, 1);
    content();
    out.PopChunk();
}
template<class F> void ReadFolder(Chunky& in, F&& content)
{
    in.ReadFolderChunk(Folder, 1);
    content();
    in.PopChunk();
}

// First comes a list of all entities and squads with id and blueprint, then their contents. Load
// can so create everything before it reads state that refers to other objects by id.
template<class AnyMatch> std::vector<uint8_t> Save(AnyMatch& match)
{
    World::SetCurrent(match.world);
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    World& world = *match.world;
    const auto& entities = match.engine.entities.GetObjects();
    std::vector<Squad*> squads;
    for (const auto& [id, squad] : match.engine.squads.GetObjects())
    {
        // Squads without entities are left out. The loops below go through this list and not
        // through the factory, so the number of folders fits the count that is written.
        if (!squad->Empty())
        {
            squads.push_back(squad);
        }
    }
    out.WriteDataChunk(dbChannel("LIST"), 1);
    out.WriteU32(uint32_t(entities.size()));
    for (const auto& [id, entity] : entities)
    {
        out.WriteU32(id);
        out.WriteString(std::string_view(entity->GetBlueprintName()));
        // The matrix is copied as it lies in memory, so writer and reader must agree on its
        // layout.
        out.WriteGenericStruct(&entity->GetTransform(), sizeof(Math::Matrix43f));
    }
    out.WriteU32(uint32_t(squads.size()));
    for (const Squad* squad : squads)
    {
        out.WriteU32(squad->GetID());
        out.WriteString(std::string_view(squad->GetBlueprintName()));
    }
    out.PopChunk();
    for (const auto& [id, entity] : entities)
    {
        WriteFolder(out, [&] { entity->SaveState(out); });
    }
    // A second pass and not part of the first: when Load reads an entity's extra part, the state
    // of all entities is back already.
    for (const auto& [id, entity] : entities)
    {
        WriteFolder(out, [&] { entity->SaveExtra(out); });
    }
    for (Squad* squad : squads)
    {
        WriteFolder(out, [&] {
            // Members come before the squad's own data, because Load has to add them before it
            // calls LoadExtra.
            EntityGroupSave(out, squad->GetEntities());
            squad->SaveExtra(out);
        });
    }
    for (int i = 0; i < 2; ++i)
    {
        WriteFolder(out, [&] {
            EntityGroupSave(out, match.GetPlayer(i)->GetEntities());
            SquadGroupSave(out, match.GetPlayer(i)->GetSquads());
            match.GetPlayer(i)->SaveExtra(out);
        });
    }
    WriteFolder(out, [&] { world.Save(out, true); });
    for (const auto& [id, entity] : entities)
    {
        // Controllers follow the world, so they are read when squads, players and the world have
        // been filled.
        WriteFolder(out, [&] { entity->GetController()->SaveState(out); });
    }
    for (Squad* squad : squads)
    {
        WriteFolder(out, [&] { squad->GetController()->SaveState(out); });
    }
    WriteFolder(out, [&] {
        // Groups and markers go ahead of the script state, which is read last of all.
        world.GetSimManager().GetVesk()->GetEGroupManager()->Save(out);
        world.GetSimManager().GetVesk()->GetSGroupManager()->Save(out);
        world.GetSimManager().GetVesk()->GetMarkerManager()->SaveMarkers(out);
        world.GetSimManager().GetVesk()->Save(out);
    });
    return bytes;
}

/// Into a match that is still empty; its scripts are loaded already.
template<class AnyMatch> void Load(AnyMatch& match, std::vector<uint8_t> bytes)
{
    // The bytes are taken by value because the stream works on a vector that it can also write to.
    // The caller's saved game stays as it was and can be loaded again.
    RamStream stream(bytes);
    Chunky in(stream);
    World& world = *match.world;
    World::SetCurrent(&world);
    world.SetLoading(true);
    // These keep the order of the file, and the loops below read their folders in that order.
    std::vector<Entity*> entities;
    std::vector<Squad*> squads;
    in.ReadDataChunk(dbChannel("LIST"), 1);
    for (uint32_t count = in.ReadU32(); count > 0; --count)
    {
        const uint32_t id = in.ReadU32();
        std::string name;
        in.ReadString(name);
        Math::Matrix43f at;
        in.ReadGenericStruct(&at, sizeof at);
        // The saved id is kept, so that ids stored elsewhere in the file lead to this entity. The
        // map then raises the next free id by itself.
        entities.push_back(match.engine.entities.CreateWithId(Group(name.c_str()), at, id, 0));
    }
    for (uint32_t count = in.ReadU32(); count > 0; --count)
    {
        const uint32_t id = in.ReadU32();
        std::string name;
        in.ReadString(name);
        squads.push_back(match.engine.squads.CreateWithId(Group(name.c_str()), id));
    }
    in.PopChunk();
    for (Entity* entity : entities)
    {
        ReadFolder(in, [&] { entity->LoadState(in); });
    }
    for (Entity* entity : entities)
    {
        ReadFolder(in, [&] { entity->LoadExtra(in); });
    }
    std::vector<Entity*> members;
    for (Squad* squad : squads)
    {
        ReadFolder(in, [&] {
            // Ids are looked up in the factory, which is why all entities were created first.
            EntityGroupLoad(in, &match.engine.entities, members);
            for (Entity* member : members)
            {
                squad->AddEntity(member);
            }
            squad->LoadExtra(in);
        });
    }
    for (int i = 0; i < 2; ++i)
    {
        ReadFolder(in, [&] {
            Player* player = match.GetPlayer(i);
            std::vector<Squad*> own;
            // Comes before entities and squads are handed to the player, and LoadExtra after, so
            // that it finds them in place.
            player->PrepareRestore();
            EntityGroupLoad(in, &match.engine.entities, members);
            SquadGroupLoad(in, &match.engine.squads, own);
            for (Entity* entity : members)
            {
                player->AddEntity(entity);
            }
            for (Squad* squad : own)
            {
                player->AddSquad(squad);
            }
            player->LoadExtra(in);
        });
    }
    ReadFolder(in, [&] { world.Load(in); });
    for (Entity* entity : entities)
    {
        ReadFolder(in, [&] { entity->GetController()->LoadState(in); });
    }
    for (Squad* squad : squads)
    {
        ReadFolder(in, [&] { squad->GetController()->LoadState(in); });
    }
    // Waits until all controllers have been read, since restoring one object may touch another.
    // Squads follow their entities, and the scripts come after both.
    world.GetEntityManager().RestoreAllEntities(true);
    for (Squad* squad : squads)
    {
        world.GetSquadManager().RestoreSquad(squad, true);
    }
    ReadFolder(in, [&] {
        world.GetSimManager().GetVesk()->GetEGroupManager()->Load(in);
        world.GetSimManager().GetVesk()->GetSGroupManager()->Load(in);
        world.GetSimManager().GetVesk()->GetMarkerManager()->LoadMarkers(in, false);
        world.GetSimManager().GetVesk()->Load(in);
    });
    // Loading stays switched on through the scripts, so that nothing before this point passes for
    // play.
    world.SetLoading(false);
}

// A whole battle --------------------------------------------------------------------------------------------

/// Who loses everything that can be killed has lost.
inline void SetVictoryRule(Match& match)
{
    match.world->GetSimManager().SetVictoryRule([](World& world) {
        for (uint32_t i = 0; i < 2; ++i)
        {
            if (world.GetPlayerManager().GetPlayerAt(i)->HasForces())
            {
                continue;
            }
            // With two players, 1 - i is the other one.
            world.GetPlayerManager().GetPlayerAt(1 - i)->SetResult(PlayerResult::Won);
            world.GetSimManager().SetGameOver();
        }
    });
}

/// Two headquarters in opposite corners, points between them, rocks in the way.
inline void SetUpBattle(Match& match, float corner = 100)
{
    // Player 0 has side -1: with a corner of 100 the headquarters stands at (-100, -100) and the
    // rifles at (-85, -95). Player 1 gets the mirror image at (100, 100). The front is the
    // diagonal towards the middle, and 0.7071 on both axes gives it a length of 1.
    for (int i = 0; i < 2; ++i)
    {
        const float side = i ? 1.0f : -1.0f;
        const Flat::Vec front = {-side * 0.70710678f, -side * 0.70710678f};
        match.AddEntity("ebps\\headquarters", i, side * corner, side * corner, front);
        match.AddSquad("sbps\\rifles", i, side * (corner - 15), side * (corner - 5), front);
        match.GetPlayer(i)->AddResource(0, 400);
    }
    for (int i = -2; i <= 2; ++i)
    {
        // Five points on the other diagonal, from (-80, 80) over (0, 0) to (80, -80) with a corner
        // of 100. Each is equally far from both headquarters, so neither side is favoured.
        match.AddEntity("ebps\\point", -1, float(i) * corner * 0.4f, float(i) * corner * -0.4f);
    }
    for (int i = 0; i < 30; ++i)
    {
        // Scattered by arithmetic and not by chance, so the map is the same in each match. Rock 0
        // lies at (-60, -65) and rock 4 at (-32, 17). The field does not grow with `corner`.
        match.AddEntity("ebps\\rock", -1, float((i * 37) % 120 - 60), float((i * 53) % 130 - 65));
    }
    SetVictoryRule(match);
}

/// Spends its money, takes points, and from four squads on attacks the enemy's headquarters.
inline void Think(Match& match, int side)
{
    Player* me = match.GetPlayer(side);
    Player* foe = match.GetPlayer(1 - side);
    // Without entities there is no first one to take as home.
    if (me->GetEntities().empty())
    {
        return;
    }
    Entity* home = me->GetEntities().front();
    const ProducerExt* producer = home->GetController()->Get<ProducerExt>();
    if (producer && producer->GetQueue().empty())
    {
        // Counted in squads: 0, 1 and 2 ask for item 0, 3 asks for item 1, 4 for item 0 and 5 for
        // item 1 again. The cast makes the order a single byte.
        const bool tank = me->GetSquads().size() >= 3 && me->GetSquads().size() % 2 == 1;
        match.Command(StandardCommand::Produce, me, {home}, Bytes(uint8_t(tank)));
    }

    const bool attack = me->GetSquads().size() >= 4;
    for (Squad* squad : me->GetSquads())
    {
        // A squad that still has orders keeps them, so it is not turned around by each new
        // thought.
        if (!squad->GetController()->GetOrders().IsIdle())
        {
            continue;
        }
        const Flat::Vec from = Flat::Of(squad->GetEntities().front()->GetPosition());
        const Entity* goal = nullptr;
        for (const Entity* entity : match.world->GetEntities())
        {
            const bool point = entity->GetController()->Get<CaptureExt>();
            // When attacking, any enemy entity that has health will do, the headquarters or
            // something nearer. Before that it is a capture point that is not ours, whether it is
            // free or held by the enemy.
            const bool wanted = attack ? entity->GetOwner() == foe && entity->GetMaxHealth() > 0
                                       : point && entity->GetOwner() != me;
            // On equal distance the first one found stays, so the choice depends on nothing but
            // the order of the world's entities.
            if (wanted && entity->IsAlive() &&
                (!goal || Flat::Distance(from, Flat::Of(entity->GetPosition())) <
                              Flat::Distance(from, Flat::Of(goal->GetPosition()))))
            {
                goal = entity;
            }
        }
        if (!goal)
        {
            continue;
        }
        const Math::Vector3f place = goal->GetPosition();
        // The order names a place and not the entity. If the goal moves away, the squad still goes
        // there and chooses anew once it is idle.
        match.Command(StandardCommand::AttackMove, me, {squad}, Bytes(place.x, place.z));
    }
}

/// One frame, with a thought of each side every second.
inline void BattleFrame(Match& match)
{
    World::SetCurrent(match.world);
    // Both sides think before the frame is simulated, side 0 first, so side 1 already sees the
    // effect of its commands.
    if (match.world->GetCurrentFrame() % 8 == 0)
    {
        Think(match, 0);
        Think(match, 1);
    }
    match.world->SimulateFrame();
}
}

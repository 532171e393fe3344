#include "world/WorldIO.h"

#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/phrase/Localizer.h"
#include "kits/world/SaveHelpers.h"
#include "kits/world/World.h"
#include "world/SimInterfaceImp.h"

namespace
{
constexpr uint32_t WorldChunk = dbChannel("SMEG");
constexpr uint32_t WorldVersion = 2002;
constexpr uint32_t PartVersion = 2000;

constexpr uint32_t EntityBlueprints = dbChannel("EBPT");
constexpr uint32_t EntityList = dbChannel("ENTL");
constexpr uint32_t EntityChunk = dbChannel("ENTY");
constexpr uint32_t EntityInfo = dbChannel("ENTI");
constexpr uint32_t EntityInfoVersion = 2001;
constexpr uint32_t EntityExtraList = dbChannel("EEFL");
constexpr uint32_t EntityExtra = dbChannel("EETC");
constexpr uint32_t EntityExtraState = dbChannel("EEIF");
constexpr uint32_t SquadBlueprints = dbChannel("SBPT");
constexpr uint32_t SquadList = dbChannel("SQDL");
constexpr uint32_t SquadChunk = dbChannel("SQDD");
constexpr uint32_t SquadInfo = dbChannel("SQDI");
constexpr uint32_t SquadMembers = dbChannel("SQDE");
constexpr uint32_t SquadExtraList = dbChannel("SQXL");
constexpr uint32_t SquadExtra = dbChannel("SQXI");
constexpr uint32_t PlayerList = dbChannel("PLLS");
constexpr uint32_t PlayerChunk = dbChannel("PLYR");
constexpr uint32_t PlayerVersion = 2001;
constexpr uint32_t PlayerInfo = dbChannel("INFO");
constexpr uint32_t PlayerExtraList = dbChannel("EPLS");
constexpr uint32_t PlayerExtra = dbChannel("EPIC");
constexpr uint32_t PlayerId = dbChannel("PIDI");
constexpr uint32_t SimulationState = dbChannel("WRLD");
constexpr uint32_t EntityControllerList = dbChannel("ECLS");
constexpr uint32_t EntityControllerChunk = dbChannel("ECRT");
constexpr uint32_t SquadControllerList = dbChannel("SCLS");
constexpr uint32_t SquadControllerChunk = dbChannel("SCRT");
constexpr uint32_t ActorList = dbChannel("EALS");
constexpr uint32_t ActorChunk = dbChannel("EART");

constexpr uint32_t MostPlayers = 127;
constexpr uint32_t IdLimit = 1u << 28; // ids travel in commands with 28 bits

[[noreturn]] void ThrowBadData(const std::string& text)
{
    throw Chunky::Exception(text, Chunky::Exception::BadData);
}

template<class F> void WriteFolder(Chunky& out, uint32_t id, uint32_t version, F&& content)
{
    out.WriteFolderChunk(id, version);
    content();
    out.PopChunk();
}

/// The chunk may hold more than `content` reads.
template<class F> void ReadFolder(Chunky& in, uint32_t id, uint32_t newestVersion, F&& content)
{
    const Chunky::ChunkHeader header = in.ReadFolderChunk(id, newestVersion);
    if constexpr (std::is_invocable_v<F, uint32_t>)
    {
        content(header.GetVersion());
    }
    else
    {
        content();
    }
    in.PopChunk();
}

/// A folder of folders of one kind.
template<class F> void ReadList(Chunky& in, uint32_t list, uint32_t element, F&& content)
{
    ReadFolder(in, list, PartVersion, [&] {
        while (in.ScanNextChunk(Chunky::FolderChunk, element))
        {
            ReadFolder(in, element, PartVersion, content);
        }
    });
}

// Blueprints ----------------------------------------------------------------------------------------------

/// The blueprints in use, each once, last name first.
template<class T> std::vector<PropertyBagGroup*> CollectBlueprints(const std::vector<T*>& objects)
{
    std::vector<PropertyBagGroup*> blueprints;
    for (const T* object : objects)
    {
        blueprints.push_back(object->GetBlueprint());
    }
    std::sort(blueprints.begin(), blueprints.end(), [](const PropertyBagGroup* a, const PropertyBagGroup* b) {
        return Crt::StrICmp(a->GetName(), b->GetName()) > 0;
    });
    blueprints.erase(std::unique(blueprints.begin(), blueprints.end()), blueprints.end());
    return blueprints;
}

int32_t IndexOf(const std::vector<PropertyBagGroup*>& blueprints, const PropertyBagGroup* blueprint)
{
    return int32_t(std::find(blueprints.begin(), blueprints.end(), blueprint) - blueprints.begin());
}

void SaveBlueprints(Chunky& out, uint32_t chunk, const std::vector<PropertyBagGroup*>& blueprints)
{
    out.WriteDataChunk(chunk, PartVersion);
    out.WriteU32(uint32_t(blueprints.size()));
    for (const PropertyBagGroup* blueprint : blueprints)
    {
        out.WriteString(std::string_view(blueprint->GetName()));
    }
    out.PopChunk();
}

struct BlueprintEntry
{
    std::string name;
    PropertyBagGroup* group; // null: the game has none of that name any more
};

std::vector<BlueprintEntry> LoadBlueprints(Chunky& in, uint32_t chunk)
{
    in.ReadDataChunk(chunk, PartVersion);
    std::vector<BlueprintEntry> blueprints(in.ReadCount(4));
    for (BlueprintEntry& entry : blueprints)
    {
        in.ReadString(entry.name);
        entry.group = PropertyBagGroupManager::Instance()->GetGroup(entry.name.c_str());
        if (!entry.group)
        {
            dbWarningfAux(dbChannel("WdSt"), "EntityBPIO::Load() failed to load \"%s\"", entry.name);
        }
    }
    in.PopChunk();
    return blueprints;
}

// Saving --------------------------------------------------------------------------------------------------

void SaveEntities(Chunky& out, const std::vector<Entity*>& entities)
{
    const std::vector<PropertyBagGroup*> blueprints = CollectBlueprints(entities);
    SaveBlueprints(out, EntityBlueprints, blueprints);
    WriteFolder(out, EntityList, PartVersion, [&] {
        for (Entity* entity : entities)
        {
            WriteFolder(out, EntityChunk, PartVersion, [&] {
                out.WriteDataChunk(EntityInfo, EntityInfoVersion);
                out.WriteU32(entity->GetID());
                out.WriteI32(IndexOf(blueprints, entity->GetBlueprint()));
                for (const Math::Vector3f& row : entity->GetTransform().row)
                {
                    out.WriteF32(row.x);
                    out.WriteF32(row.y);
                    out.WriteF32(row.z);
                }
                out.PopChunk();
                entity->SaveState(out);
            });
        }
    });
}

void SaveEntityExtras(Chunky& out, const std::vector<Entity*>& entities)
{
    WriteFolder(out, EntityExtraList, PartVersion, [&] {
        for (Entity* entity : entities)
        {
            WriteFolder(out, EntityExtra, PartVersion, [&] {
                EntitySaveID(out, entity);
                WriteFolder(out, EntityExtraState, PartVersion, [&] { entity->SaveExtra(out); });
            });
        }
    });
}

void SaveSquads(Chunky& out, const std::vector<Squad*>& squads)
{
    const std::vector<PropertyBagGroup*> blueprints = CollectBlueprints(squads);
    SaveBlueprints(out, SquadBlueprints, blueprints);
    WriteFolder(out, SquadList, PartVersion, [&] {
        for (const Squad* squad : squads)
        {
            WriteFolder(out, SquadChunk, PartVersion, [&] {
                out.WriteDataChunk(SquadInfo, PartVersion);
                out.WriteU32(squad->GetID());
                out.WriteI32(IndexOf(blueprints, squad->GetBlueprint()));
                out.PopChunk();
                out.WriteDataChunk(SquadMembers, PartVersion);
                out.WriteU32(uint32_t(squad->GetEntities().size()));
                for (const Entity* member : squad->GetEntities())
                {
                    out.WriteU32(member->GetID());
                }
                out.PopChunk();
            });
        }
    });
}

void SavePlayers(Chunky& out, const std::vector<Player*>& players)
{
    WriteFolder(out, PlayerList, PartVersion, [&] {
        for (const Player* player : players)
        {
            WriteFolder(out, PlayerChunk, PlayerVersion, [&] {
                out.WriteDataChunk(PlayerInfo, PartVersion);
                out.WriteU32(player->GetID());
                out.WriteString(player->GetName());
                out.PopChunk();
                EntityGroupSave(out, player->GetEntities());
                SquadGroupSave(out, player->GetSquads());
            });
        }
    });
}

void SavePlayerExtras(Chunky& out, const std::vector<Player*>& players)
{
    WriteFolder(out, PlayerExtraList, PartVersion, [&] {
        for (Player* player : players)
        {
            WriteFolder(out, PlayerExtra, PartVersion, [&] {
                out.WriteDataChunk(PlayerId, PartVersion);
                out.WriteU32(player->GetID());
                out.PopChunk();
                player->SaveExtra(out);
            });
        }
    });
}

void SaveControllers(Chunky& out, const std::vector<Entity*>& entities, const std::vector<Squad*>& squads)
{
    WriteFolder(out, EntityControllerList, PartVersion, [&] {
        for (Entity* entity : entities)
        {
            if (EntityController* controller = entity->GetController())
            {
                WriteFolder(out, EntityControllerChunk, PartVersion, [&] {
                    EntitySaveID(out, entity);
                    controller->SaveState(out);
                });
            }
        }
    });
    WriteFolder(out, SquadControllerList, PartVersion, [&] {
        for (Squad* squad : squads)
        {
            if (SquadController* controller = squad->GetController())
            {
                WriteFolder(out, SquadControllerChunk, PartVersion, [&] {
                    SquadSaveID(out, squad);
                    controller->SaveState(out);
                });
            }
        }
    });
}

void SaveActors(Chunky& out, const std::vector<Entity*>& entities)
{
    WriteFolder(out, ActorList, PartVersion, [&] {
        for (Entity* entity : entities)
        {
            if (EntityActor* actor = entity->GetActor())
            {
                WriteFolder(out, ActorChunk, PartVersion, [&] {
                    EntitySaveID(out, entity);
                    actor->SaveState(out);
                });
            }
        }
    });
}

// Loading -------------------------------------------------------------------------------------------------

/// Moves what lies outside all maps inside, and straightens what is no rotation.
void RepairTransform(Math::Matrix43f& transform, const char* blueprint, uint32_t id)
{
    constexpr float Furthest = 100000;
    constexpr float Tolerance = 0.000002f;
    auto isInside = [](float coordinate) { return coordinate >= -Furthest && coordinate <= Furthest; };
    auto isOne = [](float value) { return std::fabs(value - 1) <= Tolerance; };

    Math::Vector3f& position = transform.row[3];
    if (!isInside(position.x) || !isInside(position.y) || !isInside(position.z))
    {
        dbWarningfAux(
            dbChannel("ENTL"),
            "ENTITY LOAD -- Entity with invalid position. The entity '%s' (ID: %d) will moved inside the "
            "world.",
            blueprint, id);
        position = {0, 100, 0};
    }

    const Math::Vector3f &x = transform.row[0], &y = transform.row[1], &z = transform.row[2];
    if (isOne(Math::LengthSquared(x)) && isOne(Math::LengthSquared(y)) && isOne(Math::LengthSquared(z)) &&
        isOne(Math::Dot(Math::Cross(x, y), z)))
    {
        return;
    }
    dbWarningfAux(dbChannel("ENTL"),
                  "(%g, %g): ENTITY LOAD -- Entity non-normal orientation. The entity '%s' (ID: %d) will be "
                  "renormalized.",
                  position.x, position.z, blueprint, id);
    Matrix43::Orthonormalize(transform);
    if (!isOne(Math::Dot(Math::Cross(x, y), z)))
    {
        const Math::Vector3f place = position;
        transform = Math::Identity43;
        transform.row[3] = place;
    }
}

void LoadEntity(Chunky& in, const std::vector<BlueprintEntry>& blueprints)
{
    EntityFactoryImp& factory = *SimInterfaceImp::Instance().GetEntityFactory();
    in.ReadDataChunk(EntityInfo, EntityInfoVersion);
    const uint32_t id = in.ReadU32();
    const uint32_t blueprint = in.ReadU32();
    Math::Matrix43f transform;
    for (Math::Vector3f& row : transform.row)
    {
        row.x = in.ReadF32();
        row.y = in.ReadF32();
        row.z = in.ReadF32();
    }
    in.PopChunk();

    if (blueprint >= blueprints.size())
    {
        ThrowBadData("Invalid entity blueprint index");
    }
    const BlueprintEntry& entry = blueprints[blueprint];
    if (!entry.group || entry.group->GetKind() != EntityGroupKind)
    {
        ThrowBadData("There is no entity blueprint '" + entry.name + "'");
    }
    if (!entry.group->IsUsable())
    {
        ThrowBadData("The entity blueprint '" + entry.name + "' is broken");
    }
    if (id == Entity::Invalid_Entity || id >= IdLimit || factory.FindById(id))
    {
        ThrowBadData("Invalid entity id");
    }
    RepairTransform(transform, entry.name.c_str(), id);
    factory.CreateWithId(entry.group, transform, id, 0)->LoadState(in);
}

void LoadEntities(Chunky& in)
{
    const std::vector<BlueprintEntry> blueprints = LoadBlueprints(in, EntityBlueprints);
    ReadList(in, EntityList, EntityChunk, [&] { LoadEntity(in, blueprints); });
}

void LoadEntityExtras(Chunky& in)
{
    ReadList(in, EntityExtraList, EntityExtra, [&] {
        if (Entity* entity = EntityLoadID(in, SimInterfaceImp::Instance().GetEntityFactory()))
        {
            ReadFolder(in, EntityExtraState, PartVersion, [&] { entity->LoadExtra(in); });
        }
    });
}

void LoadSquad(Chunky& in, const std::vector<BlueprintEntry>& blueprints)
{
    SquadFactoryImp& factory = *SimInterfaceImp::Instance().GetSquadFactory();
    in.ReadDataChunk(SquadInfo, PartVersion);
    const uint32_t id = in.ReadU32();
    const uint32_t blueprint = in.ReadU32();
    in.PopChunk();
    if (blueprint >= blueprints.size())
    {
        ThrowBadData("Invalid squad blueprint index");
    }
    const BlueprintEntry& entry = blueprints[blueprint];
    if (entry.group && entry.group->GetKind() != SquadGroupKind)
    {
        ThrowBadData("There is no squad blueprint '" + entry.name + "'");
    }
    if (id == Squad::Invalid_Squad || id >= IdLimit || factory.FindById(id))
    {
        ThrowBadData("Invalid squad id");
    }

    in.ReadDataChunk(SquadMembers, PartVersion);
    std::vector<Entity*> members(in.ReadCount(4));
    if (members.empty())
    {
        dbWarningfAux(dbChannel("WdSt"), "Loaded squad %s does not contain any entities.", entry.name);
    }
    for (Entity*& member : members)
    {
        member = SimInterfaceImp::Instance().GetEntityFactory()->FindById(in.ReadU32());
        if (!member)
        {
            ThrowBadData("Invalid squad entity id");
        }
        if (entry.group && !entry.group->IsUsable())
        {
            dbWarningfAux(
                dbChannel("EBPE"),
                "(%g, %g): Entity %s squad has an invalid squad blueprint!  Delete entities and re-add "
                "squad.",
                member->GetPosition().x, member->GetPosition().z, member->GetBlueprintName());
        }
    }
    in.PopChunk();
    if (members.empty() || !entry.group)
    {
        return; // without a blueprint its members stand for themselves
    }
    Squad* squad = factory.CreateWithId(entry.group, id);
    for (Entity* member : members)
    {
        squad->AddEntity(member);
    }
}

void LoadSquads(Chunky& in, bool savedGame)
{
    const std::vector<BlueprintEntry> blueprints = LoadBlueprints(in, SquadBlueprints);
    ReadList(in, SquadList, SquadChunk, [&] { LoadSquad(in, blueprints); });
    if (savedGame)
    {
        ReadList(in, SquadExtraList, SquadExtra, [&] {
            if (Squad* squad = SquadLoadID(in, SimInterfaceImp::Instance().GetSquadFactory()))
            {
                squad->LoadExtra(in);
            }
        });
    }
}

void LoadPlayer(Chunky& in, World& world, bool savedGame, uint32_t version)
{
    in.ReadDataChunk(PlayerInfo, PartVersion);
    const uint32_t id = in.ReadU32();
    std::u16string name;
    in.ReadString(name);
    in.PopChunk();
    PlayerManager& players = world.GetPlayerManager();
    if (id < Player::Base_PlayerID || id >= Player::Base_PlayerID + MostPlayers ||
        players.GetPlayerFromID(id))
    {
        ThrowBadData("Invalid player id");
    }
    Player* player = ModInterface::i()->SimInterface()->CreatePlayerObject(id);
    if (!player)
    {
        ThrowBadData("The mod made no player");
    }
    if (savedGame)
    {
        player->PrepareRestore();
    }
    player->SetName(Localizer::ConvertLocIDToString(name));
    players.AddPlayer(player);

    std::vector<Entity*> entities;
    EntityGroupLoad(in, SimInterfaceImp::Instance().GetEntityFactory(), entities);
    for (Entity* entity : entities)
    {
        player->AddEntity(entity);
    }
    if (version > 2000)
    {
        std::vector<Squad*> squads;
        SquadGroupLoad(in, SimInterfaceImp::Instance().GetSquadFactory(), squads);
        for (Squad* squad : squads)
        {
            player->AddSquad(squad);
        }
    }
}

void LoadPlayers(Chunky& in, World& world, bool savedGame)
{
    ReadFolder(in, PlayerList, PartVersion, [&] {
        while (in.ScanNextChunk(Chunky::FolderChunk, PlayerChunk))
        {
            ReadFolder(in, PlayerChunk, PlayerVersion,
                       [&](uint32_t version) { LoadPlayer(in, world, savedGame, version); });
        }
    });
}

void LoadPlayerExtras(Chunky& in, World& world)
{
    ReadList(in, PlayerExtraList, PlayerExtra, [&] {
        in.ReadDataChunk(PlayerId, PartVersion);
        Player* player = world.GetPlayerManager().GetPlayerFromID(in.ReadU32());
        in.PopChunk();
        if (player)
        {
            player->LoadExtra(in);
        }
    });
}

void LoadEntityControllers(Chunky& in)
{
    ReadList(in, EntityControllerList, EntityControllerChunk, [&] {
        Entity* entity = EntityLoadID(in, SimInterfaceImp::Instance().GetEntityFactory());
        if (entity && entity->GetController())
        {
            entity->GetController()->LoadState(in);
        }
    });
}

void LoadSquadControllers(Chunky& in)
{
    ReadList(in, SquadControllerList, SquadControllerChunk, [&] {
        Squad* squad = SquadLoadID(in, SimInterfaceImp::Instance().GetSquadFactory());
        if (squad && squad->GetController())
        {
            squad->GetController()->LoadState(in);
        }
    });
}

void LoadActors(Chunky& in, bool savedGame)
{
    ReadList(in, ActorList, ActorChunk, [&] {
        Entity* entity = EntityLoadID(in, SimInterfaceImp::Instance().GetEntityFactory());
        if (entity && entity->GetActor())
        {
            entity->GetActor()->LoadState(in, savedGame);
        }
    });
}

void RestoreAll(World& world, bool savedGame)
{
    world.GetEntityManager().RestoreAllEntities(savedGame);
    std::vector<Squad*> squads;
    SimInterfaceImp::Instance().GetSquadFactory()->GetAll(squads);
    for (Squad* squad : squads)
    {
        world.GetSquadManager().RestoreSquad(squad, savedGame);
    }
}
}

void WorldIO::Save(Chunky& out, World& world, bool savedGame)
{
    std::vector<Entity*> entities;
    SimInterfaceImp::Instance().GetEntityFactory()->GetAll(entities);
    std::vector<Squad*> squads;
    SimInterfaceImp::Instance().GetSquadFactory()->GetAll(squads);
    std::vector<Player*> players;
    for (uint32_t i = 0; i < world.GetPlayerManager().GetPlayerCount(); ++i)
    {
        players.push_back(world.GetPlayerManager().GetPlayerAt(i));
    }

    out.WriteFolderChunkName(WorldChunk, WorldVersion, "World");
    SaveEntities(out, entities);
    if (savedGame)
    {
        SaveEntityExtras(out, entities);
    }
    SaveSquads(out, squads);
    if (savedGame)
    {
        WriteFolder(out, SquadExtraList, PartVersion, [&] {
            for (Squad* squad : squads)
            {
                WriteFolder(out, SquadExtra, PartVersion, [&] {
                    SquadSaveID(out, squad);
                    squad->SaveExtra(out);
                });
            }
        });
    }
    SavePlayers(out, players);
    if (savedGame)
    {
        SavePlayerExtras(out, players);
    }
    WriteFolder(out, SimulationState, PartVersion, [&] { world.Save(out, savedGame); });
    if (savedGame)
    {
        SaveControllers(out, entities, squads);
    }
    SaveActors(out, entities);
    out.PopChunk();
}

void WorldIO::Load(Chunky& in, World& world, bool savedGame)
{
    const uint32_t version = in.ReadFolderChunk(WorldChunk, WorldVersion).GetVersion();
    LoadEntities(in);
    if (savedGame)
    {
        LoadEntityExtras(in);
    }
    if (version > 2000)
    {
        LoadSquads(in, savedGame);
    }
    LoadPlayers(in, world, savedGame);
    if (savedGame)
    {
        LoadPlayerExtras(in, world);
    }
    if (in.ScanNextChunk(Chunky::FolderChunk, SimulationState))
    {
        ReadFolder(in, SimulationState, PartVersion, [&] { world.Load(in); });
    }
    if (savedGame)
    {
        LoadEntityControllers(in);
        if (version > 2000)
        {
            LoadSquadControllers(in);
        }
    }
    if (version > 2001)
    {
        LoadActors(in, savedGame);
    }
    RestoreAll(world, savedGame);
    in.PopChunk();
}

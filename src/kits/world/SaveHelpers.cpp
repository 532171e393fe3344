#include "kits/world/SaveHelpers.h"

#include "kits/fault/Fault.h"

namespace
{
constexpr uint32_t EntityChunk = dbChannel("ENID");
constexpr uint32_t SquadChunk = dbChannel("SQID");
constexpr uint32_t EntityGroupChunk = dbChannel("ENGR");
constexpr uint32_t SquadGroupChunk = dbChannel("SQGR");
constexpr uint32_t KeyChunk = dbChannel("PBGA");

void SaveID(Chunky& chunky, uint32_t chunk, uint32_t id)
{
    chunky.WriteDataChunk(chunk, 1);
    chunky.WriteU32(id);
    chunky.PopChunk();
}

uint32_t LoadID(Chunky& chunky, uint32_t chunk)
{
    chunky.ReadDataChunk(chunk, 1);
    const uint32_t id = chunky.ReadU32();
    chunky.PopChunk();
    return id;
}

template<class T> void SaveGroup(Chunky& chunky, uint32_t chunk, const std::vector<T*>& list)
{
    chunky.WriteDataChunk(chunk, 1);
    chunky.WriteU32(uint32_t(list.size()));
    for (const T* object : list)
    {
        chunky.WriteU32(object->GetID());
    }
    chunky.PopChunk();
}

template<class T, class Factory>
void LoadGroup(Chunky& chunky, uint32_t chunk, Factory* factory, std::vector<T*>& list)
{
    list.clear();
    chunky.ReadDataChunk(chunk, 1);
    for (uint32_t count = chunky.ReadCount(4); count > 0; --count)
    {
        const uint32_t id = chunky.ReadU32();
        if (T* object = factory ? factory->FindById(id) : nullptr)
        {
            list.push_back(object);
        }
    }
    chunky.PopChunk();
}
}

void EntitySaveID(Chunky& chunky, const Entity* entity)
{
    SaveID(chunky, EntityChunk, entity ? entity->GetID() : Entity::Invalid_Entity);
}

Entity* EntityLoadID(Chunky& chunky, EntityFactory* factory)
{
    const uint32_t id = LoadID(chunky, EntityChunk);
    return factory ? factory->FindById(id) : nullptr;
}

void SquadSaveID(Chunky& chunky, const Squad* squad)
{
    SaveID(chunky, SquadChunk, squad ? squad->GetID() : Squad::Invalid_Squad);
}

Squad* SquadLoadID(Chunky& chunky, SquadFactory* factory)
{
    const uint32_t id = LoadID(chunky, SquadChunk);
    return factory ? factory->FindById(id) : nullptr;
}

void EntityGroupSave(Chunky& chunky, const std::vector<Entity*>& entities)
{
    SaveGroup(chunky, EntityGroupChunk, entities);
}

void EntityGroupLoad(Chunky& chunky, EntityFactory* factory, std::vector<Entity*>& out)
{
    LoadGroup(chunky, EntityGroupChunk, factory, out);
}

void SquadGroupSave(Chunky& chunky, const std::vector<Squad*>& squads)
{
    SaveGroup(chunky, SquadGroupChunk, squads);
}

void SquadGroupLoad(Chunky& chunky, SquadFactory* factory, std::vector<Squad*>& out)
{
    LoadGroup(chunky, SquadGroupChunk, factory, out);
}

void SavePBGArray(Chunky& chunky, const std::vector<Dictionary::Key>& keys)
{
    chunky.WriteDataChunk(KeyChunk, 1);
    chunky.WriteU32(uint32_t(keys.size()));
    for (const Dictionary::Key key : keys)
    {
        chunky.WriteString(std::string_view(Dictionary::Instance().GetString(key)));
    }
    chunky.PopChunk();
}

void LoadPBGArray(Chunky& chunky, std::vector<Dictionary::Key>& keys)
{
    chunky.ReadDataChunk(KeyChunk, 1);
    keys.assign(chunky.ReadCount(4), Dictionary::Key::INVALID);
    for (Dictionary::Key& key : keys)
    {
        std::string name;
        chunky.ReadString(name);
        if (!name.empty())
        {
            key = Dictionary::Instance().GetKey(name);
        }
    }
    chunky.PopChunk();
}

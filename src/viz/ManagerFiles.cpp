#include <set>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "viz/Manager.h"

namespace Viz
{
namespace
{
constexpr uint32_t PrecacheChunk = dbChannel("PREC");
constexpr uint32_t ObjectsChunk = dbChannel("VIZ");
constexpr uint32_t ObjectChunk = dbChannel("NODE");
constexpr uint32_t InfoChunk = dbChannel("INFO");
constexpr uint32_t ReferenceChunk = dbChannel("OREF");
constexpr uint32_t ActorChunk = dbChannel("ACTR"); // stands where older files had no object to refer to
constexpr uint32_t NoObject = ~0u;
}

void Manager::SavePrecache(Chunky& out)
{
    std::set<std::pair<uint32_t, std::string>> blueprints;
    for (Object* object : mObjects)
    {
        const Factory* factory = FindSlot(object)->record.factory;
        std::string name;
        if (factory->GetBlueprintName(*object, name))
        {
            blueprints.emplace(factory->GetChunkId(), std::move(name));
        }
    }
    out.WriteDataChunk(PrecacheChunk, 1);
    out.WriteU32(uint32_t(blueprints.size()));
    for (const auto& [factory, name] : blueprints)
    {
        out.WriteU32(factory);
        out.WriteString(name);
    }
    out.PopChunk();
}

void Manager::LoadPrecache(Chunky& in)
{
    if (!in.ScanNextChunk(Chunky::DataChunk, PrecacheChunk))
    {
        return;
    }
    in.ReadDataChunk(PrecacheChunk, 1);
    std::string name;
    for (uint32_t count = in.ReadCount(8); count > 0; --count)
    {
        const uint32_t id = in.ReadU32();
        in.ReadString(name);
        if (Factory* factory = FindFactory(id))
        {
            factory->Preload(name.c_str());
        }
    }
    in.PopChunk();
}

Factory* Manager::FindFactory(uint32_t chunkId) const
{
    for (const auto& [folder, factory] : mFactories)
    {
        if (factory->GetChunkId() == chunkId && factory->IsSaved())
        {
            return factory;
        }
    }
    return nullptr;
}

void Manager::Save(Chunky& out)
{
    out.WriteFolderChunk(ObjectsChunk, 1);
    for (Object* object : mObjects)
    {
        const Record& record = FindSlot(object)->record;
        if (record.removed || !object->saved || !record.factory->IsSaved())
        {
            continue;
        }
        out.WriteFolderChunk(ObjectChunk, 1);
        out.WriteDataChunk(InfoChunk, 1);
        out.WriteU32(uint32_t(object->index));
        out.WriteU32(record.factory->GetChunkId());
        out.PopChunk();
        record.factory->SaveObject(out, *object);
        out.PopChunk();
    }
    out.PopChunk();
}

void Manager::Load(Chunky& in)
{
    mLoaded.clear();
    if (!in.ScanNextChunk(Chunky::FolderChunk, ObjectsChunk))
    {
        return;
    }
    in.ReadFolderChunk(ObjectsChunk, 1);
    while (in.ScanNextChunk(Chunky::FolderChunk, ObjectChunk))
    {
        in.ReadFolderChunk(ObjectChunk, 1);
        in.ReadDataChunk(InfoChunk, 1);
        const uint32_t savedIndex = in.ReadU32();
        const uint32_t id = in.ReadU32();
        in.PopChunk();

        Object* object = nullptr;
        if (Factory* factory = FindFactory(id))
        {
            const int index = AllocObjectSlot();
            object = Adopt(factory, index, factory->LoadObject(in, index));
        }
        if (object)
        {
            mLoaded[savedIndex] = object;
        }
        else
        {
            dbWarningfAux(dbChannel("VIZ"), "No object came of a saved one of kind '%s'",
                          dbDecode4Letters(id));
        }
        in.PopChunk();
    }
    in.PopChunk();
}

Object* ReadResourceRef(Chunky& in)
{
    if (in.ScanNextChunk(Chunky::DataChunk, ActorChunk) || in.ScanNextChunk(Chunky::FolderChunk, ActorChunk))
    {
        in.SkipNextChunk();
        return nullptr;
    }
    in.ReadDataChunk(ReferenceChunk, 1);
    const uint32_t index = in.ReadU32();
    in.PopChunk();

    const Manager* manager = Manager::Get();
    if (!manager)
    {
        return nullptr;
    }
    const auto place = manager->mLoaded.find(index);
    return place != manager->mLoaded.end() ? place->second : nullptr;
}

void WriteResourceRef(const Object* object, Chunky& out)
{
    out.WriteDataChunk(ReferenceChunk, 1);
    out.WriteU32(object ? uint32_t(object->index) : NoObject);
    out.PopChunk();
}
}

#include "fx/FXLog.h"

#include "fx/data/FXObject.h"
#include "fx/render/FXRenderType.h"
#include "kits/calc/Geometry.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Assert.h"
#include "kits/host/Crt.h"

namespace
{
void CollectTextures(const FXType& type, std::set<std::string>& names)
{
    if (const auto* drawn = dynamic_cast<const FXRenderType*>(&type); drawn && drawn->shader)
    {
        std::string name = fx::MakePath(drawn->shader->GetTexturePath());
        Crt::StrLower(name);
        names.insert(name);
    }
    for (int i = 0; i < type.GetChildCount(); ++i)
    {
        if (const FXType* child = type.GetChild(i))
        {
            CollectTextures(*child, names);
        }
    }
}
}

FXLog::Record* FXLog::Find(const FXObject& object)
{
    const auto found = mRecords.find(object.GetType().GetRootName());
    return found != mRecords.end() ? &found->second : nullptr;
}

void FXLog::CountSpawn(const FXObject& object)
{
    Record& record = mRecords[object.GetType().GetRootName()];
    record.type = &object.GetType();
    ++record.created;
    ++record.active;
}

void FXLog::CountEnd(const FXObject& object)
{
    if (Record* record = Find(object); record && record->active > 0)
    {
        --record->active;
    }
}

void FXLog::CountUpdate(const FXObject& object, bool isInView)
{
    if (Record* record = Find(object))
    {
        const float radius = MathPrim::SphereFromBox(object.GetBounds().min, object.GetBounds().max).radius;
        ++record->frame.updated;
        record->frame.culled += !isInView;
        record->frame.largestRadius = std::max(record->frame.largestRadius, radius);
    }
}

void FXLog::CountDisplay(const FXObject& object)
{
    if (Record* record = Find(object))
    {
        ++record->frame.displayed;
    }
}

void FXLog::BeginFrame()
{
    AssertMainThread();
    for (auto& [name, record] : mRecords)
    {
        record.frame = {};
    }
}

FXLog::Frame FXLog::GetTotals() const
{
    Frame totals;
    for (const auto& [name, record] : mRecords)
    {
        totals.updated += record.frame.updated;
        totals.displayed += record.frame.displayed;
        totals.culled += record.frame.culled;
    }
    return totals;
}

void FXLog::Dump() const
{
    LogFile table, list;
    table.CreateWithName(LogFile::MakeFilename("fxdump", "csv"));
    table.puts(
        "Name,NumCreated,NumActive,UpdatedThisFrame,DisplayedThisFrame,CulledThisFrame,MaxRadiusFrame");
    std::set<std::string> textures;
    for (const auto& [name, record] : mRecords)
    {
        table.Write("%s,%d,%d,%d,%d,%d,%0.3f", name, record.created, record.active, record.frame.updated,
                    record.frame.displayed, record.frame.culled, record.frame.largestRadius);
        CollectTextures(*record.type, textures);
    }
    list.CreateWithName(LogFile::MakeFilename("fxtextures", "txt"));
    for (const std::string& texture : textures)
    {
        list.puts(texture);
    }
}

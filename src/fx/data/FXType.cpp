#include "fx/data/FXType.h"

#include "fx/data/FXMemory.h"
#include "fx/data/FXObjectManagerInterface.h"
#include "fx/data/FXProperty.h"
#include "fx/data/Reflection.h"

namespace
{
std::atomic<int> liveTypes = 0;

const fx::Reflection<FXType>& GetTypeReflection()
{
    static const fx::Reflection<FXType> reflection(nullptr,
                                                   [](auto& list) { list.Add("LOD", &FXType::lodMask); });
    return reflection;
}
}

FXType::FXType(Dictionary::Key name, FXBase* parent) : FXBase(name, parent)
{
    ++liveTypes;
}

FXType::~FXType()
{
    --liveTypes;
}

void* FXType::operator new(size_t bytes) noexcept
{
    return FXAllocator::Allocate(bytes);
}

int FXType::GetLiveTypeCount()
{
    return liveTypes;
}

template<class Visit> void FXType::VisitChildren(const Visit& visit) const
{
    for (int i = 0, count = GetChildCount(); i < count; ++i)
    {
        if (FXType* child = GetChild(i))
        {
            visit(*child);
        }
    }
}

uint32_t FXType::GetRenderPassMask() const
{
    uint32_t mask = 0;
    VisitChildren([&mask](const FXType& child) { mask |= child.GetRenderPassMask(); });
    return mask;
}

void FXType::OnLoaded(FXObjectManagerInterface* manager)
{
    if (manager)
    {
        manager->OnTypeLoaded(*this);
    }
    VisitChildren([manager](FXType& child) { child.OnLoaded(manager); });
}

void FXType::Prepare()
{
    mNeedsPrepare = false;
    VisitChildren([](FXType& child) { child.PrepareIfNeeded(); });
}

void FXType::Unprepare()
{
    mNeedsPrepare = true;
    VisitChildren([](FXType& child) { child.Unprepare(); });
}

void FXType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXBase::GetMemoryStats(stats);
    stats.bytes += 12;
    VisitChildren([&stats](const FXType& child) { AddMemoryStats(stats, &child); });
}

void FXType::Write(fs::ByteStreamAdapterExt& stream, bool) const
{
    GetTypeReflection().Write(*this, stream, false);
}

void FXType::Read(fs::ByteStreamAdapterExt& stream, uint32_t version)
{
    GetTypeReflection().Read(*this, stream, version);
}

void FXType::MapLod()
{
    Map(FXEnumMetaProperty(
            "LOD",
            {"None", "Low", "Medium", "Low and Medium", "High", "Low and High", "Medium and High", "All"},
            "Sets the LOD of FX."),
        lodMask);
}

#include "fx/data/FXBase.h"

#include <cstring>

#include "fx/data/FXProperty.h"
#include "fx/data/FXPropertyReader.h"
#include "fx/data/FXRepository.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Path.h"

std::string fx::MakePath(const std::string& name)
{
    if (fs::HasAlias(name))
    {
        return name.substr(0, fs::MaxPath);
    }
    std::string path = RootFolder;
    fs::AppendPath(path, name);
    return path;
}

FXBase::FXBase(Dictionary::Key name, FXBase* parent) : mParent(parent)
{
    SetName(name);
}

FXBase::~FXBase() = default;

void FXBase::SetName(Dictionary::Key name)
{
    mNameKey = name;
    mName = Dictionary::Instance().GetString(name);
    if (std::strchr(mName, '.'))
    {
        dbFatal(__FILE__, __LINE__, "invalid FX name '%s', contains a '.' ", mName);
    }
}

FXBase::Category FXBase::GetCategory() const
{
    return GetRegistration().category;
}

const FXClassRecord& FXBase::GetRegistration() const
{
    static const FXClassRecord none{};
    return none;
}

void FXBase::PrepareIfNeeded()
{
    if (NeedsPrepare())
    {
        Prepare();
    }
}

void FXBase::ReadProperties(FXPropertyReader& reader)
{
    BuildPropertyMap();
    for (const std::unique_ptr<FXProperty>& property : mProperties)
    {
        if (property->GetMetaProperty().GetKind() != FXMetaProperty::Deprecated)
        {
            reader.Read(*property, *this);
        }
    }
}

void FXBase::BuildPropertyMap()
{
    mProperties.clear();
    ListProperties();
}

void FXBase::AddProperty(FXProperty* property)
{
    mProperties.emplace_back(property);
}

FXProperty* FXBase::FindProperty(Dictionary::Key name) const
{
    for (const std::unique_ptr<FXProperty>& property : mProperties)
    {
        if (property->GetMetaProperty().key == name)
        {
            return property.get();
        }
    }
    return nullptr;
}

void FXBase::ListReferenceProperties(std::vector<FXProperty*>& out) const
{
    out.clear();
    for (const std::unique_ptr<FXProperty>& property : mProperties)
    {
        if (property->GetNodeKind() != FXProperty::NoNode)
        {
            out.push_back(property.get());
        }
    }
}

bool FXBase::GetRootFlag(bool localOnly) const
{
    return mParent && !localOnly ? mParent->GetRootFlag(false) : mRootFlag;
}

void FXBase::SetRootFlag(bool flag)
{
    if (mParent)
    {
        mParent->SetRootFlag(flag);
    }
    else
    {
        mRootFlag = flag;
    }
}

void FXBase::GetMemoryStats(FXMemoryStats& stats) const
{
    stats.name = mName;
    stats.className = Dictionary::Instance().GetString(GetRegistration().key);
    stats.bytes = 28;
    for (const std::unique_ptr<FXProperty>& property : mProperties)
    {
        stats.bytes += property->GetMemorySize();
    }
}

void FXBase::AddMemoryStats(FXMemoryStats& stats, const FXBase* part)
{
    if (!part)
    {
        return;
    }
    FXMemoryStats its;
    part->GetMemoryStats(its);
    stats.bytes += its.bytes;
    stats.shared.merge(its.shared);
}

void FXComponent::GetMemoryStats(FXMemoryStats& stats) const
{
    FXBase::GetMemoryStats(stats);
    stats.bytes += 8;
}

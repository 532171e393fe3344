#include "fx/data/EffectFile.h"

#include <algorithm>

#include "fx/data/FXRepository.h"
#include "kits/fault/Fault.h"
#include "kits/tone/DataAccess.h"
#include "kits/vault/Path.h"

namespace fx
{
namespace
{
constexpr uint32_t FileMagic = 0x66786273; // "sbxf"
constexpr size_t MaxObjectNesting = 16;    // far more than any effect needs

void WriteFieldName(fs::ByteStreamAdapterExt& stream, const char* name)
{
    if (!stream.namedFields)
    {
        return;
    }
    std::string field = std::string(name).substr(0, stream.fieldNameWidth - 1);
    field.resize(stream.fieldNameWidth);
    stream.adapter().WriteGenericStruct(field.data(), field.size());
}

void SkipFieldName(fs::ByteStreamAdapterExt& stream)
{
    for (unsigned i = 0; stream.namedFields && i < stream.fieldNameWidth; ++i)
    {
        stream.adapter().ReadU8();
    }
}
}

ByteStreamAdapterExt::ByteStreamAdapterExt(ByteStream& stream, FXTypeSource* types)
    : fs::ByteStreamAdapterExt(stream), mTypes(types)
{}

ByteStreamAdapterExt& ByteStreamAdapterExt::Of(fs::ByteStreamAdapterExt& stream)
{
    return dynamic_cast<ByteStreamAdapterExt&>(stream);
}

void ByteStreamAdapterExt::readInfo(unsigned)
{
    fs::ByteStreamAdapterExt::readInfo(0);
    valid = valid && adapter().ReadU32() == FileMagic && (version = adapter().ReadU32()) <= Version;
    if (!valid)
    {
        return;
    }
    pathTables.resize(adapter().ReadCount(sizeof(uint32_t)));
    for (std::vector<std::string>& names : pathTables)
    {
        names.resize(adapter().ReadCount(sizeof(uint32_t)));
        for (std::string& name : names)
        {
            adapter().ReadString(name);
        }
    }
}

void ByteStreamAdapterExt::writeInfo(unsigned)
{
    fs::ByteStreamAdapterExt::writeInfo(0);
    adapter().WriteU32(FileMagic);
    adapter().WriteU32(version);
    adapter().WriteU32(uint32_t(pathTables.size()));
    for (const std::vector<std::string>& names : pathTables)
    {
        adapter().WriteU32(uint32_t(names.size()));
        for (const std::string& name : names)
        {
            adapter().WriteString(name);
        }
    }
}

void ByteStreamAdapterExt::WriteIndexedPath(const std::string& path)
{
    std::vector<size_t> indexes;
    for (size_t begin = 0; !path.empty() && begin <= path.size();)
    {
        const size_t end = std::min(path.find('\\', begin), path.size());
        const std::string name = path.substr(begin, end - begin);
        pathTables.resize(std::max(pathTables.size(), indexes.size() + 1));
        std::vector<std::string>& names = pathTables[indexes.size()];
        indexes.push_back(size_t(std::find(names.begin(), names.end(), name) - names.begin()));
        if (indexes.back() == names.size())
        {
            names.push_back(name);
        }
        if (indexes.back() > 255 || indexes.size() > 255)
        {
            dbFatal(__FILE__, __LINE__, "Indexed path can't be constructed! Index is larger than a byte.");
        }
        begin = end + 1;
    }
    WriteNamedField8(*this, "IndexedPathLength", uint8_t(indexes.size()));
    for (const size_t index : indexes)
    {
        WriteNamedField8(*this, "PathIndex", uint8_t(index));
    }
}

std::string ByteStreamAdapterExt::ReadIndexedPath()
{
    std::string path;
    for (size_t level = 0, count = ReadNamedField8(*this); level < count; ++level)
    {
        const size_t index = ReadNamedField8(*this);
        if (level >= pathTables.size() || index >= pathTables[level].size())
        {
            throw fs::StreamException("a path has a name that the tables lack");
        }
        path.append(level > 0 ? "\\" : "").append(pathTables[level][index]);
        if (path.size() >= fs::MaxPath)
        {
            throw fs::StreamException("a path is too long");
        }
    }
    return path;
}

void ByteStreamAdapterExt::WriteObject(const FXBase* object)
{
    if (object)
    {
        object->Write(*this, true);
    }
    else
    {
        WriteNamedField32(*this, "Factory", 0);
    }
}

FXPtr<FXBase> ByteStreamAdapterExt::ReadObject(FXBase* present)
{
    const uint32_t classKey = ReadNamedField32(*this);
    if (classKey == 0)
    {
        return present;
    }
    if (mOpen.size() >= MaxObjectNesting)
    {
        throw fs::StreamException("objects lie too deep inside each other");
    }
    const FXPtr<FXBase> object = present ? present : tonekit::DataAccessFactory<FXBase>::Create(classKey);
    if (!object)
    {
        throw fs::StreamException(Fault::Format("unknown class %08x", classKey));
    }

    object->SetParent(mOpen.empty() ? nullptr : mOpen.back());
    mOpen.push_back(object.Get());
    object->Read(*this, version);
    mOpen.pop_back();
    object->ApplyDefaults();
    return object;
}

FXBase* ByteStreamAdapterExt::FindResource(const std::string& name)
{
    return mTypes ? mTypes->LoadType(name) : nullptr;
}

FXPtr<FXBase> ReadRootObject(ByteStream& stream, FXTypeSource& types)
{
    ByteStreamAdapterExt in(stream, &types);
    in.readInfo(0);
    if (!in.valid)
    {
        throw fs::StreamException("it is no effect file, or one of a later version");
    }
    FXPtr<FXBase> root = in.ReadObject(nullptr);
    if (!root)
    {
        throw fs::StreamException("it holds no effect");
    }
    return root;
}

void WriteRootObject(ByteStream& stream, const FXBase& root)
{
    // The tables stand in front, and are known only when all objects have been written.
    RamStream objects;
    ByteStreamAdapterExt body(objects, nullptr), out(stream, nullptr);
    body.WriteObject(&root);
    out.pathTables = body.pathTables;
    out.writeInfo(0);
    out.adapter().WriteGenericStruct(objects.GetData().data(), objects.GetData().size());
}

void WriteNamedField8(fs::ByteStreamAdapterExt& stream, const char* name, uint8_t value)
{
    WriteFieldName(stream, name);
    stream.adapter().WriteU8(value);
}

void WriteNamedField32(fs::ByteStreamAdapterExt& stream, const char* name, uint32_t value)
{
    WriteFieldName(stream, name);
    stream.adapter().WriteU32(value);
}

uint8_t ReadNamedField8(fs::ByteStreamAdapterExt& stream)
{
    SkipFieldName(stream);
    return stream.adapter().ReadU8();
}

uint32_t ReadNamedField32(fs::ByteStreamAdapterExt& stream)
{
    SkipFieldName(stream);
    return stream.adapter().ReadU32();
}

bool ReadResourceFlag(fs::ByteStreamAdapterExt& stream)
{
    if (ReadNamedField8(stream))
    {
        return true;
    }
    ReadNamedField32(stream); // a class key that means nothing here
    return false;
}

void WritePathReference(fs::ByteStreamAdapterExt& stream, const std::string& path)
{
    WriteNamedField8(stream, "Resource", true);
    ByteStreamAdapterExt::Of(stream).WriteIndexedPath(path);
}

bool ReadPathReference(fs::ByteStreamAdapterExt& stream, std::string& path)
{
    if (!ReadResourceFlag(stream))
    {
        return false;
    }
    path = ByteStreamAdapterExt::Of(stream).ReadIndexedPath();
    return true;
}

void FXPtrReflection::Write(FXBase* object, const char*, fs::ByteStreamAdapterExt& stream)
{
    const bool hasOwnFile = object && !object->GetParent();
    WriteNamedField8(stream, "Resource", hasOwnFile);
    if (hasOwnFile)
    {
        stream.adapter().WriteString(object->GetName());
    }
    else
    {
        ByteStreamAdapterExt::Of(stream).WriteObject(object);
    }
}

FXPtr<FXBase> FXPtrReflection::Read(const char*, fs::ByteStreamAdapterExt& stream, FXBase* present)
{
    ByteStreamAdapterExt& in = ByteStreamAdapterExt::Of(stream);
    if (!ReadNamedField8(in))
    {
        return in.ReadObject(present);
    }
    std::string name;
    in.adapter().ReadString(name);
    return in.FindResource(name);
}

void FXPtrReflection::WriteCount(uint32_t count, const char* name, fs::ByteStreamAdapterExt& stream)
{
    WriteNamedField32(stream, name, count);
}

uint32_t FXPtrReflection::ReadCount(const char*, fs::ByteStreamAdapterExt& stream)
{
    constexpr size_t smallestLink = 5;
    SkipFieldName(stream);
    return stream.adapter().ReadCount(smallestLink);
}
}

#include "renderanim/CustomAttributes.h"

#include <algorithm>
#include <bit>

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

namespace ra
{
namespace
{
constexpr uint32_t AttributeChunkId = dbChannel("CUAT");
constexpr uint32_t AttributeChunkVersion = 1;
constexpr size_t SmallestAttribute = 8; // bytes: an empty name and the type

/// 32-bit words in a file; 0 for the types that are stored in another way or not at all.
int CountStoredWords(uint32_t type)
{
    switch (type)
    {
    case CustomAttributes::Integer:
    case CustomAttributes::Float:
    case CustomAttributes::OtherInteger:
    case CustomAttributes::WordA:
    case CustomAttributes::WordB:
    case CustomAttributes::WordC:
        return 1;
    case CustomAttributes::Float2:
    case CustomAttributes::TwoWords:
        return 2;
    case CustomAttributes::Float3:
        return 3;
    case CustomAttributes::Float4:
        return 4;
    default:
        return 0;
    }
}

bool HasAttributeValue(uint32_t type)
{
    return CountStoredWords(type) > 0 || type == CustomAttributes::Boolean || type == CustomAttributes::Name;
}

Dictionary::Key MakeAttributeName(std::string_view name)
{
    return KeyOf(ToLowerAscii(name));
}

CustomAttributes::Entry ReadAttribute(ByteStreamAdapter& stream)
{
    char text[256];
    stream.ReadString(text, sizeof text);
    CustomAttributes::Entry entry;
    entry.name = MakeAttributeName(text);
    const uint32_t type = stream.ReadU32();
    entry.type = HasAttributeValue(type) ? CustomAttributes::Type(type) : CustomAttributes::None;
    if (type == CustomAttributes::Boolean)
    {
        entry.value[0] = stream.ReadBool();
    }
    else if (type == CustomAttributes::Name)
    {
        stream.ReadString(text, sizeof text);
        entry.value[0] = KeyOf(text).GetValue();
    }
    stream.ReadArray(entry.value, size_t(CountStoredWords(type)));
    return entry;
}
}

void CustomAttributes::Read(ByteStreamAdapter& stream, CustomAttributes& list)
{
    std::vector<Entry> entries(stream.ReadCount(SmallestAttribute));
    for (Entry& entry : entries)
    {
        entry = ReadAttribute(stream);
    }
    list.mEntries = std::move(entries);
}

void CustomAttributes::Write(ByteStreamAdapter& stream, const CustomAttributes& list)
{
    const Dictionary& dictionary = Dictionary::Instance();
    stream.WriteU32(uint32_t(list.mEntries.size()));
    for (const Entry& entry : list.mEntries)
    {
        stream.WriteString(dictionary.GetString(entry.name));
        stream.WriteU32(entry.type);
        if (entry.type == Boolean)
        {
            stream.WriteBool(entry.value[0] != 0);
        }
        else if (entry.type == Name)
        {
            stream.WriteString(dictionary.GetString({entry.value[0]}));
        }
        stream.WriteArray(entry.value, size_t(CountStoredWords(entry.type)));
    }
}

void CustomAttributes::ReadOldBlock(ByteStreamAdapter& stream, CustomAttributes& list)
{
    CustomAttributes read;
    read.mEntries.resize(stream.ReadCount(SmallestAttribute + sizeof(Entry::value)));
    for (Entry& entry : read.mEntries)
    {
        char name[512];
        stream.ReadString(name, sizeof name);
        entry.name = MakeAttributeName(name);
        const uint32_t type = stream.ReadU32();
        entry.type = HasAttributeValue(type) ? Type(type) : None;

        // All 16 bytes are stored, whatever stood in those that the type doesn't use.
        uint32_t stored[4];
        stream.ReadArray(stored, 4);
        std::copy_n(stored, CountStoredWords(type), entry.value);
        if (type == Boolean)
        {
            entry.value[0] = (stored[0] & 0xFF) != 0;
        }
        // A name stays INVALID: the stored key is one of the program that wrote the file.
    }
    Merge(list, read);
}

void CustomAttributes::ReadChunk(Chunky& file, CustomAttributes& list)
{
    file.ReadDataChunk(AttributeChunkId, AttributeChunkVersion);
    Read(file, list);
    file.PopChunk();
}

void CustomAttributes::WriteChunk(Chunky& file, const CustomAttributes& list)
{
    file.WriteDataChunk(AttributeChunkId, AttributeChunkVersion);
    Write(file, list);
    file.PopChunk();
}

void CustomAttributes::Merge(CustomAttributes& destination, const CustomAttributes& source)
{
    for (const Entry& entry : source.mEntries)
    {
        destination.Set(entry);
    }
}

const CustomAttributes::Entry* CustomAttributes::Find(Dictionary::Key name, Type type) const
{
    const auto entry = std::ranges::find(mEntries, name, &Entry::name);
    return entry != mEntries.end() && entry->type == type ? &*entry : nullptr;
}

bool CustomAttributes::GetInteger(Dictionary::Key name, int32_t& out) const
{
    const Entry* entry = Find(name, Integer);
    out = entry ? int32_t(entry->value[0]) : out;
    return entry != nullptr;
}

bool CustomAttributes::GetFloat(Dictionary::Key name, float& out) const
{
    const Entry* entry = Find(name, Float);
    out = entry ? std::bit_cast<float>(entry->value[0]) : out;
    return entry != nullptr;
}

bool CustomAttributes::GetBool(Dictionary::Key name, bool& out) const
{
    const Entry* entry = Find(name, Boolean);
    out = entry ? entry->value[0] != 0 : out;
    return entry != nullptr;
}

bool CustomAttributes::GetName(Dictionary::Key name, Dictionary::Key& out) const
{
    const Entry* entry = Find(name, Name);
    out = entry ? Dictionary::Key{entry->value[0]} : out;
    return entry != nullptr;
}

void CustomAttributes::Set(const Entry& entry)
{
    const auto old = std::ranges::find(mEntries, entry.name, &Entry::name);
    if (old == mEntries.end())
    {
        mEntries.push_back(entry);
        return;
    }
    *old = entry;
}

void CustomAttributes::SetInteger(std::string_view name, int32_t value)
{
    Set({Integer, MakeAttributeName(name), {uint32_t(value)}});
}

void CustomAttributes::SetFloat(std::string_view name, float value)
{
    Set({Float, MakeAttributeName(name), {std::bit_cast<uint32_t>(value)}});
}

void CustomAttributes::SetBool(std::string_view name, bool value)
{
    Set({Boolean, MakeAttributeName(name), {value}});
}

void CustomAttributes::SetName(std::string_view name, std::string_view value)
{
    Set({Name, MakeAttributeName(name), {KeyOf(value).GetValue()}});
}
}

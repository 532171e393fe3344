#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "kits/core/Dictionary.h"

class ByteStreamAdapter;
class Chunky;

namespace ra
{
/// Named values that artists attach to models, meshes, bones and markers, in the order of adding. Names are
/// in lower case. The readers throw std::runtime_error for a damaged block and leave the list as it was.
class CustomAttributes
{
public:
    /// The numbers are stored in model files.
    enum Type : uint32_t
    {
        Integer = 0,
        Float = 1,
        OtherInteger = 2,
        Float2 = 3,
        Float3 = 4,
        Float4 = 5,
        Boolean = 10,
        Name = 11, // a dictionary key
        WordA = 12,
        WordB = 13,
        WordC = 14,
        TwoWords = 15,
        None = 16
    };

    struct Entry
    {
        Type type = None;
        Dictionary::Key name;
        uint32_t value[4] = {};

        bool operator==(const Entry&) const = default;
    };

    static void Read(ByteStreamAdapter& stream, CustomAttributes& list);
    static void Write(ByteStreamAdapter& stream, const CustomAttributes& list);

    /// The block of old files. It adds to the list; names as values don't survive in it.
    static void ReadOldBlock(ByteStreamAdapter& stream, CustomAttributes& list);

    /// A block in a chunk of its own, CUAT.
    static void ReadChunk(Chunky& file, CustomAttributes& list);
    static void WriteChunk(Chunky& file, const CustomAttributes& list);

    /// Entries of the same name are replaced in their places, the others appended.
    static void Merge(CustomAttributes& destination, const CustomAttributes& source);

    const std::vector<Entry>& GetEntries() const { return mEntries; }

    /// Null unless the first entry of that name has exactly that type.
    const Entry* Find(Dictionary::Key name, Type type) const;

    // False leaves `out` alone.
    bool GetInteger(Dictionary::Key name, int32_t& out) const;
    bool GetFloat(Dictionary::Key name, float& out) const;
    bool GetBool(Dictionary::Key name, bool& out) const;
    bool GetName(Dictionary::Key name, Dictionary::Key& out) const;

    // Replace or append.
    void Set(const Entry& entry);
    void SetInteger(std::string_view name, int32_t value);
    void SetFloat(std::string_view name, float value);
    void SetBool(std::string_view name, bool value);
    void SetName(std::string_view name, std::string_view value);

    bool operator==(const CustomAttributes&) const = default;

private:
    std::vector<Entry> mEntries;
};

/// Base of what carries attributes.
class CustomAttributeBaseObject
{
public:
    CustomAttributes& GetCustomAttributes() { return mAttributes; }
    const CustomAttributes& GetCustomAttributes() const { return mAttributes; }

private:
    CustomAttributes mAttributes;
};

inline bool CustomAttributeGetBool(const CustomAttributes& list, Dictionary::Key name, bool& out)
{
    return list.GetBool(name, out);
}

inline bool FindNameAttribute(const CustomAttributes& list, Dictionary::Key name, Dictionary::Key& out)
{
    return list.GetName(name, out);
}
}

#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kits/core/Dictionary.h"

class ByteStreamAdapter;

namespace ra
{
/// A rule that keeps the names of what a model borrows apart from its own.
class MangledName
{
public:
    /// Puts "<!--mangled:PREFIX-->" in front of a name.
    explicit MangledName(std::string prefix = "") : mPrefix(std::move(prefix)) {}

    /// Replaces the beginning of those names that have it, in whatever case. The result is in lower case.
    MangledName(std::string from, std::string to);

    static bool IsMangled(const char* name);

    void ApplyToString(std::string& name) const;
    void ApplyToKey(Dictionary::Key& key) const;

    void Save(ByteStreamAdapter& out) const;

    /// False, and the rule stays, for one of an unknown kind.
    bool Load(ByteStreamAdapter& in);

    bool operator==(const MangledName&) const = default;

private:
    /// The numbers are stored in files.
    enum Kind : uint32_t
    {
        Envelope = 0,
        Replacement = 1
    };

    Kind mKind = Envelope;
    std::string mPrefix, mFrom, mTo;
};
}

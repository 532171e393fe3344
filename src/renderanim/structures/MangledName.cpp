#include "renderanim/structures/MangledName.h"

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/vault/ByteStream.h"

namespace ra
{
namespace
{
constexpr size_t LongestMangledName = 511;
}

MangledName::MangledName(std::string from, std::string to)
    : mKind(Replacement), mFrom(std::move(from)), mTo(std::move(to))
{}

bool MangledName::IsMangled(const char* name)
{
    const std::string_view text = name ? name : "";
    return text.starts_with("<!--") && text.find("-->", 4) != text.npos;
}

void MangledName::ApplyToString(std::string& name) const
{
    if (mKind == Envelope)
    {
        name = Fault::Format("<!--mangled:%s-->%s", mPrefix, name);
    }
    else if (StrEqualNoCase(std::string_view(name).substr(0, mFrom.size()), mFrom))
    {
        name = ToLowerAscii((mTo + name.substr(mFrom.size())).substr(0, LongestMangledName));
    }
}

void MangledName::ApplyToKey(Dictionary::Key& key) const
{
    const std::string_view before = Dictionary::Instance().GetString(key);
    std::string name(before);
    ApplyToString(name);
    if (name != before)
    {
        key = KeyOf(name.substr(0, LongestMangledName));
    }
}

void MangledName::Save(ByteStreamAdapter& out) const
{
    out.WriteU32(mKind);
    if (mKind == Envelope)
    {
        out.WriteString(mPrefix);
        return;
    }
    out.WriteString(mFrom);
    out.WriteString(mTo);
}

bool MangledName::Load(ByteStreamAdapter& in)
{
    const uint32_t kind = in.ReadU32();
    if (kind > Replacement)
    {
        dbErrorfAux("Unable to mangle name.");
        return false;
    }
    MangledName read;
    read.mKind = Kind(kind);
    in.ReadString(kind == Envelope ? read.mPrefix : read.mFrom);
    if (kind == Replacement)
    {
        in.ReadString(read.mTo);
    }
    *this = std::move(read);
    return true;
}
}

#include "kits/online/Values.h"

#include <algorithm>
#include <charconv>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"

namespace
{
constexpr std::u16string_view UrlScheme = u"udp:/";

std::vector<const Quazal::Gathering*>& GetPrototypes()
{
    static const Quazal::Gathering gathering;
    static const Quazal::Competition competition;
    static const Quazal::Ranking ranking;
    static std::vector<const Quazal::Gathering*> prototypes{&gathering, &competition, &ranking};
    return prototypes;
}
constexpr ptrdiff_t BuiltInPrototypes = 3;

auto FindPrototype(const Quazal::String& className)
{
    return std::ranges::find_if(GetPrototypes(), [&](auto* known) { return known->IsExactly(className); });
}

auto GetGatheringFields(auto& g)
{
    return std::tie(g.ID, g.Owner, g.Host, g.MinParticipants, g.MaxParticipants, g.ParticipationPolicy,
                    g.PolicyArgument, g.Flags, g.State, g.Description);
}
}

namespace Quazal
{

StationURL::StationURL(const String& text)
{
    std::u16string_view rest = text.GetText();
    if (!rest.starts_with(UrlScheme))
    {
        return;
    }
    rest.remove_prefix(UrlScheme.size());
    while (!rest.empty())
    {
        const std::u16string_view parameter = rest.substr(0, rest.find(u';'));
        rest.remove_prefix(std::min(parameter.size() + 1, rest.size()));
        const size_t equals = parameter.find(u'=');
        if (equals == 0 || equals == parameter.npos)
        {
            mParameters.clear();
            return;
        }
        mParameters.emplace_back(parameter.substr(0, equals), parameter.substr(equals + 1));
    }
}

String StationURL::GetText() const
{
    std::u16string text;
    for (const auto& [name, value] : mParameters)
    {
        text.append(text.empty() ? UrlScheme : u";").append(name).append(u"=").append(value);
    }
    return text;
}

std::u16string StationURL::Get(std::u16string_view name) const
{
    const auto found =
        std::ranges::find_if(mParameters, [&](const auto& each) { return each.first == name; });
    return found == mParameters.end() ? u"" : found->second;
}

uint32_t StationURL::GetNumber(std::u16string_view name, uint32_t most) const
{
    const std::string digits = Fault::ToNarrow(Get(name));
    uint32_t number = 0;
    const char* end = digits.data() + digits.size();
    return std::from_chars(digits.data(), end, number).ptr == end && number <= most ? number : 0;
}

std::u16string StationURL::GetAddress() const
{
    return Get(u"address");
}

uint16_t StationURL::GetPort() const
{
    return uint16_t(GetNumber(u"port", 0xFFFF));
}

uint32_t StationURL::GetPrincipalId() const
{
    return GetNumber(u"PID", ~0u);
}

uint32_t StationURL::GetTypeBits() const
{
    return GetNumber(u"type", ~0u);
}

void StationURL::SetPrincipalId(uint32_t id)
{
    std::erase_if(mParameters, [](const auto& each) { return each.first == u"PID"; });
    mParameters.emplace_back(u"PID", Fault::ToWide(std::to_string(id)));
}

void Gathering::Write(OnlineKit::Message& message) const
{
    std::apply([&](auto&... fields) { WriteAll(message, fields...); }, GetGatheringFields(*this));
}

void Gathering::Read(OnlineKit::Message& message)
{
    std::apply([&](auto&... fields) { ReadAll(message, fields...); }, GetGatheringFields(*this));
}

void Gathering::Trace(int level) const
{
    using Fault::Format, OnlineKit::Log;
    Log(Format("%S [%u %S]", GetClassName(), ID, Description.GetText()), level);
    Log(Format("\tOwner = %u, Host = %u", Owner, Host), level);
    Log(Format("\tParticipation policy = %u, argument = %u", ParticipationPolicy, PolicyArgument), level);
    Log(Format("\tFlags = %u, State = %u", Flags, State), level);
}

bool Competition::IsKindOf(const String& className) const
{
    return className == u"Competition" || Gathering::IsKindOf(className);
}

void Competition::Write(OnlineKit::Message& message) const
{
    Gathering::Write(message);
    WriteAll(message, CompetitionType, Entries);
}

void Competition::Read(OnlineKit::Message& message)
{
    Gathering::Read(message);
    ReadAll(message, CompetitionType, Entries);
}

bool Ranking::IsKindOf(const String& className) const
{
    return className == u"Ranking" || Competition::IsKindOf(className);
}

}

namespace OnlineKit
{

bool RegisterPrototype(const Quazal::Gathering* prototype)
{
    const KitLock lock;
    if (!prototype || FindPrototype(prototype->GetClassName()) != GetPrototypes().end())
    {
        return false;
    }
    GetPrototypes().push_back(prototype);
    return true;
}

bool UnregisterPrototype(const Quazal::String& className)
{
    const KitLock lock;
    const auto found = FindPrototype(className);
    if (found == GetPrototypes().end() || found - GetPrototypes().begin() < BuiltInPrototypes)
    {
        return false;
    }
    GetPrototypes().erase(found);
    return true;
}

Quazal::Gathering* CreateGathering(const Quazal::String& className)
{
    const KitLock lock;
    const auto found = FindPrototype(className);
    return found == GetPrototypes().end() ? nullptr : (*found)->Create();
}

void Write(Message& message, const Quazal::GatheringHolder& holder)
{
    Message fields;
    if (holder.Get())
    {
        holder.Get()->Write(fields);
    }
    Write(message, Quazal::String(holder.Get() ? holder.Get()->GetClassName() : u""));
    Write(message, uint32_t(fields.GetBytes().size()));
    message.Append(fields.GetBytes().data(), fields.GetBytes().size());
}

void Read(Message& message, Quazal::GatheringHolder& holder)
{
    Quazal::String className;
    uint32_t length = 0;
    ReadAll(message, className, length);
    Message fields = message.TakePart(length);
    holder.Set(fields.HasError() ? nullptr : CreateGathering(className));
    if (holder.Get())
    {
        holder.Get()->Read(fields);
    }
    if (fields.HasError())
    {
        message.SetError();
    }
}

void Write(Message& message, const Quazal::StationURL& url)
{
    Write(message, url.GetText());
}

void Read(Message& message, Quazal::StationURL& url)
{
    Quazal::String text;
    Read(message, text);
    url = Quazal::StationURL(text);
}

}

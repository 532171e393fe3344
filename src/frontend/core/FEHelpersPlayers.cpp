// Helpers for what lists show of a player: name, rank, relationship, the speed of his machine.

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "kits/fault/Format.h"
#include "match/PerformanceRecorder.h"
#include "net/features/Queries.h"

namespace FEHelpers
{
namespace
{
/// Low numbers are close.
int GetDistance(UserId user)
{
    using Type = Net::Relationship::Type;
    static constexpr Type order[] = {Type::Friend, Type::RequestSent, Type::RequestReceived, Type::Ignored,
                                     Type::None};
    Net::Relationship relationship;
    Net::GetRelationshipWith(user, relationship);
    return int(std::ranges::find(order, relationship.type) - order);
}
}

std::u16string JoinNames(const Members& members, size_t maxLength)
{
    constexpr int nobody = 563170;
    if (members.empty())
    {
        return Localizer::GetString(nobody);
    }
    std::u16string names;
    for (const Net::NamedUserID& member : members)
    {
        names += (&member == &members.front() ? u"" : u", ") + member.name;
    }
    TruncateText(maxLength, names);
    return names;
}

LocString GetPlayerTooltipText(bool isLocalUser, const Net::SlotInfo& player, bool isCustomised)
{
    constexpr int otherPlain = 563210, ownPlain = 563211, otherCustomised = 563212, ownCustomised = 563213;
    return isLocalUser ? Localizer::GetString(isCustomised ? ownCustomised : ownPlain)
                       : Localizer::FormatText(isCustomised ? otherCustomised : otherPlain, player.name);
}

LocString FormatPerformanceTooltip(int players, bool useHistory, float frameMilliseconds)
{
    constexpr int expected = 563140, measured = 563141, neverMeasured = 563142;
    const std::u16string size = Localizer::Number(players);
    if (!useHistory)
    {
        const double rate = frameMilliseconds > 0 ? 1000 / frameMilliseconds : 0;
        return Localizer::FormatText(expected, Localizer::Number(rate, 2), size);
    }
    std::vector<float> history = PerformanceRecorder::GetProfileHistory(players);
    if (history.empty())
    {
        return Localizer::GetString(neverMeasured);
    }
    history.resize(std::min<size_t>(history.size(), 3));
    std::string rates;
    for (const float seconds : history)
    {
        rates += Fault::Format("%s%.2f", rates.empty() ? "" : ", ", seconds > 0 ? 1 / seconds : 0);
    }
    return Localizer::FormatText(measured, Localizer::Number(std::ssize(history)), size,
                                 Localizer::String2LocString(rates));
}

void SetPerformanceMeterTooltip(UI::WidgetProxy& meter, const Net::SlotInfo& slot,
                                const Net::StationInfo& station, const Net::AdvertisementInfo& match)
{
    const int seats = int(std::ranges::count_if(
        match.slots, [](const Net::SlotInfo& seat) { return seat.type != Net::SlotInfo::Type::Closed; }));
    meter.SetTextProperty("TooltipLabel",
                          FormatPerformanceTooltip(seats + seats % 2, station.isLocal, slot.stationValue));
}

void SetTeamRelationshipIcon(const Members& members, UI::WidgetProxy& icon)
{
    const auto closest = std::ranges::min_element(
        members, {}, [](const Net::NamedUserID& member) { return GetDistance(member.id); });
    if (closest == members.end() || closest->id == UserId::None)
    {
        icon.Hide();
        return;
    }
    SetRelationshipIcon(icon, closest->id);
}

bool IsLocalUserInTeam(const Members& members)
{
    return std::ranges::any_of(members, Net::IsLocalUserID, &Net::NamedUserID::id);
}

std::u16string GetLocalUserName()
{
    Net::UserInfo user;
    FEOnline::GetLocalUser(user);
    return user.name;
}
}

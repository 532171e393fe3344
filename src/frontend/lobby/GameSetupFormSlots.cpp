// The rules that the lobby keeps for seats, sides and armies.

#include <functional>

#include "app/config/PlayerProfileMan.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/setup/Lobby.h"
#include "kits/pack/SetupInterface.h"

namespace
{
using SeatType = Net::SlotInfo::Type;

constexpr uint8_t Unchanged = Net::SlotPreferences::Any;
constexpr uint8_t NormalComputer = 1;

/// A player goes on with the side and the army of the seat that he leaves.
class KeepArmyMoveSlotBehavior final : public Net::MoveSlotBehavior
{
public:
    void MoveSlot(const Net::SlotInfo* from, const Net::SlotInfo&, Net::SlotPreferences& preferences) override
    {
        if (from)
        {
            preferences = {Unchanged, from->side, from->army, {}};
        }
    }
};

bool IsArmyAllowed(DLLSetupInterface& mod, int32_t category, const Net::SlotInfo& slot)
{
    return mod.GetRaceSide(slot.army) == slot.side &&
           FEHelpers::IsRaceNameForKey(category, mod.GetRaceName(slot.army));
}

/// Where humans may sit: in a skirmish all are in the host's team.
std::function<bool(const Net::SlotInfo&)> GetHumansSide(int32_t category)
{
    const bool isEverywhere = category != MatchCategory::Skirmish;
    return [isEverywhere, team = Lobby::GetLocalPlayer().slot.team](const Net::SlotInfo& slot) {
        return isEverywhere || slot.team == team;
    };
}

/// Each team has `teamSize` seats from now on. Computer players make room only where humans need it.
void MakeRoomForTeams(uint32_t teamSize, int32_t category)
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    const auto fits = [teamSize](const Net::SlotInfo& slot) {
        return slot.index % Lobby::TeamSize < teamSize;
    };
    const auto isOnHumansSide = GetHumansSide(category);
    const auto isInTheWay = [&](const Net::SlotInfo& slot) {
        return slot.type == SeatType::Computer && fits(slot) && isOnHumansSide(slot);
    };
    const int64_t teamCount = category == MatchCategory::Skirmish ? 1 : 2;
    int64_t excess = std::ssize(Lobby::GetPlayers()) + std::ranges::count_if(match.slots, isInTheWay) -
                     teamCount * int64_t(teamSize);
    for (const Net::SlotInfo& slot : match.slots)
    {
        if ((slot.type == SeatType::Closed && fits(slot)) || (isInTheWay(slot) && excess-- > 0))
        {
            Lobby::SetSlotType(slot, SeatType::Human);
        }
    }
}
}

void GameSetupForm::ResetSlots()
{
    for (uint32_t slot = 0; slot < Lobby::SeatCount; ++slot)
    {
        const auto team = uint8_t(slot / Lobby::TeamSize);
        Lobby::GetMatch().SetSlot(slot, SeatType::Human, team, team, team, 0);
    }
}

void GameSetupForm::ApplyMapSlots(const ScenarioDesc& scenario, bool keepsComputers)
{
    if (scenario.HasTeamSlots())
    {
        ApplyScenarioSlots(scenario, keepsComputers);
    }
    else
    {
        ApplyDefaultSlots(scenario);
    }
}

void GameSetupForm::ApplyDefaultSlots(const ScenarioDesc& scenario)
{
    const uint32_t teamSize = scenario.maxPlayers / 2;
    mPlayerList.ClearFixedSlots();
    if (!scenario.areAIChangesDisallowed && !scenario.areHumansLockedToSameTeam)
    {
        MakeRoomForTeams(teamSize, mCategory);
    }
    for (const Net::SlotInfo& slot : Lobby::GetMatchInfo().slots)
    {
        if (slot.index % Lobby::TeamSize >= teamSize)
        {
            Lobby::SetSlotType(slot, SeatType::Closed);
            mPlayerList.MarkFixedSlots({int32_t(slot.index)});
        }
        else if (slot.type != SeatType::Computer)
        {
            Lobby::SetSlotType(slot, SeatType::Human, slot.rankLevel);
        }
    }
}

void GameSetupForm::ApplyScenarioSlots(const ScenarioDesc& scenario, bool keepsComputers)
{
    struct Seat
    {
        SeatType type;
        uint8_t level;
        bool isFixed;
    };
    // By ScenarioDesc::PlayerSlot.
    constexpr Seat seats[] = {{SeatType::Human, 0, false},    {SeatType::Closed, 0, false},
                              {SeatType::Human, 0, false},    {SeatType::Computer, 1, false},
                              {SeatType::Computer, 0, false}, {SeatType::Computer, 1, false},
                              {SeatType::Computer, 2, false}, {SeatType::Computer, 3, false},
                              {SeatType::Closed, 0, true},    {SeatType::Computer, 1, true}};

    const size_t teamSize = scenario.maxPlayers / 2;
    mPlayerList.ClearFixedSlots();
    if (scenario.alliesSlots.size() != teamSize && scenario.axisSlots.size() != teamSize)
    {
        dbTimeStampedTracefAux(".options file for [%S] does not list all slots", scenario.name.text);
    }

    const auto getKind = [&](const Net::SlotInfo& slot) {
        const ScenarioDesc::SlotList& list =
            slot.index < Lobby::TeamSize ? scenario.alliesSlots : scenario.axisSlots;
        const size_t position = slot.index % Lobby::TeamSize;
        return size_t(position < std::min(teamSize, list.size()) ? list[position] : ScenarioDesc::SlotHidden);
    };
    const auto isForHumans = [&](const Net::SlotInfo& slot) {
        const size_t kind = getKind(slot);
        return kind < std::size(seats) && seats[kind].type == SeatType::Human;
    };
    const auto isOnHumansSide = GetHumansSide(mCategory);
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    int64_t room = std::ranges::count_if(
                       match.slots,
                       [&](const Net::SlotInfo& slot) { return isForHumans(slot) && isOnHumansSide(slot); }) -
                   std::ssize(Lobby::GetPlayers());

    // Seats for humans first, so that a player whose seat is taken away finds another one.
    for (const bool forHumans : {true, false})
    {
        for (const Net::SlotInfo& slot : Lobby::GetMatchInfo().slots)
        {
            const size_t kind = getKind(slot);
            if (kind >= std::size(seats) || isForHumans(slot) != forHumans)
            {
                continue;
            }
            if (keepsComputers && kind == ScenarioDesc::SlotOpen && slot.type == SeatType::Computer &&
                (!isOnHumansSide(slot) || room-- > 0))
            {
                continue;
            }
            Lobby::SetSlotType(slot, seats[kind].type, forHumans ? slot.rankLevel : seats[kind].level);
            if (seats[kind].isFixed)
            {
                mPlayerList.MarkFixedSlots({int32_t(slot.index)});
            }
        }
    }
}

void GameSetupForm::ApplyCategorySlots()
{
    if (mCategory == MatchCategory::Classic)
    {
        ApplyClassicSlots();
    }
    else if (mCategory == MatchCategory::Skirmish)
    {
        ApplySkirmishSlots();
    }
}

/// Each team has room for a human.
void GameSetupForm::ApplyClassicSlots()
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    for (size_t first = 0; first + Lobby::TeamSize <= match.slots.size(); first += Lobby::TeamSize)
    {
        if (std::ranges::none_of(std::span(match.slots).subspan(first, Lobby::TeamSize), Lobby::IsForHumans))
        {
            Lobby::SetSlotType(match.slots[first], SeatType::Human);
        }
    }
}

/// The other team is the computer's. Free seats of the player's own team stay open.
void GameSetupForm::ApplySkirmishSlots()
{
    const Net::SlotInfo own = Lobby::GetLocalPlayer().slot;
    for (const Net::SlotInfo& slot : Lobby::GetMatchInfo().slots)
    {
        if (slot.type == SeatType::Human && slot.team != own.team)
        {
            Lobby::SetSlotType(slot, SeatType::Computer, NormalComputer);
            mSkirmishSlots.push_back(slot.index);
        }
    }
}

/// A battle has only the computers that the host has chosen.
void GameSetupForm::ReopenSkirmishSlots()
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    for (const uint32_t index : std::exchange(mSkirmishSlots, {}))
    {
        const Net::SlotInfo& slot = match.slots.at(index);
        if (slot.type == SeatType::Computer && slot.rankLevel == NormalComputer)
        {
            Lobby::SetSlotType(slot, SeatType::Human);
        }
    }
}

/// The first seat of a team decides on its side.
bool GameSetupForm::EnforceTeamSides()
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    if (match.slots.size() != Lobby::SeatCount)
    {
        return true;
    }
    uint8_t sides[] = {match.slots[0].side, match.slots[Lobby::TeamSize].side};
    if (sides[0] == sides[1] || sides[0] > 1 || sides[1] > 1)
    {
        sides[0] = 0;
        sides[1] = 1;
    }
    bool wasRight = true;
    for (const Net::SlotInfo& slot : match.slots)
    {
        const auto team = uint8_t(slot.index / Lobby::TeamSize);
        if (slot.team != team || slot.side != sides[team])
        {
            Lobby::GetMatch().SetSlot(slot.index, slot.type, team, sides[team], Unchanged, slot.rankLevel);
            wasRight = false;
        }
    }
    return wasRight;
}

bool GameSetupForm::CheckLocalArmy()
{
    constexpr uint8_t firstExtraArmy = 2, lastExtraArmy = 3; // which operations don't have
    DLLSetupInterface* mod = Lobby::GetModSetup();
    if (!mod)
    {
        return true;
    }
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    const UserId localUser = Lobby::GetLocalUser().id;
    const bool isHost = Lobby::GetMatch().IsHost();
    bool wasRight = true;
    for (const Net::SlotInfo& slot : match.slots)
    {
        if (IsArmyAllowed(*mod, mCategory, slot))
        {
            continue;
        }
        const bool isOwn = slot.user != UserId::None && slot.user == localUser;
        int army = FEHelpers::FindRaceForModeAndSide(mCategory, slot.side);
        if (!isOwn && slot.type != SeatType::Computer)
        {
            const bool isExtra = slot.army >= firstExtraArmy && slot.army <= lastExtraArmy;
            if (!isExtra || MatchCategory::IsBasic(mCategory))
            {
                continue;
            }
            army = slot.army - firstExtraArmy;
        }
        if (!isOwn && !isHost)
        {
            continue;
        }
        if (army < 0)
        {
            return false;
        }
        if (isOwn)
        {
            AskForArmy(match, slot, uint8_t(army));
        }
        else
        {
            Lobby::GetMatch().SetSlot(slot.index, slot.type, slot.team, slot.side, uint8_t(army),
                                      slot.rankLevel);
        }
        wasRight = false;
    }
    return wasRight;
}

void GameSetupForm::AskForArmy(const Net::MatchInfo& match, const Net::SlotInfo& slot, uint8_t army)
{
    const std::pair request(army, match.changeNumber);
    if (std::exchange(mArmyRequest, request) != request)
    {
        Lobby::GetMatch().RequestSlot(slot.user, slot.index, {Unchanged, Unchanged, army, {}});
    }
}

void GameSetupForm::SendLocalPreferences()
{
    const Net::PlayerInfo player = Lobby::GetLocalPlayer();
    if (player.user != UserId::None)
    {
        const ByteVector items = PlayerProfileMan::Get()->GetRewards();
        Lobby::GetMatch().RequestSlot(player.user, player.slot.index,
                                      {Unchanged, Unchanged, Unchanged, items});
    }
}

void GameSetupForm::OnSwapSides()
{
    Net::MatchInterface& match = Lobby::GetMatch();
    if (!match.IsHost())
    {
        return;
    }
    const ScenarioDesc scenario = Lobby::FindScenario(Lobby::GetMatchInfo().mapName);
    const bool keepsArmies = !scenario.areHumansLockedToSameTeam || !scenario.areAlliesTreatedAsHumans;
    mPlayerList.ExchangeFixedSlots();
    if (keepsArmies)
    {
        match.SetMoveSlotBehavior(std::make_unique<KeepArmyMoveSlotBehavior>());
    }
    for (uint32_t slot = 0; slot < Lobby::TeamSize; ++slot)
    {
        match.SwapSlots(slot, slot + Lobby::TeamSize);
    }
    match.SetMoveSlotBehavior(std::make_unique<Net::DefaultMoveSlotBehavior>());

    MatchSettings settings(Lobby::GetMatchInfo().settings);
    mPlayerList.CollectFixedSlots(settings.fixedSlots);
    Lobby::PublishSettings(settings);
    mSwapSides.Disable();
}

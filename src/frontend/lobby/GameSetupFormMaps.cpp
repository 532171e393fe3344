// The host chooses the kind of match and its map.

#include <numeric>

#include "frontend/core/FEHelpers.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/calc/Text.h"
#include "kits/fault/Utf.h"
#include "net/core/MatchTypeName.h"
#include "world/WorldManager.h"

namespace
{
constexpr const char* LastPlayedTable = "mp_game_played_info";

std::string GetLastPlayedKey(int32_t category)
{
    return std::string("last_played_") + FEHelpers::GetGameModeName(category);
}

/// In a skirmish all humans are in one team.
uint32_t CountHumanSeats(const ScenarioDesc& scenario, int32_t category)
{
    return scenario.GetPlayableSlotCount() / (category == MatchCategory::Skirmish ? 2 : 1);
}

/// Whether humans sit in both teams, or could.
bool HasHumansInBothTeams(const Net::MatchInfo& match, bool countOpenSlots)
{
    bool hasHumans[2] = {};
    for (const Net::SlotInfo& slot : match.slots)
    {
        if (slot.team != Net::SlotPreferences::Any &&
            (countOpenSlots ? Lobby::IsForHumans(slot) : slot.user != UserId::None))
        {
            hasHumans[slot.team & 1] = true;
        }
    }
    return hasHumans[0] && hasHumans[1];
}
}

void GameSetupForm::ListCategories(UI::CustomComboBox& combo)
{
    FEHelpers::PopulateGameModes(combo);
    const WorldManager::DescList& maps = WorldManager::Get()->GetMultiplayerScenarios();
    for (int item = 0; item < combo->GetItemCount(); ++item)
    {
        const uint32_t operation = FEHelpers::GetGameModeOperation(int(combo->GetItemData(item)));
        combo->SetItemEnabled(item, std::ranges::count(maps, operation, &ScenarioDesc::operationMapType) > 0);
    }
}

void GameSetupForm::BuildScenarioLists()
{
    mScenarios = WorldManager::Get()->GetMultiplayerScenarios();
    mMapsBySize = {};
    for (size_t i = 0; i < mScenarios.size(); ++i)
    {
        if (mScenarios[i].operationMapType != FEHelpers::GetGameModeOperation(mCategory))
        {
            continue;
        }
        mMapsBySize[0].push_back(i);
        if (const size_t teamSize = mScenarios[i].maxPlayers / 2; teamSize > 0 && teamSize < SizeFilterCount)
        {
            mMapsBySize[teamSize].push_back(i);
        }
    }
}

void GameSetupForm::FillMapList(size_t filter)
{
    mMapRows.clear();
    mMapList->DeleteAllItems();
    mSizeFilter = filter;

    const std::vector<size_t>& maps = mMapsBySize[filter];
    std::vector<size_t> order(maps.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t position) {
        const ScenarioDesc& scenario = mScenarios[maps[position]];
        return std::tie(scenario.maxPlayers, scenario.name.text);
    });

    // A map without room for all would throw players out of the lobby. The host may still choose one himself.
    const std::string current = ToUtf8(Lobby::GetMatchInfo().mapName);
    const size_t playerCount = Lobby::GetPlayers().size();
    int currentItem = UI::ListBox::LBI_Null, firstWithRoom = UI::ListBox::LBI_Null;
    for (const size_t position : order)
    {
        const ScenarioDesc& scenario = mScenarios[maps[position]];
        if (CountHumanSeats(scenario, mCategory) >= playerCount)
        {
            const int item = mMapList->GetItemCount();
            firstWithRoom = firstWithRoom == UI::ListBox::LBI_Null ? item : firstWithRoom;
            currentItem = StrEqualNoCase(scenario.baseName, current) ? item : currentItem;
        }
        AddMapItem(scenario, position);
    }
    if (maps.empty())
    {
        constexpr int noMaps = 6135;
        ScenarioDesc placeholder;
        placeholder.name.text = Localizer::GetString(noMaps).str();
        AddMapItem(placeholder, 0);
        mMapRows.back()->officialIcon.Hide();
    }
    mMapItem = currentItem != UI::ListBox::LBI_Null ? currentItem : firstWithRoom;
    if (mMapItem == UI::ListBox::LBI_Null && (maps.empty() || filter == 0))
    {
        mMapItem = mMapList->GetItemCount() - 1; // a match of this kind needs one of its maps: the largest
    }
    mMapList->SelectItem(mMapItem);
    mMapList.SetEnabled(mMapList->GetItemCount() > 1 || mMapItem == UI::ListBox::LBI_Null);
}

void GameSetupForm::AddMapItem(const ScenarioDesc& scenario, size_t position)
{
    MapRow& row = *mMapRows.emplace_back(std::make_unique<MapRow>());
    row.RegisterProxy(row.text, "itemText_map");
    row.RegisterProxy(row.communityIcon, "itemIcon_community_map");
    row.RegisterProxy(row.officialIcon, "itemIcon_official_map");
    const int item = mMapList->AddItem((scenario.baseName + std::to_string(position)).c_str());
    mMapList->BindCustomItem(item, row);
    mMapList->SetItemData(item, position);
    row.text.SetText(scenario.name.text);
    row.communityIcon.SetVisible(scenario.isInScenarioPack);
    row.officialIcon.SetVisible(!scenario.isInScenarioPack);
}

const ScenarioDesc* GameSetupForm::GetListedMap(int item)
{
    const std::vector<size_t>& maps = mMapsBySize[mSizeFilter];
    const uint64_t position = mMapList->GetItemData(item);
    return position < maps.size() ? &mScenarios[maps[position]] : nullptr;
}

void GameSetupForm::OnScrollMap(int step)
{
    const ScenarioDesc* selected = GetListedMap(mMapItem);
    const int count = mMapList->GetItemCount();
    for (int steps = 1; selected && steps < count; ++steps)
    {
        const int item = (mMapItem + count + steps * step) % count;
        if (GetListedMap(item)->maxPlayers == selected->maxPlayers)
        {
            mMapList->SelectItem(item);
            return;
        }
    }
}

void GameSetupForm::OnMapSelected(int item)
{
    const ScenarioDesc* scenario = GetListedMap(item);
    if (!scenario || !Lobby::GetMatch().IsHost())
    {
        return;
    }
    mMapItem = item;
    const ScenarioDesc previous = Lobby::FindScenario(Lobby::GetMatchInfo().mapName);
    if (mIsHostSetUp && StrEqualNoCase(scenario->baseName, previous.baseName))
    {
        return; // it only stands in another list: seats, weather and rules are as the host wants them
    }
    WorldManager::Get()->ShutdownScenarioPack(); // the new map's own one is opened with it
    FormatPanels(true);
    Lobby::GetMatch().SetText(Fault::ToWide(scenario->baseName));
    constexpr uint32_t noOperation = 0; // operations seat computers of their own
    ApplyMapSlots(*scenario,
                  previous.operationMapType == noOperation && scenario->operationMapType == noOperation);

    MatchSettings settings(Lobby::GetMatchInfo().settings);
    settings.mapSize = MatchSetupHelpers::GetScenarioFileSize(*scenario);
    settings.category = mCategory;
    settings.atmosphere = scenario->atmospheres.empty() ? -1 : 0;
    if (scenario->hasFixedStartingLocations)
    {
        settings.SetOption(MatchSettings::StartingLocations, MatchSettings::FixedLocations);
        mMapInfo.SetScenario(*scenario, true);
    }
    mPlayerList.CollectFixedSlots(settings.fixedSlots);
    Lobby::PublishSettings(settings);

    ApplyCategorySlots();
    EnableCustomization(*scenario);
}

bool GameSetupForm::HasMapForAll(int32_t category) const
{
    const uint32_t operation = FEHelpers::GetGameModeOperation(category);
    return std::ranges::any_of(mScenarios, [&, count = Lobby::GetPlayers().size()](const ScenarioDesc& map) {
        return map.operationMapType == operation && CountHumanSeats(map, category) >= count;
    });
}

void GameSetupForm::OnCategorySelected(int item)
{
    if (item == UI::ListBox::LBI_Null)
    {
        mCategoryList->SelectItem(mCategoryItem);
        return;
    }
    mCategoryItem = item;
    if (mIsSelectingCategory || !Lobby::GetMatch().IsHost())
    {
        return;
    }
    const auto category = int32_t(mCategoryList->GetItemData(item));
    const bool hasGuests = Lobby::GetPlayers().size() > 1; // whom a map without room would throw out
    if (category != mCategory && hasGuests && !HasMapForAll(category))
    {
        constexpr int noRoom = 6137;
        AddSystemMessage(Localizer::GetString(noRoom));
        mCategoryList->SelectItem(mCategoryList->FindItemData(uint32_t(mCategory)));
        return;
    }
    if (std::exchange(mCategory, category) != category)
    {
        BuildScenarioLists();
        const std::u16string map = Lobby::GetMatchInfo().mapName;
        FillMapList(0);
        if (Lobby::GetMatchInfo().mapName == map)
        {
            if (mCategory == MatchCategory::Classic)
            {
                ReopenSkirmishSlots();
            }
            ApplyMapSlots(Lobby::FindScenario(map), true); // humans sit elsewhere, and may need the room
        }
        for (size_t i = 0; i < SizeFilterCount; ++i)
        {
            mSizeFilters[i].SetChecked(i == 0);
        }
        MatchSettings settings(Lobby::GetMatchInfo().settings);
        settings.category = mCategory; // the map may have stayed the same
        Lobby::PublishSettings(settings);
        mIsRefreshPending = true;
    }
    ApplyCategorySlots();
    UpdateMatchType(true);
}

void GameSetupForm::UpdateMatchType(bool countOpenSlots)
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    if (match.state == Net::MatchInfo::State::Started)
    {
        return;
    }
    uint8_t type = MatchType::GetHostedType(mCategory);
    if (type < MatchType::Assault || type == MatchType::Invalid)
    {
        type = HasHumansInBothTeams(match, countOpenSlots) ? MatchType::Basic : MatchType::CoopSkirmish;
    }
    dbTimeStampedTracefAux("GameSetupForm - UpdateMatchType: Setting match type to %d: %ws", type,
                           MatchTypeName(type));
    Lobby::GetMatch().SetMatchType(type);

    // The seats decide between Classic and Skirmish.
    const int32_t fitting = type == MatchType::Basic ? MatchCategory::Classic : MatchCategory::Skirmish;
    if (MatchCategory::IsBasic(mCategory) && mCategory != fitting)
    {
        mCategory = fitting;
        mIsSelectingCategory = true;
        mCategoryList->SelectItem(mCategoryList->FindItemData(uint32_t(mCategory)));
        mIsSelectingCategory = false;
    }
    UpdateVisibility();
}

void GameSetupForm::UpdateVisibility()
{
    if (mIsHostSetUp && Lobby::GetMatch().IsHost() && Lobby::GetMatch().IsConnected())
    {
        Lobby::GetMatch().SetVisible(std::ranges::count_if(Lobby::GetMatchInfo().slots, Lobby::IsForHumans) >
                                     1);
    }
}

std::u16string GameSetupForm::LoadLastPlayedMap() const
{
    std::u16string map;
    const ProfileTable table(LastPlayedTable);
    if (table && !LCGetWString(*table, GetLastPlayedKey(mCategory), map))
    {
        LCSetWString(*table, GetLastPlayedKey(mCategory), map);
    }
    return map;
}

void GameSetupForm::SaveLastPlayedMap(const ScenarioDesc& scenario) const
{
    if (const ProfileTable table(LastPlayedTable); table)
    {
        LCSetString(*table, GetLastPlayedKey(mCategory), scenario.baseName);
    }
}

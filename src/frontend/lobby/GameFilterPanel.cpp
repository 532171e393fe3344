#include "frontend/lobby/GameFilterPanel.h"

#include "frontend/setup/Lobby.h"
#include "match/setup/MatchSettings.h"
#include "net/features/Queries.h"
#include "world/ScenarioDesc.h"

namespace
{
constexpr std::pair<const char*, bool GameFilterSettings::*> FlagButtons[] = {
    {"hidepassworded_btn", &GameFilterSettings::hidesPassworded},
    {"hidefull_btn", &GameFilterSettings::hidesFull},
    {"hideunreachable_btn", &GameFilterSettings::hidesUnreachable},
    {"hideunfriendly_btn", &GameFilterSettings::hidesUnfriendly}};

/// Checked while the value is in the list.
struct ListButton
{
    const char* name;
    std::vector<uint32_t> GameFilterSettings::*list;
    uint32_t value;
};
constexpr ListButton ListButtons[] = {{"hideVP_btn", &GameFilterSettings::hiddenWinConditions, 0},
                                      {"hideAnnihilate_btn", &GameFilterSettings::hiddenWinConditions, 1},
                                      {"hideAllied_btn", &GameFilterSettings::sidesWithRoom, 0},
                                      {"hideAxis_btn", &GameFilterSettings::sidesWithRoom, 1}};

bool BeginsWith(std::u16string_view text, std::u16string_view prefix)
{
    return Localizer::CompareEqual(text.substr(0, prefix.size()), prefix);
}

bool IsAbove(uint16_t value, int32_t limit)
{
    return limit != GameFilterSettings::NoLimit && value > limit;
}
}

bool HasFriendInGame(const Net::AdvertisementInfo& game)
{
    return std::ranges::any_of(game.slots, [](const Net::SlotInfo& slot) {
        return Lobby::HoldsHuman(slot) && Net::IsRelationshipType(slot.user, Net::Relationship::Type::Friend);
    });
}

bool GameFilterPanel::IsFilteredOut(const GameFilterSettings& settings, const Net::AdvertisementInfo& game)
{
    if (!settings.isEnabled)
    {
        return false;
    }
    bool isEstimated = false;
    const uint16_t ping = Net::GetHighestSlotPing(game.slots, isEstimated);
    const auto size = int32_t(game.maxPlayers);
    const bool isSizeLimited = settings.minPlayers != GameFilterSettings::NoLimit &&
                               settings.maxPlayers != GameFilterSettings::NoLimit;
    const auto isSideFull = [&game](uint32_t side) {
        return std::ranges::none_of(game.slots, [side](const Net::SlotInfo& slot) {
            return Lobby::IsOpen(slot) && slot.side == side;
        });
    };
    return (settings.hidesFull && std::ranges::none_of(game.slots, Lobby::IsOpen)) ||
           (settings.hidesPassworded && game.hasPassword) ||
           (settings.hidesUnreachable && ping == Net::SlotInfo::Unreachable) || !game.IsCompatible() ||
           (settings.hidesUnfriendly && !HasFriendInGame(game)) ||
           (isSizeLimited && (size < settings.minPlayers || size > settings.maxPlayers)) ||
           IsAbove(Net::GetHighestSlotReportedValue(game.slots), settings.maxFrameTime) ||
           IsAbove(ping, settings.maxPing) ||
           std::ranges::count(settings.hiddenWinConditions,
                              uint32_t(MatchSettings(game.settings).winCondition)) > 0 ||
           std::ranges::any_of(settings.sidesWithRoom, isSideFull) ||
           !BeginsWith(game.name, settings.gamePrefix) ||
           (!settings.mapPrefix.empty() &&
            !BeginsWith(Lobby::FindScenario(game.mapName).name.text, settings.mapPrefix));
}

void GameFilterPanel::BindContent()
{
    BindProxy(mGameName, "gameName_edit");
    BindProxy(mMapName, "mapName_edit");
    BindProxy(mRevert, "revert_btn");
    BindProxy(mPing, "ping_cmb");
    BindProxy(mPerformance, "performance_cmb");
    BindProxy(mPlayers, "numplayers_cmb");
    FillLists();

    mGameName.BindEditTextChanged([this](UI::EditText*, const std::u16string& text, bool) {
        Change([&](GameFilterSettings& settings) { settings.gamePrefix = text; });
    });
    mMapName.BindEditTextChanged([this](UI::EditText*, const std::u16string& text, bool) {
        Change([&](GameFilterSettings& settings) { settings.mapPrefix = text; });
    });
    mRevert.BindButtonClicked([this](UI::Button*) {
        SetSettings({});
        mOnSettings(mSettings);
    });
    mPing->BindListBoxSelChgdByUser([this](UI::ListBox* list, int item) {
        Change([=](GameFilterSettings& settings) { settings.maxPing = int32_t(list->GetItemData(item)); });
    });
    mPerformance->BindListBoxSelChgdByUser([this](UI::ListBox* list, int item) {
        Change(
            [=](GameFilterSettings& settings) { settings.maxFrameTime = int32_t(list->GetItemData(item)); });
    });
    mPlayers->BindListBoxSelChgdByUser([this](UI::ListBox* list, int item) {
        Change([=](GameFilterSettings& settings) {
            settings.minPlayers = settings.maxPlayers = int32_t(list->GetItemData(item));
        });
    });

    for (size_t i = 0; i < mFlags.size(); ++i)
    {
        BindProxy(mFlags[i], FlagButtons[i].first);
        mFlags[i].BindCheckButtonClickedByUser([this, i](UI::CheckButton*, bool isChecked) {
            Change([=](GameFilterSettings& settings) { settings.*FlagButtons[i].second = isChecked; });
        });
    }
    for (size_t i = 0; i < mListEntries.size(); ++i)
    {
        BindProxy(mListEntries[i], ListButtons[i].name);
        mListEntries[i].BindCheckButtonClickedByUser([this, i](UI::CheckButton*, bool isChecked) {
            Change([=](GameFilterSettings& settings) {
                std::vector<uint32_t>& list = settings.*ListButtons[i].list;
                std::erase(list, ListButtons[i].value);
                if (isChecked)
                {
                    list.push_back(ListButtons[i].value);
                }
            });
        });
    }
}

void GameFilterPanel::FillLists()
{
    constexpr int pingText = 561755, anyText = 561757, playersText = 561797;
    constexpr auto any = uint32_t(GameFilterSettings::NoLimit);
    mPing->AddItem("", Localizer::GetString(anyText), any);
    for (int64_t ping = 200; ping <= 1000; ping += 200)
    {
        mPing->AddItem("", Localizer::FormatText(pingText, Localizer::Number(ping)), uint64_t(ping));
    }
    mPlayers->AddItem("", Localizer::GetString(anyText), any);
    for (int64_t players = 2; players <= Lobby::SeatCount; ++players)
    {
        mPlayers->AddItem("", Localizer::FormatText(playersText, Localizer::Number(players)),
                          uint64_t(players));
    }
    for (int segments = 1; segments <= 5; ++segments)
    {
        const bool isAny = segments == 1; // which every machine earns
        PerformanceRow& row = *mPerformanceRows.emplace_back(std::make_unique<PerformanceRow>());
        row.RegisterProxy(row.text, "perfTxt");
        row.metre.RegisterOn(row);
        const int item = mPerformance->AddItem("");
        mPerformance->BindCustomItem(item, row);
        mPerformance->SetItemData(item,
                                  isAny ? any : PlayerPerformanceMetrePanel::GetFrameTimeLimit(segments));
        row.text.SetText(isAny ? Localizer::GetString(anyText) : LocString());
        row.metre.GetGroup().SetVisible(!isAny);
        row.metre.ShowSegments(segments);
    }
}

void GameFilterPanel::SetSettings(const GameFilterSettings& settings)
{
    mSettings = settings;
    RefreshWidgets();
}

void GameFilterPanel::RefreshWidgets()
{
    for (size_t i = 0; i < mFlags.size(); ++i)
    {
        mFlags[i].SetChecked(mSettings.*FlagButtons[i].second);
    }
    for (size_t i = 0; i < mListEntries.size(); ++i)
    {
        mListEntries[i].SetChecked(std::ranges::count(mSettings.*ListButtons[i].list, ListButtons[i].value) >
                                   0);
    }
    mGameName.SetText(mSettings.gamePrefix);
    mMapName.SetText(mSettings.mapPrefix);
    mPing->SelectItem(mPing->FindItemData(uint32_t(mSettings.maxPing)));
    mPerformance->SelectItem(mPerformance->FindItemData(uint32_t(mSettings.maxFrameTime)));
    mPlayers->SelectItem(mPlayers->FindItemData(uint32_t(mSettings.maxPlayers)));
}

void GameFilterPanel::Change(const std::function<void(GameFilterSettings&)>& change)
{
    const GameFilterSettings before = mSettings;
    change(mSettings);
    if (mSettings != before)
    {
        mOnSettings(mSettings);
    }
}

void GameFilterPanel::MoveTop(float direction)
{
    // The bar stays where it is, although children follow the top of their group.
    const UI::Rect2f bar = mBar.GetRect(), body = mBody.GetRect();
    UI::Rect2f group = mGroup.GetRect();
    group.ymin += direction * (body.ymax - body.ymin);
    mGroup.SetRect(group);
    mBar.SetRect(bar);
    mBody.SetRect(body);
}

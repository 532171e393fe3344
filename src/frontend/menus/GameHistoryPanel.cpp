#include "frontend/menus/GameHistoryPanel.h"

#include "app/GameApp.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/menus/GameHistoryPlayerPanel.h"
#include "frontend/menus/KeptCampaign.h"
#include "frontend/panels/MapInfoPanel.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "kits/vault/FilePath.h"
#include "match/AppData.h"
#include "match/campaign/CampaignManager.h"
#include "net/features/MatchInterface.h"
#include "world/WorldManager.h"

namespace
{
WorldManager::DescList ListNewestFirst(std::string_view folder, bool withCounterattacks)
{
    WorldManager::DescList saves;
    WorldManager::Get()->ListSaveGames(folder, saves, withCounterattacks);
    WorldManager::SortByFileTime(saves);
    return saves;
}

/// A lobby on the first tab ends with the start of another match.
void LeaveLobby()
{
    if (!FEOnline::IsMatchIdle())
    {
        FEOnline::Match()->Disconnect();
    }
}
}

void GameHistoryPanel::BindWidgets()
{
    BindProxy(mList, "LANGameList");
    BindProxy(mStart, "StartButton");
    BindProxy(mDelete, "bttnLoad_Delete");
    mList.BindListBoxSelChanged([this](UI::ListBox*, int) { OnSelectionChanged(); });
    mStart.BindButtonClicked([this](UI::Button*) { OnStartClicked(); });
    mDelete.BindButtonClicked([this](UI::Button*) { OnDeleteClicked(); });
}

void GameHistoryPanel::Update(float, bool, bool)
{
    const auto* automatch = UIFrontEnd::Find<AutoMatchRole>("AutoMatch");
    mDelete.SetEnabled(GetSelected());
    mStart.SetEnabled(GetSelected() && (!automatch || automatch->CanInterruptAutomatch()));
}

// Reading ---------------------------------------------------------------------------------------------------

void GameHistoryPanel::Refresh(GameHistoryMode mode)
{
    const uint32_t start = Plat::Time::GetTimeMilliseconds();
    mMode = mode;
    mRecords.clear();
    switch (mode)
    {
    case GameHistoryMode::Campaigns:
        ReadCampaignSaves();
        break;
    case GameHistoryMode::Skirmishes:
        ReadSkirmishSaves();
        break;
    case GameHistoryMode::Replays:
        ReadReplays();
        break;
    case GameHistoryMode::Nothing:
        break;
    }
    FillList();
    if (mode != GameHistoryMode::Nothing)
    {
        dbTimeStampedTracefAux("GameHistory - %u files listed in %u ms", mRecords.size(),
                               Plat::Time::GetTimeMilliseconds() - start);
    }
}

void GameHistoryPanel::ReadCampaignSaves()
{
    CampaignState* state = CampaignState::Get();
    const KeptCampaign kept;
    for (int i = 0; state && i < CampaignManager::Get()->GetCampaignCount(); ++i)
    {
        const CampaignDesc& campaign = CampaignManager::Get()->GetCampaign(i);
        if (const CampaignState::Entry* entry = state->GetState(state->SetCampaign(&campaign)))
        {
            for (ScenarioDesc& save : ListNewestFirst(entry->folder, GameAppData::Get()->devMode))
            {
                mRecords.push_back({.savedGame = std::move(save), .campaignKey = campaign.GetKeyHash()});
            }
        }
    }
}

void GameHistoryPanel::ReadSkirmishSaves()
{
    for (ScenarioDesc& save : ListNewestFirst("Save:Skirmish\\", true))
    {
        if (IsValidSave(save, AppData::Purpose::Listing))
        {
            mRecords.push_back({.savedGame = std::move(save)});
        }
    }
}

void GameHistoryPanel::ReadReplays()
{
    std::vector<RecordingInfo> replays;
    GameRecorder::EnumerateRecordings(replays);
    GameRecorder::SortRecordings(replays);
    for (RecordingInfo& replay : replays)
    {
        mRecords.push_back({.replay = std::move(replay)});
    }
}

bool GameHistoryPanel::IsValidSave(const ScenarioDesc& save, AppData::Purpose purpose)
{
    GameInfo setup;
    return !save.IsNull() && AppData::LoadScenarioRecord(save, setup, purpose) == AppData::Loaded;
}

// The list --------------------------------------------------------------------------------------------------

void GameHistoryPanel::SetFilters(std::vector<SaveFilter> filters)
{
    mFilters = std::move(filters);
    FillList();
}

void GameHistoryPanel::FillList()
{
    mList.DeleteAllItems();
    for (size_t i = 0; i < mRecords.size(); ++i)
    {
        if (std::ranges::all_of(mFilters, [&](const SaveFilter& accepts) { return accepts(mRecords[i]); }))
        {
            AddRow(i);
        }
    }
    mList.SelectItem(mList.GetCount() > 0 ? 0 : UI::ListBox::LBI_Null);
}

void GameHistoryPanel::AddRow(size_t index)
{
    static constexpr const char* iconNames[] = {"CampaignType", "SavedType", "ReplayType"}; // by mode
    std::array<UI::ArtLabel, std::size(iconNames)> icons;
    UI::TextLabel name, date, players;
    UI::CustomListBoxItem row;
    for (size_t i = 0; i < icons.size(); ++i)
    {
        row.RegisterProxy(icons[i], iconNames[i]);
        icons[i].SetVisible(GameHistoryMode(i) == mMode);
    }
    row.RegisterProxy(name, "GameName_tx");
    row.RegisterProxy(date, "Date_tx");
    row.RegisterProxy(players, "CurrentNumPlayers_tx");
    const int item = mList.AddItem("");
    mList.BindCustomItem(item, row);
    mList.SetItemData(item, index);

    const GameHistoryRecord& record = mRecords[index];
    name.SetText(record.GetName());
    date.SetText(record.GetDateText());
    if (mMode != GameHistoryMode::Campaigns)
    {
        players.SetText(Localizer::Number(record.replay ? record.replay->playerCount
                                                        : record.savedGame->GetPlayableSlotCount()));
    }
}

const GameHistoryRecord* GameHistoryPanel::GetSelected() const
{
    const uint64_t index = mList.GetItemData(mList.GetSelectedIndex());
    return index < mRecords.size() ? &mRecords[index] : nullptr;
}

void GameHistoryPanel::OnSelectionChanged()
{
    const GameHistoryRecord* record = GetSelected();
    if (record && record->replay)
    {
        mPlayers.ShowReplayPlayers(*record->replay);
    }
    else
    {
        mPlayers.Clear();
    }
    mMap.SetScenario(record ? record->GetScenario() : ScenarioDesc::Null(), false);
}

// The buttons -----------------------------------------------------------------------------------------------

void GameHistoryPanel::OnStartClicked()
{
    constexpr int recording = 559097, cannotBePlayed = 559098;
    const GameHistoryRecord* record = GetSelected();
    if (!record)
    {
        return;
    }
    if (record->savedGame)
    {
        StartSavedGame(*record);
    }
    else if (GameApp::Get()->StartPlayback(record->replay->path))
    {
        LeaveLobby();
    }
    else
    {
        FEHelpers::ShowMessage(recording, cannotBePlayed);
    }
}

void GameHistoryPanel::StartSavedGame(const GameHistoryRecord& record)
{
    constexpr int savedGame = 6470, cannotBeLoaded = 6471;
    const ScenarioDesc& save = *record.savedGame;
    if (!IsValidSave(save, AppData::Purpose::Starting))
    {
        FEHelpers::ShowMessage(savedGame, cannotBeLoaded);
        return;
    }
    LeaveLobby();
    const CampaignDesc* campaign = CampaignManager::Get()->FindCampaignByHash(record.campaignKey);
    if (CampaignState* state = CampaignState::Get())
    {
        state->SetCampaign(campaign);
        if (const int mission = campaign ? campaign->FindMission(save) : -1; mission >= 0)
        {
            state->SetScenario(mission);
        }
    }
    if (campaign)
    {
        GetForm()->GetFrontEnd()->SetRoute(UIFrontEnd::ToCampaign);
    }
    GameApp::Get()->SetScenarioRecord(save);
}

void GameHistoryPanel::OnDeleteClicked()
{
    constexpr int title = 559106, question = 559107, notDeleted = 6472;
    const GameHistoryRecord* record = GetSelected();
    if (!record || record->GetPath().empty())
    {
        return;
    }
    const auto onAnswer = [this, path = record->GetPath(),
                           row = mList.GetSelectedIndex()](int, MessageBoxControls button) {
        if (button == MessageBoxYes && !FilePath::RemoveFile(path))
        {
            FEHelpers::ShowMessage(title, notDeleted);
        }
        Refresh(mMode);
        if (mList.GetCount() > 0) // the neighbour: who goes on deleting doesn't mean the newest
        {
            mList.SelectItem(std::min(row, mList.GetCount() - 1));
        }
    };
    GetForm()->GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
        Localizer::GetString(title), Localizer::FormatText(question, record->GetName()),
        MessageBoxYes | MessageBoxNo, nullptr, onAnswer);
}

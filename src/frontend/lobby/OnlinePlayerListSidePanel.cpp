#include "frontend/lobby/OnlinePlayerListSidePanel.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/PlayerMenus.h"
#include "frontend/lobby/OnlinePlayerListEntry.h"
#include "frontend/setup/Lobby.h"
#include "match/setup/MatchSettings.h"
#include "world/ScenarioDesc.h"

void OnlinePlayerListSidePanel::BindContent()
{
    for (size_t team = 0; team < mLists.size(); ++team)
    {
        const std::string number = std::to_string(team + 1);
        BindProxy(mLists[team], ("team" + number + "_list").c_str());
        BindProxy(mTitles[team], ("team" + number + "_title").c_str());
        for (uint32_t i = 0; i < Lobby::TeamSize; ++i)
        {
            Entry& row = *mRows.emplace_back(std::make_unique<Entry>(number));
            mLists[team].BindCustomItem(mLists[team].AddItem(""), row);
            row.Hide();
        }
    }
}

void OnlinePlayerListSidePanel::ShowGame(const Net::AdvertisementInfo& game)
{
    const MatchSettings settings(game.settings);
    const ScenarioDesc scenario = Lobby::FindScenario(game.mapName);
    for (size_t i = 0; i < mRows.size(); ++i)
    {
        if (game.slots.size() == mRows.size())
        {
            mRows[i]->UpdateFromSlot(game, i, settings, scenario);
        }
        else
        {
            mRows[i]->Hide();
        }
    }
}

OnlinePlayerListSidePanel::Entry::Entry(const std::string& team) : mMetre(team)
{
    const std::pair<UI::WidgetProxy*, const char*> widgets[] = {
        {&mRow, "grpPlayerMain"}, {&mPlayer, "grpPlayer"}, {&mText, "txtName"},
        {&mRank, "ArtRank"},      {&mPing, "txtPing"},     {&mStates, "ArtModeGroup"},
        {&mFriend, "ArtFriend"},  {&mFlag, "Flag"},        {&mNoPing, "RedX"},
        {&mLocked, "art_Locked"}, {&mOpen, "art_Open"},    {&mComputer, "art_AI_icon"}};
    for (const auto& [proxy, name] : widgets)
    {
        RegisterProxy(*proxy, (name + team).c_str());
    }
    mMetre.RegisterOn(*this);
    mPlayer.BindButtonClicked([this](UI::Button*) { OnClicked(); });
}

void OnlinePlayerListSidePanel::Entry::UpdateFromSlot(const Net::AdvertisementInfo& game, size_t index,
                                                      const MatchSettings& settings,
                                                      const ScenarioDesc& scenario)
{
    constexpr int closedText = 555010, openText = 561900;
    const Net::SlotInfo& slot = game.slots[index];
    const bool isHuman = Lobby::HoldsHuman(slot), isOpen = Lobby::IsOpen(slot);
    const bool isComputer = slot.type == Net::SlotInfo::Type::Computer;
    const bool isClosed = slot.type == Net::SlotInfo::Type::Closed;

    mName = isHuman ? slot.name : u"";
    mRow.SetVisible(std::ranges::count(settings.fixedSlots, int32_t(index)) == 0);
    mText.SetText(isComputer           ? GetComputerPlayerText(scenario, slot.rankLevel)
                  : isOpen || isClosed ? Localizer::GetString(isOpen ? openText : closedText)
                                       : LocString(mName));
    mStates.SetVisible(isOpen || isClosed || isComputer);
    mOpen.SetVisible(isOpen);
    mLocked.SetVisible(isClosed);
    mComputer.SetVisible(isComputer);
    mFlag.SetVisible(isHuman || isComputer);
    if (isHuman || isComputer)
    {
        const bool isSideOnly = settings.category == MatchCategory::Zezerereduv;
        mFlag.SetTexture(FEHelpers::GetTeamFlagTexture(slot.army, isSideOnly).c_str());
    }
    mRank.SetVisible(isHuman);
    mMetre.GetGroup().SetVisible(isHuman);
    mNoPing.SetVisible(isHuman && slot.ping == Net::SlotInfo::Unreachable);
    if (isHuman)
    {
        ShowHuman(game, slot);
    }
    else
    {
        mPing.Hide();
        mFriend.Hide();
    }
}

void OnlinePlayerListSidePanel::Entry::ShowHuman(const Net::AdvertisementInfo& game,
                                                 const Net::SlotInfo& slot)
{
    FEHelpers::SetRankWidgets(&mRank, nullptr, slot.rankLevel, slot.army, slot.rankMatchType);
    ShowPing(mPing, slot.ping, slot.isPingEstimated);
    SetPerformanceMetreSegments(slot.stationValue, slot.ping, mMetre);
    FEHelpers::SetPerformanceMeterTooltip(mMetre.GetGroup(), slot, Lobby::GetStationOf(slot.user), game);
    FEHelpers::SetRelationshipIcon(mFriend, slot.user);
}

void OnlinePlayerListSidePanel::Entry::OnClicked() const
{
    if (!mName.empty())
    {
        FEHelpers::ShowPlayerPopupMenu(mName, UIFrontEnd::Get()->GetPlayerActionContext(),
                                       FEHelpers::StatsItems | FEHelpers::FriendshipItems |
                                           FEHelpers::JoinItems);
    }
}

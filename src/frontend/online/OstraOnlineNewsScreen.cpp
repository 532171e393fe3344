#include "frontend/online/OstraOnlineNewsScreen.h"

#include <numeric>

#include "app/config/AppConfigFiles.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/calc/Text.h"
#include "kits/core/Random.h"
#include "kits/fault/Fault.h"
#include "kits/host/System.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/NewsInterface.h"
#include "net/features/RelationshipInterface.h"
#include "net/features/UserInfo.h"

namespace
{
int64_t CountFriendsOnline()
{
    std::vector<Net::Relationship> friends;
    if (Net::RelationshipInterface* relationships = FEOnline::Relationships())
    {
        relationships->GetRelationshipsOfType(Net::LocalController, Net::Relationship::Type::Friend, friends);
    }
    return std::ranges::count_if(
        friends, [](const Net::Relationship& each) { return each.presence != Net::Relationship::Offline; });
}

int64_t CountAdvertisedMatches()
{
    using Source = Net::AdvertisementInterface::Source;
    int64_t count = 0;
    for (const Source source : {Source::LocalNetwork, Source::Online})
    {
        std::vector<Net::AdvertisementInfo> games;
        if (FEOnline::Advertisements() && FEOnline::Advertisements()->GetAdvertisements(source, games))
        {
            count += std::ssize(games);
        }
    }
    return count;
}

/// Empty when the settings name none.
std::string GetBugReportAddress()
{
    std::string address;
    AppConfigFiles::Get()->application.GetString("bugUrl", address);
    return address;
}

void EnableAllHelpTexts()
{
    if (const ProfileTable table("HelpText"); table)
    {
        for (auto entry = table->IterateBegin(); entry != table->IterateEnd(); ++entry)
        {
            LCSetBool(*table, entry.GetName(), true);
        }
        LCSetBool(*table, "GlobalEnable", true);
    }
}
}

NewsPanelItem::NewsPanelItem(UI::CustomListBox& list, const Net::NewsItem& news, UI::PackedColour linkColour)
{
    constexpr float margin = 0.05f; // screen units, above and below together
    RegisterProxy(mTitle, "TitleLabel");
    RegisterProxy(mBody, "BodyLabel");
    RegisterProxy(mDate, "DateLabel");
    const int row = list.AddItem("Chat Entry");
    list.BindCustomItem(row, *this);

    mTitle.SetAutoSize(true);
    mTitle.SetText(news.title);
    mBody.SetAutoSize(true);
    mBody.SetLinkColour(linkColour);
    mBody.SetText(news.body);
    mBody.BindTextClicked([](UI::AttributedTextLabel*, const std::u16string& link) { OnBodyClicked(link); });
    mDate.SetText(news.date);

    const UI::Rect2f title = mTitle.GetRect(), body = mBody.GetRect();
    mBody.SetPosition(body.xmin, title.ymax);
    list.SetItemHeight(row, (title.ymax - title.ymin) + (body.ymax - body.ymin) + margin);
}

void NewsPanelItem::OnBodyClicked(const std::u16string& link)
{
    dbTimeStampedTracefAux("OnBodyClicked - %ws", link);
    Plat::System::Execute(ToUtf8(link));
}

void NewsPanel::BindWidgets()
{
    BindProxy(mList, "NewsHistory");
    UI::TextLabel sample;
    BindProxy(sample, "lblNewsLinkColour");
    mLinkColour = sample.GetTextColour();
}

void NewsPanel::Add(const Net::NewsItem& news)
{
    mItems.push_back(std::make_unique<NewsPanelItem>(mList, news, mLinkColour));
}

void NewsPanel::Clear()
{
    mList.DeleteAllItems();
    mItems.clear();
}

// The form --------------------------------------------------------------------------------------------------

LocString OstraOnlineNewsScreen::GetTitle() const
{
    return Localizer::GetString(555150);
}

bool OstraOnlineNewsScreen::GetScreenTipId(int& title, int& text) const
{
    title = 551000;
    text = 551001;
    return true;
}

void OstraOnlineNewsScreen::BindWidgets()
{
    AddPanel(mNews);
    AddPanel(mStatistics);
    BindProxy(mTips, "Tips_List");
    BindProxy(mReportBug, "ReportBugButton");
    BindProxy(mResetHelpTexts, "cmdResetHelpText");
    BindProxy(mJoinCommunity, "cmdJoinCommunity");

    mResetHelpTexts.BindButtonClicked([](UI::Button*) { EnableAllHelpTexts(); });
    mReportBug.SetEnabled(!GetBugReportAddress().empty());
    mReportBug.BindButtonClicked([](UI::Button*) { Plat::System::Execute(GetBugReportAddress()); });
    // Its caption is the address.
    mJoinCommunity.SetVisible(!mJoinCommunity.GetText().empty());
    mJoinCommunity.BindButtonClicked(
        [](UI::Button* button) { Plat::System::Execute(ToUtf8(button->GetText().str())); });
}

void OstraOnlineNewsScreen::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive && FEOnline::News())
    {
        FillStatistics();
        FillNews();
        ShowRandomTip();
    }
    else
    {
        mNews.Clear();
    }
}

/// Asking has what is old fetched again; the events tell when it has come.
void OstraOnlineNewsScreen::OnUpdate(UI::Screen*, float, bool, bool)
{
    if (Net::NewsInterface* source = FEOnline::News())
    {
        Net::OnlineStats statistics;
        std::vector<Net::NewsItem> news;
        std::vector<std::u16string> tips;
        source->GetOnlineStats(statistics);
        source->GetNews(news);
        source->GetTips(tips);
    }
}

void OstraOnlineNewsScreen::OnNewsEvent(const Net::NewsEvent& event)
{
    if (event.As<Net::GetOnlineStatsEvent>())
    {
        FillStatistics();
    }
    else if (event.As<Net::GetTipsEvent>())
    {
        ShowRandomTip();
    }
    else if (event.As<Net::GetNewsEvent>())
    {
        GetFrontEnd()->SetNewsUnread(true);
        FillNews();
    }
}

void OstraOnlineNewsScreen::FillStatistics()
{
    Net::OnlineStats stats;
    FEOnline::News()->GetOnlineStats(stats);
    const auto addRow = [this](int labelId, int64_t value) {
        mStatistics.AddRow(Localizer::GetString(labelId), Localizer::Number(value));
    };
    const auto& running = stats.runningMatches; // hosted ones first, then the automatches

    mStatistics.Clear();
    addRow(561000, stats.usersOnline);
    addRow(561007, CountFriendsOnline());
    addRow(561001, std::accumulate(running.begin() + 1, running.end(), int64_t(0)));
    addRow(561002, stats.accounts);
    addRow(561004, stats.playedMatches);
    mStatistics.AddRow(Localizer::GetString(561005), stats.startTime);
    addRow(561006, CountAdvertisedMatches());
    addRow(561003, stats.listedMatches);
    for (size_t kind = 0; kind < running.size(); ++kind)
    {
        addRow(561008 + int(kind), running[kind]);
    }
}

void OstraOnlineNewsScreen::FillNews()
{
    std::vector<Net::NewsItem> news;
    FEOnline::News()->GetNews(news);
    if (GetFrontEnd()->IsNewsUnread() && std::ranges::any_of(news, &Net::NewsItem::isNew))
    {
        GetFrontEnd()->FlashTab(TabBarForm::News);
    }
    mNews.Clear();
    for (const Net::NewsItem& item : news)
    {
        mNews.Add(item);
    }
}

void OstraOnlineNewsScreen::ShowRandomTip()
{
    std::vector<std::u16string> tips;
    FEOnline::News()->GetTips(tips);
    if (tips.empty())
    {
        return;
    }
    Random random;
    random.SetRandomSeed();
    mTips.DeleteAllItems();
    mTips.AddItem("", tips[size_t(random.GetRange(0, int(tips.size()) - 1))]);
}

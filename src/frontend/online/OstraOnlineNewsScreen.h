#pragma once

#include <memory>

#include "frontend/core/FrontEndForm.h"
#include "frontend/core/SmallPanels.h"
#include "net/core/Listener.h"

namespace Net
{
struct NewsItem;
}

/// One piece of news. A click on an address in its body opens it, if it is one of the web.
class NewsPanelItem final : public UI::CustomListBoxItem
{
public:
    /// Adds its row to the list, as high as its texts need.
    NewsPanelItem(UI::CustomListBox& list, const Net::NewsItem& news, UI::PackedColour linkColour);

private:
    static void OnBodyClicked(const std::u16string& link);

    UI::TextLabel mTitle, mDate;
    UI::AttributedTextLabel mBody;
};

class NewsPanel final : public FrontEndPanel
{
public:
    void BindWidgets() override;

    void Add(const Net::NewsItem& news);
    void Clear();

private:
    UI::CustomListBox mList;
    std::vector<std::unique_ptr<NewsPanelItem>> mItems;
    UI::PackedColour mLinkColour = 0;
};

/// The tab with the service's news, how busy it is, and one of its tips.
class OstraOnlineNewsScreen final : public FrontEndForm, private Net::NewsListener
{
public:
    static constexpr const char* Name = "OstraOnlineNewsScreen";

    OstraOnlineNewsScreen() : FrontEndForm(Name) {}

    LocString GetTitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;
    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    void OnNewsEvent(const Net::NewsEvent& event) override;
    void FillStatistics();
    void FillNews();
    void ShowRandomTip();

    NewsPanel mNews;
    FEHelpers::TwoTextWidgetPanel mStatistics{"StatsList"};
    UI::TextListBox mTips;
    UI::Button mReportBug, mResetHelpTexts, mJoinCommunity;
};

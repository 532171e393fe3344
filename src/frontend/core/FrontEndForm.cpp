#include "frontend/core/FrontEndForm.h"

#include "frontend/core/FrontEndPanel.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/ScreenTipPopup.h"
#include "kits/panel/ScreenManager.h"

FrontEndForm::FrontEndForm(const char* screenName) : mScreenName(screenName) {}

FrontEndForm::~FrontEndForm()
{
    if (mScreen && UI::ScreenManager::i()->FindScreen(mScreenName.c_str()) == mScreen)
    {
        mScreen->UnbindAll();
    }
}

bool FrontEndForm::GetScreenTipId(int& title, int& text) const
{
    title = text = 0;
    return false;
}

void FrontEndForm::ShowScreenTip()
{
    int title = 0, text = 0;
    ScreenTipPopup* popup = mFrontEnd ? mFrontEnd->FindForm<ScreenTipPopup>("ScreenTipPopup") : nullptr;
    if (popup && GetScreenTipId(title, text))
    {
        popup->ShowIfEnabled(mScreenName, title, text);
    }
}

void FrontEndForm::AttachScreen()
{
    mScreen = UI::ScreenManager::i()->FindScreen(mScreenName.c_str());
    if (!mScreen)
    {
        return;
    }
    mScreen->BindActivate([this](UI::Screen* screen, bool isActive) {
        mIsActive = isActive;
        OnActivate(screen, isActive);
        for (FrontEndPanel* panel : mPanels)
        {
            panel->OnActivate(isActive);
        }
    });
    mScreen->BindUpdate([this](UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) {
        OnUpdate(screen, seconds, isFirst, isTopMost);
        for (FrontEndPanel* panel : mPanels)
        {
            panel->Update(seconds, isFirst, isTopMost);
        }
    });
    mScreen->BindTopMost([this](UI::Screen* screen, bool isTopMost) {
        OnTopMost(screen, isTopMost);
        for (FrontEndPanel* panel : mPanels)
        {
            panel->OnTopMost(isTopMost);
        }
    });
    mScreen->BindTooltip(
        [this](UI::Screen* screen, const char* widget, const char* tooltipWidget, bool isOver) {
            return OnTooltip(screen, widget, tooltipWidget, isOver) ||
                   std::any_of(mPanels.begin(), mPanels.end(), [=](FrontEndPanel* panel) {
                       return panel->OnTooltip(widget, tooltipWidget, isOver);
                   });
        });
    mScreen->BindInput([this](UI::Screen* screen, const Plat::InputEvent& event) {
        return OnInput(screen, event) ||
               std::any_of(mPanels.begin(), mPanels.end(),
                           [&](FrontEndPanel* panel) { return panel->OnInput(event); });
    });
    BindWidgets();
}

void FrontEndForm::BindProxy(UI::WidgetProxy& proxy, const char* widgetName)
{
    proxy.Bind(mScreenName.c_str(), widgetName);
}

void FrontEndForm::AddPanel(FrontEndPanel& panel)
{
    panel.SetForm(this);
    panel.BindWidgets();
    mPanels.push_back(&panel);
}

#pragma once

#include <string>
#include <vector>

#include "kits/panel/Widgets.h"

class FrontEndPanel;
class UIFrontEnd;

/// The program's side of one screen of the menus. Form and screen have the same name.
///
///     class QuitPromptDialog : public FrontEndForm
///     {
///         QuitPromptDialog() : FrontEndForm("QuitPromptDialog") {}
///         void BindWidgets() override { BindProxy(mExit, "btn_exit"); mExit.BindButtonClicked(...); }
///         UI::Button mExit;
///     };
///
/// The front end makes every form once and shows it as often as it is wanted. Whatever the screen tells goes
/// to the form first, then to its panels in the order in which they were added. A form may close itself, open
/// others and end the menus from any of these functions.
class FrontEndForm
{
public:
    explicit FrontEndForm(const char* screenName);
    virtual ~FrontEndForm();
    FrontEndForm(const FrontEndForm&) = delete;
    FrontEndForm& operator=(const FrontEndForm&) = delete;

    // Shown outside the form, by the tab bar for instance.

    virtual LocString GetTitle() const { return {}; }
    virtual LocString GetSubtitle() const { return {}; }

    /// The texts that explain the screen to a new player. False: there are none.
    virtual bool GetScreenTipId(int& title, int& text) const;
    virtual void ShowScreenTip();

    /// True when the form shows the online chat itself: new lines then need no notification.
    virtual bool ShowsChat() const { return false; }

    // Overridden by forms that want to know.

    /// isFirst: nothing was drawn since the activation. Forms with work to do skip that frame, so that the
    /// screen is seen before.
    virtual void OnUpdate(UI::Screen*, float /*seconds*/, bool /*isFirst*/, bool /*isTopMost*/) {}
    virtual void OnActivate(UI::Screen*, bool /*isActive*/) {}
    virtual bool OnTooltip(UI::Screen*, const char* /*widget*/, const char* /*tooltipWidget*/,
                           bool /*isOver*/)
    {
        return false;
    }
    virtual void OnTopMost(UI::Screen*, bool /*isTopMost*/) {}
    virtual bool OnInput(UI::Screen*, const Plat::InputEvent&) { return false; }

    /// Binds all proxies and adds all panels. Called once, by AttachScreen.
    virtual void BindWidgets() = 0;

    /// The screen must be loaded. Only the form that was attached last receives the screen's notifications.
    void AttachScreen();

    const std::string& GetScreenName() const { return mScreenName; }
    UI::Screen* GetScreen() const { return mScreen; }

    /// Whether the screen is shown, as it last told; already changed when OnActivate is called.
    bool IsActive() const { return mIsActive; }

    UIFrontEnd* GetFrontEnd() const { return mFrontEnd; }
    void SetFrontEnd(UIFrontEnd* frontEnd) { mFrontEnd = frontEnd; }

protected:
    /// The proxy is a member of the form and unbinds itself when it goes.
    void BindProxy(UI::WidgetProxy& proxy, const char* widgetName);

    /// The panel, too, is a member of the form.
    void AddPanel(FrontEndPanel& panel);

private:
    std::string mScreenName;
    UI::Screen* mScreen = nullptr;
    UIFrontEnd* mFrontEnd = nullptr;
    std::vector<FrontEndPanel*> mPanels;
    bool mIsActive = false;
};

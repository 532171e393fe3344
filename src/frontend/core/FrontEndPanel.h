#pragma once

#include "kits/panel/Widgets.h"

class FrontEndForm;

/// A group of widgets with its own behaviour, a member of its form. It receives the same notifications as the
/// form.
class FrontEndPanel
{
public:
    FrontEndPanel() = default;
    virtual ~FrontEndPanel() = default;
    FrontEndPanel(const FrontEndPanel&) = delete;
    FrontEndPanel& operator=(const FrontEndPanel&) = delete;

    virtual void Update(float /*seconds*/, bool /*isFirst*/, bool /*isTopMost*/) {}
    virtual void OnActivate(bool /*isActive*/) {}
    virtual bool OnTooltip(const char* /*widget*/, const char* /*tooltipWidget*/, bool /*isOver*/)
    {
        return false;
    }
    virtual void OnTopMost(bool /*isTopMost*/) {}
    virtual bool OnInput(const Plat::InputEvent&) { return false; }

    /// Called once, when the form adds the panel.
    virtual void BindWidgets() = 0;

    FrontEndForm* GetForm() const { return mForm; } // null until then
    void SetForm(FrontEndForm* form) { mForm = form; }

protected:
    /// To a widget of the form's screen. The proxy is a member of the panel.
    void BindProxy(UI::WidgetProxy& proxy, const char* widgetName);

private:
    FrontEndForm* mForm = nullptr;
};

/// A panel whose body folds away under its bar. The button in the bar is checked while it is folded.
class CollapsibleFrontEndPanel : public FrontEndPanel
{
public:
    CollapsibleFrontEndPanel(std::string group, std::string bar, std::string body, std::string button);

    void BindWidgets() final;

    void SetCollapsed(bool isCollapsed)
    {
        if (isCollapsed)
        {
            Collapse();
        }
        else
        {
            Expand();
        }
    }
    bool IsCollapsed() const { return mIsCollapsed; }
    void Collapse();
    void Expand();

    /// All of it, bar included.
    UI::GenericWidget& GetGroup() { return mGroup; }

    /// Called after every change.
    void SetChangedHandler(std::function<void()> handler) { mOnChanged = std::move(handler); }

protected:
    // Called before the change.
    virtual void OnCollapse() {}
    virtual void OnExpand() {}

    virtual void BindContent() = 0;

    UI::GenericWidget mGroup, mBar, mBody;

private:
    void Change(bool isCollapsed);

    bool mIsCollapsed = false;
    UI::CheckButton mToggle;
    std::function<void()> mOnChanged;
    std::string mGroupName, mBarName, mBodyName, mToggleName;
};

#include "frontend/core/FrontEndPanel.h"

#include "frontend/core/FrontEndForm.h"

void FrontEndPanel::BindProxy(UI::WidgetProxy& proxy, const char* widgetName)
{
    proxy.Bind(mForm->GetScreenName().c_str(), widgetName);
}

CollapsibleFrontEndPanel::CollapsibleFrontEndPanel(std::string group, std::string bar, std::string body,
                                                   std::string button)
    : mGroupName(std::move(group)), mBarName(std::move(bar)), mBodyName(std::move(body)),
      mToggleName(std::move(button))
{}

void CollapsibleFrontEndPanel::BindWidgets()
{
    BindProxy(mBar, mBarName.c_str());
    BindProxy(mBody, mBodyName.c_str());
    BindProxy(mToggle, mToggleName.c_str());
    BindProxy(mGroup, mGroupName.c_str());
    mIsCollapsed = false;
    mToggle.SetChecked(false);
    mToggle.BindCheckButtonClicked([this](UI::CheckButton*, bool isChecked) { SetCollapsed(isChecked); });
    BindContent();
}

void CollapsibleFrontEndPanel::Collapse()
{
    if (!mIsCollapsed)
    {
        OnCollapse();
        Change(true);
    }
}

void CollapsibleFrontEndPanel::Expand()
{
    if (mIsCollapsed)
    {
        OnExpand();
        Change(false);
    }
}

void CollapsibleFrontEndPanel::Change(bool isCollapsed)
{
    mBody.SetVisible(!isCollapsed);
    mIsCollapsed = isCollapsed;
    if (const std::function<void()> handler = mOnChanged)
    {
        handler();
    }
    mToggle.SetChecked(isCollapsed);
}

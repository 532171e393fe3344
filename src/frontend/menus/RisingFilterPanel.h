#pragma once

#include "frontend/core/FrontEndPanel.h"

/// Filters at the foot of a list. Folded, the group is only as high as its bar, which stays on the group's
/// lower edge; so the list above can have the room.
class RisingFilterPanel : public CollapsibleFrontEndPanel
{
public:
    using CollapsibleFrontEndPanel::CollapsibleFrontEndPanel;

    /// Lets the list end where the group begins.
    void FitListAbove(UI::WidgetProxy& list) const
    {
        UI::Rect2f rect = list.GetRect();
        rect.ymax = std::max(mGroup.GetRect().ymin, rect.ymin);
        list.SetRect(rect);
    }

private:
    void OnCollapse() override { MoveTop(GetBodyHeight()); }
    void OnExpand() override { MoveTop(-GetBodyHeight()); }
    void BindContent() override {}

    float GetBodyHeight() const { return mBody.GetRect().ymax - mBody.GetRect().ymin; }

    void MoveTop(float down)
    {
        UI::Rect2f rect = mGroup.GetRect();
        rect.ymin = std::min(rect.ymin + down, rect.ymax);
        mGroup.SetRect(rect);
    }
};

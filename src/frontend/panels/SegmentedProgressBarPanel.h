#pragma once

#include "frontend/core/FrontEndPanel.h"
#include "ui/players/SegmentedBar.h"

/// A row of lamps that lies on a form's screen, not in a list.
template<int N> class SegmentedProgressBarPanel final : public FrontEndPanel, public SegmentedBar<N>
{
public:
    using SegmentedBar<N>::SegmentedBar;

    void BindWidgets() override
    {
        this->ForEachWidget([this](UI::WidgetProxy& proxy, const char* name) { BindProxy(proxy, name); });
    }
};

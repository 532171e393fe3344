#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "kits/panel/Widgets.h"

/// A row of lamps, lit from the left: "Progress<name>1" and so on in the group "grpProgressIcons<name>".
template<int N> class SegmentedBar
{
public:
    explicit SegmentedBar(std::string name) : mName(std::move(name)) {}

    void RegisterOn(UI::CustomListBoxItem& row)
    {
        ForEachWidget([&row](UI::WidgetProxy& proxy, const char* name) { row.RegisterProxy(proxy, name); });
    }

    void ShowSegments(int count)
    {
        for (int i = 0; i < N; ++i)
        {
            mSegments[size_t(i)].SetVisible(i < count);
        }
    }

    /// A segment that has been begun is lit.
    void SetFraction(float fraction)
    {
        ShowSegments(fraction > 0 ? int(std::ceil(std::min(fraction, 1.f) * N)) : 0);
    }

    UI::GenericWidget& GetGroup() { return mGroup; }

protected:
    template<class F> void ForEachWidget(F visit)
    {
        visit(mGroup, ("grpProgressIcons" + mName).c_str());
        for (size_t i = 0; i < N; ++i)
        {
            visit(mSegments[i], ("Progress" + mName + std::to_string(i + 1)).c_str());
        }
    }

private:
    std::string mName;
    UI::GenericWidget mGroup;
    std::array<UI::GenericWidget, N> mSegments;
};

#pragma once

#include <functional>

#include "kits/panel/Widgets.h"

/// A slider of two widgets: a bar that feels the mouse, and a thumb that moves along it. The left end of the
/// bar is position 0, the right end 1.
class SliderWidget
{
public:
    /// Called before the new position is stored: GetValue still gives the old one.
    using Handler = std::function<void(const SliderWidget* slider, float position)>;

    SliderWidget() = default;
    SliderWidget(const SliderWidget&) = delete;
    SliderWidget& operator=(const SliderWidget&) = delete;

    /// Puts the thumb at the left end; positions are set after this.
    void Bind(const char* screen, const char* bar, const char* thumb);
    void SetValueHandler(Handler handler) { mHandler = std::move(handler); }

    float GetValue() const { return mPosition; }
    void SetValue(float position); // limited to the range
    void SetRange(float minimum, float maximum);

    /// Off, the mouse no longer moves it.
    void SetInteractive(bool on) { mIsInteractive = on; }

private:
    bool OnInput(const Plat::InputEvent& event);

    UI::CustomWidget mBar;
    UI::ArtLabel mThumb;
    Handler mHandler;
    float mPosition = 0, mMinimum = 0, mMaximum = 1;
    bool mIsInteractive = true;
};

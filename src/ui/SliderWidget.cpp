#include "ui/SliderWidget.h"

#include <algorithm>

#include "kits/host/Input.h"

void SliderWidget::Bind(const char* screen, const char* bar, const char* thumb)
{
    mBar.Bind(screen, bar);
    mThumb.Bind(screen, thumb);
    mBar.BindInput([this](UI::CustomWidget*, const Plat::InputEvent& event) { return OnInput(event); });
    mThumb.SetPosition(mBar.GetPosition().x, mThumb.GetPosition().y);
}

void SliderWidget::SetRange(float minimum, float maximum)
{
    mMinimum = minimum;
    mMaximum = maximum;
    SetValue(mPosition);
}

void SliderWidget::SetValue(float position)
{
    position = std::max(std::min(position, mMaximum), mMinimum);
    const UI::Rect2f bar = mBar.GetRect(), thumb = mThumb.GetRect();
    const float room = (bar.xmax - bar.xmin) - (thumb.xmax - thumb.xmin);
    mThumb.SetPosition(bar.xmin + room * position, thumb.ymin);
    if (const Handler handler = mHandler; handler && position != mPosition)
    {
        handler(this, position);
    }
    mPosition = position;
}

/// A press takes the thumb there, and the bar keeps the mouse until it is released.
bool SliderWidget::OnInput(const Plat::InputEvent& event)
{
    using Event = Plat::InputEvent;
    if (!mIsInteractive)
    {
        return false;
    }
    const bool isButton = event.key == Plat::Key_MouseLeft || event.key == Plat::Key_MouseRight;
    if (isButton)
    {
        if (event.type == Event::Press)
        {
            mBar.RequestMouseLock();
        }
        else if (event.type == Event::Release)
        {
            mBar.ReleaseMouseLock();
        }
    }
    // A short click is over before its press gets here.
    const bool isHeld = (isButton && event.type == Event::Press) ||
                        Plat::Input::IsKeyPressed(Plat::Key_MouseLeft) ||
                        Plat::Input::IsKeyPressed(Plat::Key_MouseRight);
    if (!isHeld || (event.type != Event::Move && event.type != Event::Press))
    {
        return false;
    }
    SetValue(std::clamp(mBar.ConvertToWidgetCoords(event.x, event.y).x, 0.0f, 1.0f));
    return true;
}

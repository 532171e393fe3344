#include "frontend/core/startup/FEMovieScreen.h"

#include "kits/draw/Device.h"

void FEMovieScreen::BindWidgets()
{
    BindProxy(mMovie, "ctmMovie");
    mMovie.BindMovieStopped([this] { Start(); });
    FEHelpers::BindBackgrounds(*this, mBackgrounds);
    GetScreen()->BindAspectChange([this](UI::Screen*) { Layout(); });
    Layout();
}

/// The film fills the window without being stretched, like the background image under it.
void FEMovieScreen::Layout()
{
    constexpr float ratio = 16 / 9.0f;
    const sp::Device* device = sp::Device::Instance();
    if (!device || device->GetMode().width == 0 || device->GetMode().height == 0)
    {
        return;
    }
    const float excess = ratio * float(device->GetMode().height) / float(device->GetMode().width);
    const float x = std::max(excess - 1, 0.0f) / 2, y = std::max(1 / excess - 1, 0.0f) / 2;
    mMovie.SetRect({-x, 1 + x, -y, 1 + y});
}

void FEMovieScreen::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Start();
        SetupProductLoadingArt(mBackgrounds, false);
    }
    else
    {
        mMovie.Stop(false);
    }
}

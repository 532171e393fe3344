#include "frontend/core/FEMovieScreen.h"

void FEMovieScreen::BindWidgets()
{
    BindProxy(mMovie, "ctmMovie");
    mMovie.BindMovieStopped([this] { Start(); });
    FEHelpers::BindBackgrounds(*this, mBackgrounds);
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

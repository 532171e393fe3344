#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"

/// Lies under the menus: a film that plays again and again, and a picture for those who can't play it.
class FEMovieScreen final : public FrontEndForm
{
public:
    FEMovieScreen() : FrontEndForm("FEMovie") {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Layout();
    void Start() { mMovie.Start("FEMovie"); }

    UI::MovieWidget mMovie;
    BackgroundArt mBackgrounds;
};

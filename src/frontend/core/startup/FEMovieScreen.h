#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"

/// The background of the menus: a looping film, over an image that shows where the film can't be played.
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

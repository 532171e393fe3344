#pragma once

#include <functional>
#include <string>
#include <vector>

#include "frontend/core/FrontEndForm.h"

/// Plays films over the whole screen, one after the other. Whoever plays them shows the screen, too:
///
///     movies.ClearPlaylist();
///     movies.AddMovie("intro");
///     if (movies.Play([] { ... })) frontEnd.ShowForm("MovieScreen");
class MovieForm final : public FrontEndForm
{
public:
    MovieForm() : FrontEndForm("MovieScreen") {}

    void ClearPlaylist();
    void AddMovie(std::string name) { mPlaylist.push_back(std::move(name)); }

    /// Escape goes on to the next film.
    void SetSkippable(bool isSkippable) { mIsSkippable = isSkippable; }

    /// From the first film on. False: it can't be played, and the handler will not be called. Otherwise it is
    /// called once, after the last film, or when one of them can't be played.
    bool Play(std::function<void()> onFinished);

    void BindWidgets() override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

private:
    bool PlayNext();
    void OnMovieStopped();

    /// Films have 16:9; on other displays there are bars around them.
    void Layout();

    std::vector<std::string> mPlaylist;
    std::size_t mNext = 0;
    UI::MovieWidget mMovie;
    UI::TextLabel mSubtitle;
    std::function<void()> mOnFinished;
    bool mIsSkippable = false;
};

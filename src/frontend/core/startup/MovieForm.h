#pragma once

#include <functional>
#include <string>
#include <vector>

#include "frontend/core/FrontEndForm.h"
#include "ui/SubtitleTrack.h"

/// Plays films over the whole screen, one after the other. The caller shows the screen:
///
///     movies.ClearPlaylist();
///     movies.AddMovie("intro");
///     if (movies.Play([] { ... })) frontEnd.ShowForm("MovieScreen");
class MovieForm final : public FrontEndForm
{
public:
    MovieForm() : FrontEndForm("MovieScreen") {}

    void ClearPlaylist();
    /// subtitles: their file beside the film; "" for none.
    void AddMovie(std::string name, std::string subtitles = {})
    {
        mPlaylist.push_back({std::move(name), std::move(subtitles)});
    }

    /// Escape goes on to the next film.
    void SetSkippable(bool isSkippable) { mIsSkippable = isSkippable; }

    /// From the first film on. False: it can't be played, and the handler will not be called. Otherwise it is
    /// called once, after the last film, or when one of them can't be played.
    bool Play(std::function<void()> onFinished);

    /// Without calling the handler. Nothing happens when no film is played.
    void Stop();

    void BindWidgets() override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    struct Movie
    {
        std::string name, subtitles;
    };

    bool PlayNext();
    void OnMovieStopped();

    /// Films have 16:9; on other displays there are bars around them.
    void Layout();

    std::vector<Movie> mPlaylist;
    size_t mNext = 0;
    UI::MovieWidget mMovie;
    UI::TextLabel mSubtitle;
    SubtitleTrack mSubtitles; // of the film that is played
    std::function<void()> mOnFinished;
    bool mIsSkippable = false;
};

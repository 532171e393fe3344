#include "frontend/core/startup/MovieForm.h"

#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/host/Input.h"

void MovieForm::ClearPlaylist()
{
    mPlaylist.clear();
    mNext = 0;
}

bool MovieForm::Play(std::function<void()> onFinished)
{
    mMovie.Stop(false);
    mOnFinished = std::move(onFinished);
    mNext = 0;
    if (!PlayNext())
    {
        mOnFinished = nullptr;
        return false;
    }
    Plat::Input::HideCursor();
    return true;
}

bool MovieForm::PlayNext()
{
    if (mNext >= mPlaylist.size())
    {
        return false;
    }
    const Movie& movie = mPlaylist[mNext++];
    mSubtitles.Load(SystemConfig::GetSetting("ShowSubtitles") != 0 ? movie.subtitles : "");
    return mMovie.Start(movie.name.c_str());
}

void MovieForm::OnMovieStopped()
{
    if (PlayNext())
    {
        return;
    }
    Plat::Input::ShowCursor();
    if (const std::function<void()> onFinished = std::exchange(mOnFinished, nullptr))
    {
        onFinished();
    }
}

void MovieForm::Stop()
{
    if (std::exchange(mOnFinished, nullptr))
    {
        ClearPlaylist();
        mMovie.Stop(false);
        Plat::Input::ShowCursor();
    }
}

void MovieForm::BindWidgets()
{
    BindProxy(mMovie, "ctmMovie");
    BindProxy(mSubtitle, "txtSubtitle");
    mMovie.BindMovieStopped([this] { OnMovieStopped(); });
    GetScreen()->BindAspectChange([this](UI::Screen*) { Layout(); });
    Layout();
}

bool MovieForm::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    if (!mIsSkippable || event.type != Plat::InputEvent::Press || event.key != Plat::Key_Escape)
    {
        return false;
    }
    mMovie.Stop(true);
    return true;
}

void MovieForm::OnUpdate(UI::Screen*, float, bool, bool)
{
    mSubtitle.SetText(mSubtitles.GetText(mMovie.GetTime()));
}

void MovieForm::Layout()
{
    constexpr float ratio = 16 / 9.0f, subtitleGap = 0.03f;
    const sp::Device* device = sp::Device::Instance();
    if (!device || device->GetMode().width == 0 || device->GetMode().height == 0)
    {
        return;
    }
    const float width = float(device->GetMode().width), height = float(device->GetMode().height);
    float movieWidth = std::trunc(height * ratio), movieHeight = height;
    if (movieWidth > width)
    {
        movieHeight = std::min(float(std::trunc(double(width) / ratio)), height);
        movieWidth = width;
    }
    const float x = (1 - movieWidth / width) / 2, y = (1 - movieHeight / height) / 2;
    mMovie.SetRect({x, 1 - x, y, 1 - y});

    const UI::Rect2f subtitle = mSubtitle.GetRect();
    mSubtitle.SetPosition(x, 1 - y - (subtitle.ymax - subtitle.ymin) - subtitleGap);
}

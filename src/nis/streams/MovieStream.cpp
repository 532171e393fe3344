#include "nis/streams/MovieStream.h"

#include <algorithm>

#include "nis/curves/Reading.h"
#include "nis/playback/Player.h"
#include "nis/streams/StreamChunks.h"
#include "scene/ScreenFade.h"
#include "ui/Movie.h"

namespace NIS
{
namespace
{
constexpr uint32_t MovieFolder = dbChannel("MOVI"); // of the stream, and of the info in it

/// The last start up to that frame, unless a stop came after it.
const EventMovie* FindMovieStart(const MovieStreamInfo& info, float frameTime, float framesPerSecond)
{
    const EventMovie* start = nullptr;
    for (const std::unique_ptr<Event>& event : info.GetEvents(info.Switches, EventKind::Movie))
    {
        if (FrameRoundedTime(event->time, framesPerSecond) > frameTime)
        {
            break;
        }
        const EventMovie* command = event->As<EventMovie>();
        start = command->movieValue == info.StartMovie  ? command
                : command->movieValue == info.StopMovie ? nullptr
                                                        : start;
    }
    return start;
}
}

MovieStreamInfo::MovieStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Switches, ControllerTable::NewEvents("Movie", EventKind::Movie));
    SetSlot(Opacity, ControllerTable::NewCurve("Opacity", 0, 1));
}

void MovieInstance::Reset()
{
    if (FindMovie())
    {
        ra::MovieManager::Instance()->ReleaseMovie(mMovieId);
    }
    mMovieId = 0;
    running = nullptr;
    isShown = mWasOpened = false;
}

ra::Movie* MovieInstance::FindMovie() const
{
    const ra::MovieManager* movies = ra::MovieManager::Instance();
    return movies && mMovieId ? movies->GetMovie(mMovieId) : nullptr;
}

ra::Movie* MovieInstance::NeedMovie()
{
    ra::MovieManager* movies = ra::MovieManager::Instance();
    if (movies && !std::exchange(mWasOpened, true))
    {
        if (ra::Movie* movie = movies->CreateMovie(GetInfo().movie.c_str()))
        {
            movie->SetDecodeOnRender(true);
            mMovieId = movie->GetId();
        }
    }
    return FindMovie();
}

void MovieStreamFactory::Write(Chunky& out, const MovieStream& stream) const
{
    const MovieStreamInfo& info = stream.GetInfo();
    out.WriteFolderChunk(MovieFolder, PartVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(MovieFolder, PartVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteString(info.GetName());
    out.WriteString(info.movie);
    out.PopChunk();
    info.SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> MovieStreamFactory::Load(Chunky& in) const
{
    in.ReadFolderChunk(MovieFolder, PartVersion);
    auto stream = std::make_unique<MovieStream>(ReadStreamId(in));
    MovieStreamInfo& info = stream->GetInfo();
    in.ReadFolderChunk(MovieFolder, PartVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    info.SetName(ReadText(in));
    info.movie = ReadText(in);
    in.PopChunk();
    LoadControllers(in, info, 0, info.ChannelCount);
    in.PopChunk();
    in.PopChunk();
    return stream;
}

/// Starts or hides the movie as the events up to that frame say. Null unless it is being shown.
ra::Movie* MovieExecutor::FollowSwitches(MovieInstance& instance, float frameTime, float time)
{
    const MovieStreamInfo& info = instance.GetInfo();
    const EventMovie* start = FindMovieStart(info, frameTime, instance.GetPlayer().GetFrameRate());
    const bool isNew = std::exchange(instance.running, start) != start;
    ra::Movie* movie = start ? instance.NeedMovie() : nullptr;
    if (!movie || time - start->time >= movie->GetDuration())
    {
        HideMovie(instance);
        return nullptr;
    }
    if (isNew)
    {
        // A sound can't begin in its middle, so a jump into the movie shows it without.
        const float missed = time - start->time;
        if (missed > 1 / instance.GetPlayer().GetFrameRate())
        {
            movie->PlayFrom(missed);
        }
        else
        {
            movie->Play();
        }
        ShowMovie(instance, *movie);
    }
    if (const auto* opacity = info.GetSlot<FloatController>(info.Opacity))
    {
        movie->SetAlpha(opacity->Evaluate(time));
    }
    return instance.isShown ? movie : nullptr;
}

void MovieExecutor::SetTime(float time, StreamInstance& instance)
{
    FollowSwitches(static_cast<MovieInstance&>(instance), time, time);
}

void MovieExecutor::Update(const Step& step, StreamInstance& instance)
{
    auto& own = static_cast<MovieInstance&>(instance);
    ra::Movie* movie = FollowSwitches(own, step.frameTime, step.toTime);

    // Its start is seen up to a frame early; until then it stands.
    if (movie && !movie->Update(std::max(step.toTime - std::max(step.fromTime, own.running->time), 0.0f)))
    {
        HideMovie(own);
    }
}

void MovieExecutor::ShowMovie(MovieInstance& instance, const ra::Movie& movie)
{
    if (ScreenFade* screen = mScreen.GetScreenFade(); !std::exchange(instance.isShown, true) && screen)
    {
        screen->AddMovie(int(movie.GetId()));
    }
}

void MovieExecutor::HideMovie(MovieInstance& instance)
{
    ra::Movie* movie = instance.FindMovie();
    if (!std::exchange(instance.isShown, false) || !movie)
    {
        return;
    }
    if (ScreenFade* screen = mScreen.GetScreenFade())
    {
        screen->RemoveMovie(int(movie->GetId()));
    }
    movie->Stop();
}

void MovieExecutor::CloseMovie(StreamInstance& instance)
{
    HideMovie(static_cast<MovieInstance&>(instance));
    instance.Reset();
}
}

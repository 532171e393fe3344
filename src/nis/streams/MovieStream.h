#pragma once

#include "nis/playback/PlayerParts.h"
#include "nis/playback/StreamKind.h"

namespace ra
{
class Movie;
}

namespace NIS
{
/// A movie drawn over the world.
struct MovieStreamInfo final : InfoOf<MovieStreamInfo>
{
    static constexpr const char* KindName = "Movie";
    static constexpr bool IsPlaced = false;
    enum : uint32_t
    {
        Switches,
        Opacity,
        ChannelCount
    };

    /// Values of its events; others are passed over.
    enum Command : int32_t
    {
        StartMovie,
        StopMovie
    };

    MovieStreamInfo();

    std::string movie; // its description file
};

using MovieStream = StreamOf<MovieStreamInfo>;

class MovieInstance final : public InstanceOf<MovieStreamInfo>
{
public:
    using InstanceOf::InstanceOf;

    /// Closes the movie.
    void Reset() override;
    ra::Movie* FindMovie() const; // null while none is open

    /// Null when that fails; it is tried once, so that the reason is told once.
    ra::Movie* NeedMovie();

    const EventMovie* running = nullptr; // the start that it was last played for
    bool isShown = false;

private:
    uint32_t mMovieId = 0;
    bool mWasOpened = false;
};

class MovieStreamFactory final : public FactoryOf<MovieStreamInfo, MovieInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const MovieStream& stream) const override;
};

class MovieExecutor final : public StreamExecutor
{
public:
    explicit MovieExecutor(ScreenFadeHolder& screen) : mScreen(screen) {}

    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float, float, StreamInstance& instance) override { CloseMovie(instance); }
    void DoAtEnd(float, StreamInstance& instance) override { CloseMovie(instance); }

private:
    ra::Movie* FollowSwitches(MovieInstance& instance, float frameTime, float time);
    void ShowMovie(MovieInstance& instance, const ra::Movie& movie);
    void HideMovie(MovieInstance& instance);
    void CloseMovie(StreamInstance& instance);

    ScreenFadeHolder& mScreen;
};
}

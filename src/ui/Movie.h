#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/calc/Types.h"

namespace tonekit
{
class Container;
}

namespace ra
{
/// A movie on the screen. Operations that answer with a bool say false when there was nothing to do or it
/// failed; the reason is traced. Times are in seconds. Main thread.
class Movie
{
public:
    explicit Movie(uint32_t id) : mId(id) {}
    virtual ~Movie() = default;
    uint32_t GetId() const { return mId; }

    virtual bool Load() = 0;

    /// From the beginning.
    virtual bool Play() = 0;
    virtual bool Stop() = 0;
    virtual bool Pause() = 0;
    virtual bool Resume() = 0;

    /// Picture follows sound. Without sound, or when it can't be heard, the seconds given here count.
    virtual bool Update(float seconds) = 0;

    /// From then on the picture no longer follows the sound, which is not moved.
    virtual bool PlayFrom(float time) = 0;

    /// Frames are decoded by Render rather than by Update.
    virtual void SetDecodeOnRender(bool) = 0;
    virtual bool GetDecodeOnRender() const = 0;

    /// From -1 to 1 with y up; the whole screen at first.
    virtual void SetRect(const MathPrim::Rect2f& rect, float depth) = 0;
    virtual void Render() = 0;

    /// The path of its description file.
    virtual const char* GetName() const = 0;
    virtual float GetTime() const = 0;
    virtual float GetProgress() const = 0; // 0 to 1
    virtual float GetDuration() const = 0;
    virtual tonekit::Container* GetSoundContainer() const = 0; // null while no sound plays
    virtual const char* GetAudioName() const = 0;              // null without sound
    virtual void SetAlpha(float) = 0;
    virtual float GetAlpha() const = 0;

    /// The last frame was reached. It stays on the screen until Stop.
    virtual bool IsFinished() const = 0;

private:
    const uint32_t mId;
};

/// Owns all movies.
class MovieManager
{
public:
    static bool Initialize();
    static void Shutdown();
    static MovieManager* Instance(); // null before Initialize and after Shutdown
    ~MovieManager();

    /// Loads the movie that a description file names:
    ///
    ///     movie = "intro.avi"          -- below "movies:"
    ///     audio = "movies/intro"       -- a sound to play with it
    ///     maintainAspect = true        -- black borders rather than a stretched picture
    ///     movieOffsetX, movieOffsetY   -- where it is drawn beside its place; 2 is the whole screen
    ///     ignoreAudioSync = true       -- the picture doesn't wait for the sound
    ///
    /// Null when that fails.
    Movie* CreateMovie(const char* name);
    Movie* GetMovie(uint32_t id) const;
    void ReleaseMovie(uint32_t id);
    void DestroyMovie(Movie*);

private:
    MovieManager();

    uint32_t mNextId = 1;
    std::vector<std::unique_ptr<Movie>> mMovies;
};
}

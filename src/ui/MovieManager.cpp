#include "kits/fault/Fault.h"
#include "kits/movie/Movie.h"
#include "ui/DivXMovie.h"

namespace ra
{
namespace
{
std::unique_ptr<MovieManager> manager;
}

bool MovieManager::Initialize()
{
    manager.reset(new MovieManager);
    return true;
}

void MovieManager::Shutdown()
{
    manager.reset();
}

MovieManager* MovieManager::Instance()
{
    return manager.get();
}

MovieManager::MovieManager()
{
    if (DivxSetNumAudVidBuffers(2, 1, 1) != 0)
    {
        dbTracef("DivXMovie -- Could not initialize DivX internal audio and video buffers.");
    }
}

MovieManager::~MovieManager()
{
    if (!mMovies.empty())
    {
        dbTracef("MOVIE -- Movie manager shutdown with %d movies open:", mMovies.size());
    }
    for (const auto& movie : mMovies)
    {
        dbTracef("\t%s", movie->GetName());
        movie->Stop();
    }
}

Movie* MovieManager::CreateMovie(const char* name)
{
    auto movie = std::make_unique<DivXMovie>(name ? name : "", mNextId++);
    if (!movie->Load())
    {
        return nullptr;
    }
    return mMovies.emplace_back(std::move(movie)).get();
}

Movie* MovieManager::GetMovie(uint32_t id) const
{
    for (const auto& movie : mMovies)
    {
        if (movie->GetId() == id)
        {
            return movie.get();
        }
    }
    return nullptr;
}

void MovieManager::ReleaseMovie(uint32_t id)
{
    DestroyMovie(GetMovie(id));
}

void MovieManager::DestroyMovie(Movie* movie)
{
    const auto place =
        std::find_if(mMovies.begin(), mMovies.end(), [movie](const auto& m) { return m.get() == movie; });
    if (place != mMovies.end())
    {
        std::swap(*place, mMovies.back());
        mMovies.back()->Stop();
        mMovies.pop_back();
    }
}
}

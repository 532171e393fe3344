#include "kits/movie/Movie.h"

#include "kits/fault/Format.h"
#include "kits/movie/MovieReader.h"

static_assert(sizeof(MovieInfo) == 56);

namespace
{
/// What a handle points to.
struct Movie
{
    std::unique_ptr<MovieReader> reader;
    MovieError error = MovieError::None;
    uint32_t frame = 0; // the next one to write
    uint8_t* pixels = nullptr;
};

MovieError sOpenError = MovieError::None;

int Finish(void* movie, MovieError error)
{
    if (movie)
    {
        static_cast<Movie*>(movie)->error = error;
    }
    return movie && error == MovieError::None ? 0 : 1;
}

int Accept(void* movie, bool isAllowed)
{
    return Finish(movie, isAllowed ? MovieError::None : MovieError::BadCall);
}

const char* GetText(uint32_t code)
{
    switch (MovieError(code))
    {
    case MovieError::None:
        return "no error";
    case MovieError::Missing:
        return "the file is missing";
    case MovieError::NoMovie:
        return "the file holds no movie that can be played";
    case MovieError::Unusual:
        return "its size, frame rate or length is out of bounds";
    case MovieError::Damaged:
        return "the file is damaged";
    case MovieError::BadCall:
        return "not possible";
    }
    return "unknown error";
}
}

int DivxSetNumAudVidBuffers(int, int, int)
{
    return 0;
}

void* OpenDivxFile(const char* osPath)
{
    auto movie = std::make_unique<Movie>();
    movie->reader = MovieReader::Open(osPath ? osPath : "", sOpenError);
    return movie->reader ? movie.release() : nullptr;
}

int DivxGetContentInfo(void* movie, MovieInfo* info)
{
    if (movie && info)
    {
        const MovieReader& reader = *static_cast<Movie*>(movie)->reader;
        *info = {uint32_t(reader.GetWidth()),
                 uint32_t(reader.GetHeight()),
                 reader.GetRate(),
                 reader.GetFrameCount(),
                 {}};
    }
    return Accept(movie, info != nullptr);
}

int DivxModeSet(void* movie, int mode)
{
    return Accept(movie, mode == 1);
}

int DivxSetOutputVideoFormat(void* movie, int format)
{
    return Accept(movie, format == 4 || format == 6);
}

int DivxSetCallBackFn(void* movie, void* function)
{
    return Accept(movie, !function);
}

int DivxGotoFrameEx(void* handle, uint32_t milliseconds, uint32_t* index)
{
    if (handle)
    {
        Movie& movie = *static_cast<Movie*>(handle);
        // 100 ms at 30 frames a second are frame 3, however the product is rounded.
        const double frame = std::floor(milliseconds * movie.reader->GetRate() / 1000 + 0.001);
        movie.frame = uint32_t(std::min(frame, movie.reader->GetFrameCount() - 1.0));
        if (index)
        {
            *index = movie.frame;
        }
    }
    return Accept(handle, true);
}

int DivxSetVideoBuffer(void* movie, void* pixels)
{
    if (movie)
    {
        static_cast<Movie*>(movie)->pixels = static_cast<uint8_t*>(pixels);
    }
    return Accept(movie, pixels != nullptr);
}

int DivxDoFrame(void* handle)
{
    if (!handle)
    {
        return 1;
    }
    Movie& movie = *static_cast<Movie*>(handle);
    if (!movie.pixels)
    {
        return Accept(handle, false);
    }
    const bool isRead = movie.reader->ReadFrame(movie.frame, movie.pixels);
    movie.frame = std::min(movie.frame + 1, movie.reader->GetFrameCount() - 1);
    return Finish(handle, isRead ? MovieError::None : MovieError::Damaged);
}

int DivxGetLastError(void* movie, uint32_t* code)
{
    if (code)
    {
        *code = uint32_t(movie ? static_cast<Movie*>(movie)->error : sOpenError);
    }
    return code ? 0 : 1;
}

int DivxFormatErrorMessage(void*, uint32_t code, char* text, int size)
{
    if (!text || size <= 0)
    {
        return 1;
    }
    Fault::FormatTo(text, size_t(size), "%s", GetText(code));
    return 0;
}

int CloseDivxFile(void* movie)
{
    delete static_cast<Movie*>(movie);
    return 0;
}

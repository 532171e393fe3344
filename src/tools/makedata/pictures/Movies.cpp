#include <future>

#include "kits/movie/MovieReader.h"
#include "kits/movie/MovieWriter.h"
#include "kits/vault/FilePath.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/pictures/KeyArt.h"

namespace
{
constexpr int FilmWidth = 1280, FilmHeight = 720, FilmRate = 25;
constexpr float LoopSeconds = 12;

using Frame = std::unique_ptr<ColourImage>;

void WriteFilm(const std::string& name, float seconds, const std::function<Frame(float time)>& draw)
{
    std::string path = "Data:Movies/" + name + ".avi";
    if (!FilePath::ConvertFromAlias(path))
    {
        throw std::runtime_error(path + " has no place on the disk");
    }
    const int count = int(seconds * FilmRate);
    std::vector<uint8_t> pixels(size_t(FilmWidth * FilmHeight * 4));
    MovieWriter writer(FilmWidth, FilmHeight, FilmRate);
    writer.SetQuality(8'000'000, 2 * FilmRate);
    bool isWritten = writer.Open(path);
    for (int i = 0; i < count && isWritten; ++i)
    {
        std::memcpy(pixels.data(), draw(float(i) / FilmRate)->data, pixels.size());
        isWritten = writer.Add(pixels);
    }
    isWritten = isWritten && writer.Finish();

    MovieError error;
    const std::unique_ptr<MovieReader> movie = isWritten ? MovieReader::Open(path.c_str(), error) : nullptr;
    if (!movie || int(movie->GetFrameCount()) != count || movie->GetWidth() != FilmWidth ||
        !movie->ReadFrame(count - 1, pixels.data()))
    {
        throw std::runtime_error(path + " does not read back as it was written");
    }
}

/// A heading in amber over lines in white, or a title over a line in amber.
struct Card
{
    const char* heading;
    std::vector<const char*> lines;
    bool isTitle = false;
};

Frame DrawCard(const Card& card)
{
    using namespace Paint;
    const Colour paper = Rgb(0xEFE9D6), amber = Rgb(0xF0A838);
    Picture picture(FilmWidth, FilmHeight, 1);
    const auto write = [&](const char* text, float y, float size, const Colour& colour) {
        const Path letters = Path::Text(text, picture.GetAspect() / 2, y, size, Path::Narrow);
        picture.Fill(letters.Moved(0.002f, 0.003f), Rgb(0, 0.6f));
        picture.Fill(letters, colour);
    };
    float y = card.isTitle ? 0.2f : 0.14f;
    write(card.heading, y, card.isTitle ? 0.17f : 0.032f, card.isTitle ? paper : amber);
    y += card.isTitle ? 0.14f : 0.075f;
    for (const char* line : card.lines)
    {
        write(line, y, card.isTitle ? 0.032f : 0.044f, card.isTitle ? amber : paper);
        y += 0.072f;
    }
    return picture.Finish();
}

/// The cards come and go one after the other over the valley, which rises out of the dark and sinks again.
void WriteTitles(const std::string& name, const KeyArt::Light& light, const std::vector<Card>& cards)
{
    constexpr float cardSeconds = 4;
    const float seconds = cardSeconds * float(cards.size());
    const KeyArt art(light, FilmWidth, FilmHeight);
    std::vector<Frame> letters;
    std::ranges::transform(cards, std::back_inserter(letters), DrawCard);
    const auto fade = [](float time, float length, float edge) {
        return uint32_t(256 * std::clamp(std::min(time, length - time) / edge, 0.0f, 1.0f));
    };
    const auto scaled = [](uint32_t pixel, uint32_t weight) {
        return ((pixel & 0xFF00FF) * weight >> 8 & 0xFF00FF) | ((pixel & 0xFF00) * weight >> 8 & 0xFF00);
    };
    WriteFilm(name, seconds, [&](float time) {
        Frame frame = art.Draw(std::fmod(time / LoopSeconds, 1.0f));
        const uint32_t* card = letters[size_t(time / cardSeconds)]->data;
        const uint32_t scene = fade(time, seconds, 0.8f);
        const uint32_t text = fade(std::fmod(time, cardSeconds) - 0.4f, cardSeconds - 0.5f, 0.6f);
        for (uint32_t i = 0; i < frame->count; ++i)
        {
            const uint32_t cover = (card[i] >> 24) * text >> 8;
            frame->data[i] = scaled(frame->data[i], scene * (256 - cover) >> 8) + scaled(card[i], cover);
        }
        return frame;
    });
}
}

void MakeMovies(Arguments)
{
    const Card title{"HALVORN", {"THE WAR FOR THE VALLEY"}, true};
    const std::vector<Card> credits = {
        title,
        {"GAME, ENGINE, PICTURES AND MUSIC", {"THE HALVORN DEVELOPERS"}},
        {"BUILT WITH",
         {"SDL  -  LUA  -  BULLET  -  FREETYPE", "OPENAL SOFT  -  LIBSNDFILE  -  FFMPEG",
          "OPENSSL  -  ZLIB  -  LIBJPEG-TURBO"}},
        {"LETTERING", {"BEBAS NEUE", "DEJAVU"}},
        {"AND YOU", {"THANK YOU FOR PLAYING"}}};
    auto startUp = std::async(std::launch::async, [&] { WriteTitles("StartUp", KeyArt::Dawn, {title}); });
    auto end = std::async(std::launch::async, [&] { WriteTitles("CreditsMovie", KeyArt::Evening, credits); });

    const KeyArt art(KeyArt::Dusk, FilmWidth, FilmHeight);
    WriteFilm("FEMovie", LoopSeconds, [&](float time) { return art.Draw(time / LoopSeconds); });
    startUp.get();
    end.get();
}

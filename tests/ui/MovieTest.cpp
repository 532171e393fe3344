/*
 * Plays a small clip, written by the tests themselves, through the movie manager and the render
 * proxy. StartMovies makes the clip and two descriptions, one silent and one with a sound;
 * StartSound adds the sound and must run before a test plays the loud one. A silent movie goes by
 * the time given to Update, a loud one by the sound's clock, which is `now`. Tests therefore move
 * `now` by hand and compare the time of the frame shown.
 */
#include "UIFixture.h"

#include "kits/core/SystemConfig.h"
#include "kits/movie/MovieWriter.h"
#include "kits/tone/Mixer.h"
#include "tests/support/Mutator.h"
#include "ui/Movie.h"
#include "ui/RenderProxyImp.h"

/// A clip of 10 frames in 1 second, grey on the left and white on the right; frame k has the brightness 20 k.
class MoviePlayTest : public UITest
{
protected:
    // The movies go before the sound system they play on. The clock is taken back last of the two,
    // as it reads `now` in this object.
    ~MoviePlayTest() override
    {
        ra::MovieManager::Shutdown();
        tonekit::shutdown();
        tonekit::setClock({});
        SystemConfig::Shutdown();
    }

    void StartMovies(bool draws = false)
    {
        Start(draws);
        MovieWriter writer(64, 48, 10);
        writer.SetQuality(8'000'000, 5);
        ASSERT_TRUE(writer.Open(movies.Path("clip.avi")));
        for (int frame = 0; frame < 10; ++frame)
        {
            std::vector<uint8_t> pixels;
            for (int i = 0; i < 64 * 48 * 4; ++i)
            {
                // Four bytes make a pixel, so i / 4 % 64 is its column: i = 127 is column 31 and
                // still grey, i = 128 is column 32 and white.
                pixels.push_back(i / 4 % 64 < 32 ? uint8_t(frame * 20) : 255);
            }
            ASSERT_TRUE(writer.Add(pixels));
        }
        ASSERT_TRUE(writer.Finish());
        movies.Write("silent.lua", "movie = 'clip.avi'");
        movies.Write("loud.lua", "movie = 'clip.avi' audio = 'tone'");
        ASSERT_TRUE(ra::MovieManager::Initialize());
    }

    /// Half a second of silence, on a clock moved by hand.
    void StartSound()
    {
        // The length is given because the text contains zero bytes, at the first of which the
        // string would end.
        std::string wave("RIFF\xC4\x0F\0\0WAVEfmt "
                         "\x10\0\0\0\x01\0\x01\0\x40\x1F\0\0\x40\x1F\0\0\x01\0\x08\0data\xA0\x0F\0\0",
                         44);
        wave.append(4000, '\x80');
        std::filesystem::create_directory(data.Path("sound"));
        data.Write("sound/tone.wav", wave);
        // Set before init, so the sound system starts on this clock, and without an output that
        // can be heard.
        tonekit::setClock([this] { return now; });
        tonekit::Mixer::Instance().SetOutputForTest(tonekit::Output::None);
        ASSERT_TRUE(tonekit::init({}));
        SystemConfig::Initialize();
        // At volume 0 a movie no longer follows its sound, so the tests need it turned up from the
        // start.
        SystemConfig::SetSetting(Dictionary::Instance().GetKey("MasterVolume"), 255);
    }

    // The manager keeps the movie; most tests leave it to Shutdown to take it away.
    ra::Movie* Create(const char* name) { return ra::MovieManager::Instance()->CreateMovie(name); }

    TempFolder movies{"movies"};
    // In seconds, and moved by the tests alone.
    double now = 100;
};

TEST_F(MoviePlayTest, PlaysToItsLastFrame)
{
    StartMovies();
    ra::Movie* movie = Create("movies:silent.lua");
    ASSERT_TRUE(movie);
    EXPECT_FLOAT_EQ(movie->GetDuration(), 1);
    // Before Play there is nothing to stop or pause, and Resume needs a pause.
    EXPECT_FALSE(movie->Stop());
    EXPECT_FALSE(movie->Pause());
    EXPECT_TRUE(movie->Play());
    EXPECT_FALSE(movie->Resume());
    // Frames last 0.1 s and the time is that of the frame shown: 0.35 s is within frame 3, which
    // gives 0.3.
    EXPECT_TRUE(movie->Update(0.35f));
    EXPECT_FLOAT_EQ(movie->GetTime(), 0.3f);
    EXPECT_TRUE(movie->Pause());
    EXPECT_FALSE(movie->Pause());
    // Paused, so these 5 s don't count; the same step after Resume runs to the end.
    movie->Update(5);
    EXPECT_FALSE(movie->IsFinished());
    EXPECT_TRUE(movie->Resume());
    movie->Update(5);
    EXPECT_TRUE(movie->IsFinished());
    // The movie rests on its last frame, number 9 of 0 to 9, and so at 0.9 instead of 1. PlayFrom
    // with a time beyond the end goes there too.
    EXPECT_FLOAT_EQ(movie->GetProgress(), 0.9f);
    EXPECT_TRUE(movie->PlayFrom(99));
    EXPECT_FLOAT_EQ(movie->GetTime(), 0.9f);
    EXPECT_TRUE(movie->Stop());
}

TEST_F(MoviePlayTest, TheFramesFollowTheSound)
{
    StartMovies();
    StartSound();
    ra::Movie* movie = Create("movies:loud.lua");
    ASSERT_TRUE(movie);
    movie->Play();
    // The sound is 0.25 s on, the frame's own time just 0.01 s. The result 0.2 is frame 2 and
    // shows that the sound leads.
    now += 0.25;
    movie->Update(0.01f);
    EXPECT_FLOAT_EQ(movie->GetTime(), 0.2f);
    movie->Pause();
    now += 10;
    movie->Resume();
    movie->Update(10);
    EXPECT_FLOAT_EQ(movie->GetTime(), 0.2f) << "the sound pauses too";

    SystemConfig::SetSetting(Dictionary::Instance().GetKey("MasterVolume"), 0);
    movie->Update(0.2f);
    EXPECT_FLOAT_EQ(movie->GetTime(), 0.4f) << "nobody hears it: the frame's own time counts";
    EXPECT_FALSE(movie->IsFinished());

    SystemConfig::SetSetting(Dictionary::Instance().GetKey("MasterVolume"), 100);
    // One second is longer than the sound of half a second. Its end finishes the movie, although
    // the frames had come just to 0.4.
    now += 1;
    movie->Update(0.01f);
    EXPECT_TRUE(movie->IsFinished()) << "the sound has ended";
    EXPECT_FLOAT_EQ(movie->GetTime(), 0.9f);
}

TEST_F(MoviePlayTest, PlayedAnewItsSoundIsHeardOnce)
{
    StartMovies();
    StartSound();
    ra::Movie* movie = Create("movies:loud.lua");
    ASSERT_TRUE(movie);
    movie->Play();
    // Holds the first container beyond the second Play, so that it can still be asked whether it
    // is active.
    const auto first = static_cast<tonekit::PooledContainer*>(movie->GetSoundContainer())->shared_from_this();
    movie->Play();
    EXPECT_FALSE(first->active());
    EXPECT_TRUE(movie->GetSoundContainer()->active());
}

TEST_F(MoviePlayTest, DamagedOnesGiveNoMovieAndHarmlessHandles)
{
    StartMovies();
    movies.Write("noname.lua", "audio = 'x'");
    movies.Write("text.avi", "this is no movie");
    movies.Write("text.lua", "movie = 'text.avi'");
    movies.Write("outside.lua", "movie = '../../etc/passwd'");
    RenderProxyImp proxy;
    // In turn: no name, no file, a description without a movie, a file that is no clip, and a path
    // that leaves the folder.
    for (const char* name :
         {"", "movies:missing.lua", "movies:noname.lua", "movies:text.lua", "movies:outside.lua"})
    {
        EXPECT_FALSE(Create(name)) << name;
        // The proxy gives a handle even when there is no movie. It answers false, can be rendered,
        // and has to be given back like a good one.
        RenderProxy::RPMovie* handle = proxy.CreateMovie(name);
        EXPECT_FALSE(handle->IsValid() || handle->Play() || handle->Update(1) || handle->IsFinished());
        handle->Render();
        proxy.DestroyMovie(handle);
    }

    RenderProxy::RPMovie* handle = proxy.CreateMovie("movies:silent.lua");
    EXPECT_TRUE(handle->IsValid() && handle->Play());
    Fault::TestLog log;
    // Here the manager goes before the handle does. The handle then turns invalid and can still be
    // destroyed.
    ra::MovieManager::Shutdown();
    EXPECT_TRUE(log.Contains("Movie manager shutdown with 1 movies open:"));
    EXPECT_FALSE(handle->IsValid());
    proxy.DestroyMovie(handle);
}

TEST_F(MoviePlayTest, MutatedOnesPlayAsFarAsTheyGo)
{
    StartMovies();
    StartSound();
    const Fault::TestLog log;
    Mutator mutator;
    const std::string description = "movie = 'clip.avi' audio = 'tone' maintainAspect = true "
                                    "movieOffsetX = 0.5 movieOffsetY = 0.5 ignoreAudioSync = false";
    const std::string clip = movies.Read("clip.avi");
    int played = 0;
    for (int round = 0; round < Mutator::Rounds(200); ++round)
    {
        // Odd rounds damage the clip and even ones the description, so the other half is good each
        // time.
        const bool isClip = round % 2;
        movies.Write("clip.avi",
                     isClip ? mutator.Mutate(clip, 0, mutator.Pick(2) ? 300 : Mutator::End) : clip);
        movies.Write("bad.lua", isClip ? description : mutator.MutateText(description));
        ra::Movie* movie = Create("movies:bad.lua");
        if (!movie)
        {
            continue;
        }
        played += movie->Play();
        for (int frame = 0; frame < 4; ++frame)
        {
            // The sound's clock and the frame's time move alike. Four steps make 1.2 s, which
            // takes a whole clip of 1 s past its end.
            now += 0.3;
            movie->Update(0.3f);
            movie->Render();
        }
        ra::MovieManager::Instance()->DestroyMovie(movie);
    }
    // If no damaged movie played at all, the loop would have tested nothing but the refusal.
    EXPECT_GT(played, 0);
}

TEST_F(MoviePlayTest, ShowsTheFrameInItsPlace)
{
    StartMovies(true);
    ra::Movie* movie = Create("movies:silent.lua");
    ASSERT_TRUE(movie);
    movie->Play();
    // 0.55 s is within frame 5, whose grey is 5 x 20 = 100.
    movie->Update(0.55f);
    movie->SetRect({-1, 0, 0, 1}, 0); // the top left quarter
    ASSERT_TRUE(device->BeginFrame());
    device->Clear(sp::ClearAll, Black, 1, 0);
    movie->Render();
    // The movie covers the window from 0 to 0.5, so 0.1 is in the grey half and 0.4 in the white
    // one. The colours may be 12 off because the clip is compressed with loss. One byte is enough,
    // as the channels of a grey are alike.
    EXPECT_NEAR(int(GetColour(0.1f, 0.2f) & 255), 100, 12);
    EXPECT_NEAR(int(GetColour(0.4f, 0.2f) & 255), 255, 12);
    EXPECT_EQ(GetColour(0.6f, 0.2f), Black);
    EXPECT_EQ(GetColour(0.1f, 0.6f), Black);
}

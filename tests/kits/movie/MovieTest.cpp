/*
 * Writes short clips with MovieWriter and plays them through the Divx functions, telling frames
 * apart by their brightness. A movie is opened, given a pixel buffer, moved with DivxGotoFrameEx
 * and decoded with DivxDoFrame, which fills that buffer. The fixture owns the buffer and a
 * temporary folder that goes away with it. The later tests turn to damaged, foreign and missing
 * files, where calls must fail cleanly or at least not crash.
 */
#include "kits/movie/Movie.h"
#include "kits/movie/MovieWriter.h"
#include "tests/support/Mutator.h"

#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

namespace
{
/// Clips whose frame k is grey of the brightness 20 k, with a white top half.
class Movies : public testing::Test
{
protected:
    static constexpr int Width = 64, Height = 48;

    Movies()
    {
        // mkdtemp replaces the X characters in place, so it needs a string it can write to.
        std::string pattern = std::filesystem::temp_directory_path() / "movie-XXXXXX";
        mFolder = mkdtemp(pattern.data());
    }
    ~Movies() override { std::filesystem::remove_all(mFolder); }

    std::string Make(const std::string& name, int frames, int rate = 30, int keyDistance = 4)
    {
        const std::string path = mFolder + "/" + name;
        MovieWriter writer(Width, Height, rate);
        writer.SetQuality(8'000'000, keyDistance);
        EXPECT_TRUE(writer.Open(path));
        for (int k = 0; k < frames; ++k)
        {
            // The brightness starts again after 12 frames, as 12 * 20 is 240. Longer clips can
            // therefore tell a frame only modulo 12.
            std::vector<uint8_t> pixels(Width * Height * 4, uint8_t(k * 20 % 240));
            // Half of the Width * Height * 4 bytes, which is the top half of the rows.
            std::fill_n(pixels.begin(), Width * Height * 2, uint8_t(255));
            EXPECT_TRUE(writer.Add(pixels));
        }
        EXPECT_TRUE(writer.Finish());
        return path;
    }

    /// The frame at a time, by the brightness of its lower half; -1 when it can't be read.
    int GetFrameAt(void* movie, uint32_t milliseconds)
    {
        uint32_t index = 0;
        EXPECT_EQ(DivxGotoFrameEx(movie, milliseconds, &index), 0);
        // Going to a frame only sets the position. The picture reaches mPixels here, and only if
        // the movie was given that buffer before.
        return DivxDoFrame(movie) == 0 ? ReadFrame() : -1;
    }

    int ReadFrame() const
    {
        // The row above the last one, far from the edge to the white half, where compression could
        // change the grey.
        const uint8_t* pixel = &mPixels[(Height - 2) * Width * 4];
        EXPECT_EQ(pixel[3], 255);
        // Rounding to the nearest step of 20 forgives small coding errors: 187 is still frame 9.
        return int(std::lround(pixel[1] / 20.0));
    }

    std::string mFolder;
    std::vector<uint8_t> mPixels = std::vector<uint8_t>(Width * Height * 4);
};
}

TEST_F(Movies, AnyFrameInAnyOrder)
{
    for (const char* name : {"clip.avi", "clip.mkv", "clip.mp4"})
    {
        SCOPED_TRACE(name);
        void* movie = OpenDivxFile(Make(name, 12).c_str());
        ASSERT_TRUE(movie);
        MovieInfo info{};
        ASSERT_EQ(DivxGetContentInfo(movie, &info), 0);
        EXPECT_EQ(info.width, uint32_t(Width));
        EXPECT_EQ(info.height, uint32_t(Height));
        EXPECT_NEAR(info.fps, 30, 0.01);
        EXPECT_EQ(info.frames, 12u);
        EXPECT_EQ(DivxModeSet(movie, 1) + DivxSetOutputVideoFormat(movie, 6) +
                      DivxSetCallBackFn(movie, nullptr),
                  0);
        EXPECT_EQ(DivxSetVideoBuffer(movie, mPixels.data()), 0);
        for (int frame : {9, 0, 5, 5, 4, 11, 3})
        {
            // The 5 ms make up for the division that rounds down: frame 11 starts at 366.7 ms, 366
            // would still be frame 10, and 371 is well inside 11.
            EXPECT_EQ(GetFrameAt(movie, uint32_t(frame * 1000 / 30 + 5)), frame);
        }
        EXPECT_GT(mPixels[1], 240); // the top row comes first
        EXPECT_EQ(DivxDoFrame(movie), 0);
        EXPECT_EQ(ReadFrame(), 4); // the next one by itself

        // 33 ms are still the first frame, 34 the second
        const std::pair<uint32_t, int> borders[] = {{0, 0},  {33, 0},  {34, 1},    {66, 1},
                                                    {67, 2}, {100, 3}, {99999, 11}};
        for (const auto& [time, frame] : borders)
        {
            EXPECT_EQ(GetFrameAt(movie, time), frame) << time;
        }
        EXPECT_EQ(CloseDivxFile(movie), 0);
    }
}

TEST_F(Movies, LongOnesAreSought)
{
    void* movie = OpenDivxFile(Make("long.avi", 600, 25, 50).c_str());
    ASSERT_TRUE(movie);
    DivxSetVideoBuffer(movie, mPixels.data());
    for (int frame : {0, 1, 599, 300, 299, 420, 7})
    {
        // At 25 frames a second each frame lasts 40 ms, and 1 ms more lands inside it. Frame 599
        // has the brightness of 599 % 12 = 11.
        EXPECT_EQ(GetFrameAt(movie, uint32_t(frame * 40 + 1)), frame % 12) << frame;
    }
    CloseDivxFile(movie);
}

TEST_F(Movies, TheLastFrameStandsForThoseThatAreMissing)
{
    const std::string path = Make("long.avi", 12);
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    constexpr size_t lengthField = 40; // of the stream's head, in frames
    file.clear();
    // The chunk's name and size take 8 bytes, and the length lies 32 bytes into its data.
    file.seekp(std::streamoff(bytes.find("strh") + lengthField));
    // Changes only the lowest byte of a little-endian number, which is enough to turn 12 into 20.
    file.put(20);
    file.close();

    void* movie = OpenDivxFile(path.c_str());
    ASSERT_TRUE(movie);
    MovieInfo info{};
    DivxGetContentInfo(movie, &info);
    EXPECT_EQ(info.frames, 20u);
    DivxSetVideoBuffer(movie, mPixels.data());
    // 500 ms is frame 15, which the head promises but the file lacks, so frame 11 stands in. Time
    // 0 then shows that the movie can still go back.
    for (const uint32_t time : {500, 0, 99999})
    {
        EXPECT_EQ(GetFrameAt(movie, time), time > 0 ? 11 : 0);
    }
    CloseDivxFile(movie);
}

TEST_F(Movies, WhatIsNoMovieIsRefused)
{
    std::ofstream(mFolder + "/text.avi") << "no movie at all";
    std::ofstream(mFolder + "/empty.avi");
    // The playlist and the "concat:" name lead to a clip that opens by itself further down. They
    // must still be refused, so that a movie can't pull in other files.
    const std::string playlist = mFolder + "/list.m3u8", clip = Make("clip.avi", 3);
    std::ofstream(playlist) << "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n"
                            << clip << "\n#EXT-X-ENDLIST\n";
    for (const std::string& path : {mFolder + "/missing.avi", mFolder + "/text.avi", mFolder + "/empty.avi",
                                    mFolder, playlist, std::string(), "concat:" + clip})
    {
        uint32_t code = 0;
        char text[20];
        EXPECT_EQ(OpenDivxFile(path.c_str()), nullptr) << path;
        // A failed open gives no movie to ask, so the error is fetched with a null handle.
        EXPECT_EQ(DivxGetLastError(nullptr, &code), 0);
        EXPECT_NE(code, 1000u);
        EXPECT_EQ(DivxFormatErrorMessage(nullptr, code, text, sizeof text), 0);
        // A message that is too long must be cut and still end with a zero inside the 20 bytes.
        EXPECT_LT(std::strlen(text), sizeof text);
    }

    uint32_t code = 0;
    EXPECT_EQ(OpenDivxFile(nullptr), nullptr);
    EXPECT_TRUE(DivxDoFrame(nullptr) && DivxModeSet(nullptr, 1) && DivxGetContentInfo(nullptr, nullptr));
    EXPECT_EQ(CloseDivxFile(nullptr), 0);
    void* movie = OpenDivxFile(clip.c_str());
    // Answers other than 0 mean refusal: these settings are not supported, and no video buffer has
    // been set for DivxDoFrame.
    EXPECT_TRUE(DivxModeSet(movie, 2) && DivxSetOutputVideoFormat(movie, 1) && DivxDoFrame(movie));
    DivxGetLastError(movie, &code);
    EXPECT_NE(code, 1000u);
    CloseDivxFile(movie);
}

TEST_F(Movies, MutatedFilesNeverHarm)
{
    Mutator mutator;
    for (const char* name : {"clip.avi", "clip.mkv", "clip.mp4"})
    {
        std::ifstream file(Make(name, 12), std::ios::binary);
        const std::string good{std::istreambuf_iterator<char>(file), {}};
        // Results are not compared, since a damaged file may open or not. The test passes if the
        // process survives.
        for (int i = 0; i < Mutator::Rounds(60); ++i)
        {
            const std::string bad = mutator.Mutate(mutator.Overwrite(good, 0, i % 2 ? 600 : Mutator::End));
            const std::string path = mFolder + "/bad" + name;
            // The temporary stream is closed at the end of this statement, so the file is complete
            // before it is opened.
            std::ofstream(path, std::ios::binary) << bad;
            void* movie = OpenDivxFile(path.c_str());
            if (!movie)
            {
                continue;
            }
            MovieInfo info{};
            DivxGetContentInfo(movie, &info);
            // The damaged file decides the size, so the buffer follows what the movie reports.
            // Converting to size_t first keeps the product from wrapping at 32 bits.
            std::vector<uint8_t> pixels(size_t(info.width) * info.height * 4);
            DivxSetVideoBuffer(movie, pixels.data());
            for (uint32_t time : {0, 300, 100, 100000})
            {
                DivxGotoFrameEx(movie, time, nullptr);
                DivxDoFrame(movie);
            }
            CloseDivxFile(movie);
        }
    }
}

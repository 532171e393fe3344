#pragma once

#include <complex>
#include <filesystem>
#include <fstream>
#include <numbers>

#include <gtest/gtest.h>
#include <sndfile.h>

#include "kits/fault/TestLog.h"
#include "kits/tone/Mixer.h"
#include "kits/vault/FilePath.h"

/// A folder of sounds of its own, a clock moved by hand and an output that can be listened to.
class SoundTest : public testing::Test
{
protected:
    static constexpr int Rate = 44100;

    SoundTest()
    {
        std::string pattern = std::filesystem::temp_directory_path() / "tone-XXXXXX";
        mFolder = mkdtemp(pattern.data());
        FilePath::AddAlias("data", "tone", 100, FilePathHD::Create(mFolder, StreamReadWrite, false, false));
        tonekit::setClock([this] { return now; });
    }
    ~SoundTest() override
    {
        tonekit::shutdown();
        tonekit::setClock({});
        tonekit::Mixer::Instance().SetOutputForTest(tonekit::Output::Card);
        FilePath::RemoveAlias("data", "tone");
        std::filesystem::remove_all(mFolder);
    }

    void Start(tonekit::Output::Kind kind, int voices = 16)
    {
        tonekit::Mixer::Instance().SetOutputForTest(kind);
        tonekit::Setup setup;
        setup.voices = voices;
        setup.globals = {"Combat"};
        ASSERT_TRUE(tonekit::init(setup));
    }

    void Write(const std::string& name, std::string_view text)
    {
        const std::filesystem::path path = mFolder + "/sound/" + name;
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << text;
    }

    /// A sine of full volume; its frequency tells sounds apart.
    void WriteTone(const std::string& name, double seconds, double frequency = 441, int channels = 1)
    {
        Write(name, "");
        SF_INFO info{};
        info.samplerate = Rate;
        info.channels = channels;
        info.format =
            name.ends_with("ogg") ? SF_FORMAT_OGG | SF_FORMAT_VORBIS : SF_FORMAT_WAV | SF_FORMAT_PCM_16;
        std::vector<float> samples;
        for (int i = 0; i < int(seconds * Rate); ++i)
        {
            samples.insert(samples.end(), size_t(channels),
                           float(std::sin(2 * std::numbers::pi * frequency * i / Rate)));
        }
        SNDFILE* file = sf_open((mFolder + "/sound/" + name).c_str(), SFM_WRITE, &info);
        ASSERT_TRUE(file);
        sf_writef_float(file, samples.data(), sf_count_t(samples.size() / size_t(channels)));
        sf_close(file);
    }

    /// Loudness of each ear, 0 to 1: the effective value, 1 for a sine of full volume.
    struct Heard
    {
        double left, right;
    };

    /// Lets time pass, with 50 frames a second, and listens to the last 0.2 seconds.
    Heard Listen(double seconds)
    {
        constexpr int Block = Rate / 50;
        std::vector<float> block(Block * 2);
        Heard sum{};
        mLast.clear();
        const int blocks = int(seconds * 50 + 0.5);
        for (int i = 0; i < blocks; ++i)
        {
            tonekit::update(0.02f);
            tonekit::Mixer::Instance().RenderForTest(block.data(), Block);
            now += 0.02;
            for (int k = 0; k < Block && i >= blocks - 10; ++k)
            {
                sum.left += block[size_t(k) * 2] * block[size_t(k) * 2];
                sum.right += block[size_t(k) * 2 + 1] * block[size_t(k) * 2 + 1];
                mLast.push_back(block[size_t(k) * 2] + block[size_t(k) * 2 + 1]);
            }
        }
        const double samples = std::min(blocks, 10) * Block;
        return {std::sqrt(2 * sum.left / samples), std::sqrt(2 * sum.right / samples)};
    }

    /// How loud a frequency was in what Listen has heard, in no particular unit.
    double GetStrength(double frequency) const
    {
        std::complex<double> sum;
        for (size_t i = 0; i < mLast.size(); ++i)
        {
            sum += double(mLast[i]) * std::polar(1.0, 2 * std::numbers::pi * frequency * double(i) / Rate);
        }
        return std::abs(sum) / double(mLast.size());
    }

    double now = 1000;
    std::string mFolder;
    std::vector<float> mLast; // both ears together
    Fault::TestLog mLog;
};

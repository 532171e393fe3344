#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// Makes a movie file from frames, in the format of its extension (".avi", ".mkv", ".mp4"). The file holds
/// a movie only after Finish.
class MovieWriter
{
public:
    MovieWriter(int width, int height, int framesPerSecond);
    ~MovieWriter();
    MovieWriter(const MovieWriter&) = delete;
    MovieWriter& operator=(const MovieWriter&) = delete;

    /// Before the first frame: bits a second, and the number of frames from one key frame to the next.
    void SetQuality(int bitRate, int keyDistance);

    /// False: it can't be written.
    bool Open(const std::string& path);

    /// B, G, R, A, top row first. Alpha doesn't count.
    bool Add(const std::vector<uint8_t>& pixels);
    bool Finish();

private:
    struct State;
    bool WritePackets();

    std::unique_ptr<State> mState;
};

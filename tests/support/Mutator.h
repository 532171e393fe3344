#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

/// Makes damaged copies of good input, for the tests that have "Mutated" in their names (tools/mutate.sh).
/// While one lives, a fatal error or a failed Assert fails the test, also where a loader catches what TestLog
/// throws and takes it for a broken file.
///
/// The copies are the same in every run, unless HVN_SEED names another number.
class Mutator
{
public:
    static constexpr size_t End = std::string::npos;

    Mutator();
    ~Mutator();
    Mutator(const Mutator&) = delete;
    Mutator& operator=(const Mutator&) = delete;

    /// The usual number of rounds, times HVN_ROUNDS.
    static int Rounds(int usual);

    /// A random number below `count`.
    size_t Pick(size_t count);

    /// A few bits, bytes, counts or floats between `from` and `to` are changed. `Bytes` is a string or a
    /// vector.
    template<class Bytes> Bytes Overwrite(Bytes bytes, size_t from = 0, size_t to = End)
    {
        OverwriteInPlace(reinterpret_cast<uint8_t*>(bytes.data()), from,
                         to < bytes.size() ? to : bytes.size());
        return bytes;
    }

    /// Mostly the same as Overwrite; now and then the copy is cut short, or loses or repeats a piece.
    template<class Bytes> Bytes Mutate(const Bytes& good, size_t from = 0, size_t to = End)
    {
        const std::string bytes = MutateBytes({good.begin(), good.end()}, from, to);
        return Bytes(bytes.begin(), bytes.end());
    }

    /// Overwrite in one data chunk of a chunk file. Each id is as likely as any other, however few its bytes.
    std::string OverwriteChunk(const std::string& file);

    /// For Lua and other text: mostly what still parses, with odd numbers, values of other types, and lines
    /// that are missing or stand twice.
    std::string MutateText(std::string text);

private:
    void OverwriteInPlace(uint8_t* bytes, size_t from, size_t to);
    std::string MutateBytes(std::string bytes, size_t from, size_t to);
    void ChangeValue(std::string& text);
    void ChangeLine(std::string& text);

    uint64_t mState;
};

/// The whole of a file, by a path of the system. Fails the test when there is nothing to read.
std::string ReadSample(const std::string& path);

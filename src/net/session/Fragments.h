#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "net/session/SessionMessage.h"

namespace Net
{

/// Cuts what is longer than `maxSize` into the fewest pieces of about equal length: the last one takes the
/// remainder and may thereby exceed `maxSize` by a few bytes.
std::vector<std::span<const uint8_t>> SplitEqually(std::span<const uint8_t> bytes, size_t maxSize);

/// Puts one machine's long messages together again. It takes the parts in their order only and has one
/// message at work: the peers above send again what gets lost.
class FragmentAssembler
{
public:
    enum class Result
    {
        Incomplete,
        Complete, // GetMessage has it until the next part comes
        Corrupt
    };

    /// `stamp`: when the part arrived.
    Result Add(std::span<const uint8_t> packet, uint32_t stamp);

    /// Whether further parts of a message are to come.
    bool IsBusy() const { return mNextIndex != 0; }

    const ByteVector& GetMessage() const { return mMessage; }
    /// When the message's first part arrived.
    uint32_t GetStamp() const { return mStamp; }

private:
    uint32_t mGroup = 0;
    int mNextIndex = 0; // 0: waits for the first part of any message
    uint32_t mStamp = 0;
    ByteVector mMessage;
};

}

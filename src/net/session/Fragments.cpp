#include "net/session/Fragments.h"

namespace Net
{

std::vector<std::span<const uint8_t>> SplitEqually(std::span<const uint8_t> bytes, size_t maxSize)
{
    std::vector<std::span<const uint8_t>> pieces;
    if (bytes.size() > maxSize)
    {
        const size_t count = (bytes.size() + maxSize - 1) / maxSize;
        const size_t size = bytes.size() / count;
        while (pieces.size() + 1 < count)
        {
            pieces.push_back(bytes.first(size));
            bytes = bytes.subspan(size);
        }
    }
    pieces.push_back(bytes);
    return pieces;
}

FragmentAssembler::Result FragmentAssembler::Add(std::span<const uint8_t> packet, uint32_t stamp)
{
    SessionMessage::FragmentMessage fragment;
    if (!SessionMessage::Read(fragment, packet) || fragment.count <= 1 || fragment.index >= fragment.count)
    {
        return Result::Corrupt;
    }
    if (fragment.group != mGroup)
    {
        mNextIndex = 0;
    }
    if (fragment.index != mNextIndex)
    {
        mNextIndex = 0;
        return Result::Incomplete;
    }
    if (fragment.index == 0)
    {
        mGroup = fragment.group;
        mStamp = stamp;
        mMessage.clear();
    }
    mMessage.insert(mMessage.end(), fragment.data.begin(), fragment.data.end());
    if (++mNextIndex < fragment.count)
    {
        return Result::Incomplete;
    }
    mNextIndex = 0;
    return Result::Complete;
}

}

#pragma once

#include <cstddef>
#include <deque>
#include <string>

/// The newest lines of a text, as many as fit into a fixed room.
class WideLineRing
{
public:
    static constexpr size_t Capacity = 12288; // UTF-16 units, one of each line for its end
    static constexpr size_t MaxLine = 2048;   // what a longer line has beyond that is cut off

    void Add(std::u16string line);
    void Clear();

    int GetCount() const { return int(mLines.size()); }

    /// 0 is the newest.
    const std::u16string& GetFromEnd(int index) const { return mLines[mLines.size() - 1 - size_t(index)]; }

private:
    std::deque<std::u16string> mLines;
    size_t mUsed = 0;
};

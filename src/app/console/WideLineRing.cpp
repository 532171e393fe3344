#include "app/console/WideLineRing.h"

void WideLineRing::Add(std::u16string line)
{
    if (line.size() > MaxLine)
    {
        line.resize(MaxLine);
    }
    mUsed += line.size() + 1;
    mLines.push_back(std::move(line));
    while (mUsed > Capacity)
    {
        mUsed -= mLines.front().size() + 1;
        mLines.pop_front();
    }
}

void WideLineRing::Clear()
{
    mLines.clear();
    mUsed = 0;
}

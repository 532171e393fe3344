#include "tools/service/base/Allowance.h"

#include <algorithm>

#include "tools/service/base/Poller.h"

namespace Ostra
{

bool Allowance::Take(uint32_t who)
{
    const int64_t now = Now();
    if (mWholeAgain.size() >= mSweepSize)
    {
        std::erase_if(mWholeAgain, [now](const auto& entry) { return entry.second <= now; });
        mSweepSize = 1000 + 2 * mWholeAgain.size();
    }
    int64_t& wholeAgain = mWholeAgain[who];
    const int64_t next = std::max(wholeAgain, now) + mInterval;
    if (next > now + mWindow)
    {
        return false;
    }
    wholeAgain = next;
    return true;
}

}

#include "tools/service/base/Log.h"

#include "kits/host/Sockets.h"
#include "tools/service/base/Poller.h"

namespace Ostra
{

namespace
{
void Show(uint32_t ip, const std::string& text)
{
    dbTimeStampedTracefAux("%s%s", ip == 0 ? "" : sock::ToText(ip) + " ", text);
}
}

void Log::WriteLine(uint32_t ip, const std::string& text)
{
    Caller& caller = mCallers[ip];
    if (text == caller.lastLine || !mLines.Take(ip))
    {
        ++caller.leftOut;
        return;
    }
    caller.lastLine = text;
    Show(ip, text);
}

void Log::Sweep()
{
    if (Now() < mNextCount)
    {
        return;
    }
    mNextCount = Now() + 60'000;
    for (const auto& [ip, caller] : std::exchange(mCallers, {}))
    {
        if (caller.leftOut > 0)
        {
            Show(ip, Fault::Format("caused %d more lines like these", caller.leftOut));
        }
    }
}

}

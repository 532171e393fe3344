#include "tools/service/base/Log.h"

#include "kits/host/Sockets.h"
#include "tools/service/base/Poller.h"

namespace Ostra
{

void Log::WriteLine(std::uint32_t ip, const std::string& text)
{
    dbTimeStampedTracefAux("%s %s", sock::ToText(ip), text);
}

void Log::Sweep()
{
    if (Now() < mNextCount)
        return;
    mNextCount = Now() + 60'000;
    for (const auto& [ip, count] : std::exchange(mLeftOut, {}))
        WriteLine(ip, Fault::Format("causes too many lines: %d were left out", count));
}

}

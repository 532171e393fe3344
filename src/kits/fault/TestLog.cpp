#include "kits/fault/TestLog.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "kits/fault/Log.h"
#include "kits/fault/Rand.h"

namespace Fault
{

struct TestLog::State
{
    std::mutex mutex;
    std::vector<std::pair<uint32_t, std::string>> messages;

    static void Keep(const dbRecord& record, void* user)
    {
        State& state = *static_cast<State*>(user);
        const std::lock_guard lock(state.mutex);
        state.messages.emplace_back(record.channel, record.text);
    }
};

TestLog::TestLog() : mState(new State), mWasStderrOn(IsStderrOn())
{
    dbSinkAdd(State::Keep, mState);
    dbSetStderr(false);
    mOldHandler = dbSetFatalHandler([](const dbFatalError& error) { throw error; });
}

TestLog::~TestLog()
{
    dbSetFatalHandler(mOldHandler);
    dbSetStderr(mWasStderrOn);
    dbSinkRmv(State::Keep, mState);
    delete mState;
}

std::vector<std::string> TestLog::Lines(uint32_t channel) const
{
    const std::lock_guard lock(mState->mutex);
    std::vector<std::string> lines;
    for (const auto& [lineChannel, text] : mState->messages)
    {
        if (lineChannel == channel)
        {
            lines.push_back(text);
        }
    }
    return lines;
}

int TestLog::Count(uint32_t channel) const
{
    return int(Lines(channel).size());
}

bool TestLog::Contains(std::string_view part) const
{
    const std::lock_guard lock(mState->mutex);
    return std::any_of(mState->messages.begin(), mState->messages.end(),
                       [&](const auto& message) { return message.second.find(part) != std::string::npos; });
}

void TestLog::Clear()
{
    const std::lock_guard lock(mState->mutex);
    mState->messages.clear();
}

void ResetForTest()
{
    ResetLog();
    ResetCrash();
    Crt::Srand(1);
}

}

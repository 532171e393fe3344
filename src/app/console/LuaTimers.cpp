#include "app/console/LuaTimers.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/Time.h"

void LuaTimers::Bind(LuaConfig& state)
{
    using LuaBinding::MakeObj;
    mState = &state;
    mFunctions = {
        MakeObj(state, "logprintto", [this](const char* log, const char* text) { Write(log, text); }),
        MakeObj(state, "timer_add", [this](const char* code, float seconds) { Add(code, seconds, true); }),
        MakeObj(state, "timer_addframe", [this](const char* code) { Add(code, 0, true); }),
        MakeObj(state, "timer_del", [this](const char* code) { Delete(code); }),
        MakeObj(state, "timer_addonce",
                [this](const char* code, float seconds) { Add(code, seconds, false); }),
    };
}

void LuaTimers::Update()
{
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    const size_t count = mTimers.size(); // those added meanwhile wait for the next frame
    for (size_t i = 0; i < count; ++i)
    {
        Timer& timer = mTimers[i];
        if (timer.isDead || int32_t(now - timer.due) < 0) // the clock wraps
        {
            continue;
        }
        timer.due += timer.interval;
        timer.isDead = !timer.repeats;
        const std::string code = timer.code; // the code may add timers, which moves them all
        mState->RunString(code, true);
    }
    std::erase_if(mTimers, [](const Timer& timer) { return timer.isDead; });
}

bool LuaTimers::IsAnyLeft() const
{
    return std::ranges::count(mTimers, false, &Timer::isDead) > 0;
}

void LuaTimers::Add(std::string_view code, float seconds, bool repeats)
{
    constexpr float longest = 1'000'000; // seconds; the clock wraps after four such times
    if (code.empty() || code.size() > MaxCode || !(seconds >= 0 && seconds <= longest))
    {
        dbTimeStampedTracefAux("TIMER -- refused: %u letters of at most %u, %f seconds: %s", code.size(),
                               MaxCode, seconds, code.substr(0, MaxCode));
        return;
    }
    const auto interval = uint32_t(seconds * 1000);
    mTimers.push_back({std::string(code), interval, Plat::Time::GetTimeMilliseconds() + interval, repeats});
}

void LuaTimers::Delete(std::string_view code)
{
    const auto timer = std::find_if(mTimers.begin(), mTimers.end(), [&](const Timer& candidate) {
        return !candidate.isDead && candidate.code == code.substr(0, MaxCode);
    });
    if (timer != mTimers.end())
    {
        timer->isDead = true;
    }
}

void LuaTimers::Write(const char* logName, const char* text)
{
    auto log = std::find_if(mLogs.begin(), mLogs.end(),
                            [&](const Log& known) { return Crt::StrICmp(known.name, logName) == 0; });
    if (log == mLogs.end())
    {
        auto file = std::make_unique<LogFile>();
        if (!file->CreateWithName(logName))
        {
            return;
        }
        log = mLogs.insert(log, {logName, std::move(file)});
    }
    log->file->puts(text);
}

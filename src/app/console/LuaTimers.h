#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/core/LogFile.h"
#include "kits/script/LuaBinding.h"

/// Lua code that runs later or again and again, and text files that scripts write to:
///
///   timer_add(code, seconds)      repeats
///   timer_addonce(code, seconds)
///   timer_addframe(code)          every frame
///   timer_del(code)               the first with that code
///   logprintto(log, text)         makes the file in the log folder when it is new
class LuaTimers
{
public:
    static constexpr size_t MaxCode = 256;

    /// Makes the functions globals of that state, in which the code runs.
    void Bind(LuaConfig& state);

    /// Once per frame. A timer that fell behind runs once per frame until it has caught up.
    void Update();

    bool IsAnyLeft() const;

private:
    struct Timer
    {
        std::string code;
        uint32_t interval; // milliseconds
        uint32_t due;
        bool repeats;
        bool isDead = false;
    };

    struct Log
    {
        std::string name;
        std::unique_ptr<LogFile> file;
    };

    void Add(std::string_view code, float seconds, bool repeats);
    void Delete(std::string_view code);
    void Write(const char* logName, const char* text);

    LuaConfig* mState = nullptr;
    std::vector<Timer> mTimers;
    std::vector<Log> mLogs;
    std::vector<LuaBinding::Obj> mFunctions;
};

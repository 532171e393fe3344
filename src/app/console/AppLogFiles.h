#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kits/core/LogFile.h"

/// Where warnings go while the program runs. For developers each group of channels has a text file in the log
/// folder, made with its first line. The mission scripts' and the computer players' warnings always show in
/// the console.
class AppLogFiles
{
public:
    static void Create(bool isDeveloper);
    static void Destroy();
    static AppLogFiles* Get(); // null outside

    explicit AppLogFiles(bool isDeveloper);
    ~AppLogFiles();
    AppLogFiles(const AppLogFiles&) = delete;
    AppLogFiles& operator=(const AppLogFiles&) = delete;

    // Lines of warnings so far; 0 for players.
    int GetPhysicsWarningCount() const { return mPhysicsWarnings; }
    int GetArtWarningCount() const { return mArtWarnings; }

    /// The first design warnings of the run, for scripts. An empty text past the end.
    int GetDesignMessageCount() const { return int(mDesignMessages.size()); }
    const std::string& GetDesignMessage(int index) const;

private:
    using Lines = std::span<const std::string>;

    static constexpr size_t FileCount = 13;
    static constexpr size_t MaxDesignMessages = 31;

    static void OnWarning(Lines lines, uint32_t channel, void* user);
    static void OnTrace(Lines lines, uint32_t channel, void* user);
    static void EchoToConsole(Lines lines, uint32_t channel, void* user);
    void Write(size_t file, Lines lines);
    bool Open(size_t file);

    bool mIsDeveloper;
    std::array<LogFile, FileCount> mFiles;
    std::vector<std::string> mDesignMessages;
    std::optional<std::string> mDesignLogName; // asked for with the first message
    int mPhysicsWarnings = 0, mArtWarnings = 0;
};

#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "kits/host/Process.h"

namespace Net
{

/// The game's connection to the download program. It starts the program when none is running; the program
/// goes on without the game. Messages are texts of words.
class RemoteDLManager
{
public:
    using Words = std::vector<std::string>;

    static constexpr const char16_t* PipeName = u"\\\\.\\pipe\\downloadManagerPipe";

    /// Blanks part the words; double quotes at the beginning of one keep it together.
    static Words Split(std::string_view message);

    struct Settings
    {
        std::u16string program; // empty: there is none
        std::string game;
        std::u16string locale;
        int version = 0;
    };

    RemoteDLManager(Settings settings, std::function<void(const std::string&)> onMessage);

    /// Connects anew. The program has five seconds to come up, in which this has to be called again.
    bool EnsureConnected();

    bool SendMessage(const std::string& text);
    /// As "game NAME command".
    bool SendGameCommand(const std::string& command);

    /// Hands on what has arrived. False when there is no line.
    bool Poll();

    /// Each may lead to a program that knows nothing of what was said before.
    unsigned CountConnections() const { return mConnections; }

    /// It has given up, and neither sends nor connects until Restart.
    bool IsStopped() const { return mIsStopped; }
    void Stop();
    void Restart();

    /// Each new connection is told, too. False when it couldn't be told now.
    bool SetTrafficAllowed(bool isAllowed);

    const Settings& GetSettings() const { return mSettings; }

private:
    bool Connect();
    bool ShouldSpawn();
    bool Spawn();
    const char* GetTrafficWord() const { return mAllowsTraffic ? "allowtraffic" : "disallowtraffic"; }

    const Settings mSettings;
    const std::function<void(const std::string&)> mOnMessage;
    Plat::MessagePipe mPipe;
    Plat::Process mProcess;
    std::optional<int64_t> mSpawnTime; // seconds; until it has been reached
    unsigned mConnections = 0;
    bool mIsStopped = false;
    bool mAllowsTraffic = true;
};

}

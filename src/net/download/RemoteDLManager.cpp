#include "net/download/RemoteDLManager.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/core/Clock.h"

namespace Net
{

RemoteDLManager::Words RemoteDLManager::Split(std::string_view message)
{
    Words words;
    for (size_t at = message.find_first_not_of(' '); at < message.size();)
    {
        const bool isQuoted = message[at] == '"';
        const size_t start = at + isQuoted;
        const size_t end = std::min(message.find(isQuoted ? '"' : ' ', start), message.size());
        words.emplace_back(message.substr(start, end - start));
        at = message.find_first_not_of(' ', end + 1);
    }
    return words;
}

RemoteDLManager::RemoteDLManager(Settings settings, std::function<void(const std::string&)> onMessage)
    : mSettings(std::move(settings)), mOnMessage(std::move(onMessage))
{
    Restart();
}

void RemoteDLManager::Stop()
{
    mIsStopped = true;
    mPipe.Close();
}

void RemoteDLManager::Restart()
{
    mIsStopped = mSettings.program.empty();
    mSpawnTime.reset();
    EnsureConnected();
}

bool RemoteDLManager::EnsureConnected()
{
    if (mIsStopped)
    {
        return false;
    }
    const bool isConnected = Connect() || (ShouldSpawn() && Spawn() && Connect());
    if (isConnected)
    {
        dbTimeStampedTracefAux("RemoteDLManager - Connection Restored.\n");
    }
    return isConnected;
}

bool RemoteDLManager::Connect()
{
    if (!mPipe.Connect(PipeName) ||
        !SendGameCommand(Fault::Format("started %u %d %s", Plat::GetCurrentProcessId(), mSettings.version,
                                       GetTrafficWord())))
    {
        return false;
    }
    mSpawnTime.reset();
    ++mConnections;
    return true;
}

bool RemoteDLManager::ShouldSpawn()
{
    constexpr int64_t patienceSeconds = 5;
    if (!mSpawnTime && !mProcess.IsRunning())
    {
        return true;
    }
    if (!mSpawnTime || GetSteadySeconds() - *mSpawnTime > patienceSeconds)
    {
        dbTimeStampedTracefAux("RemoteDLManager - FATAL: Time is up and we cant connect.");
        Stop();
    }
    return false;
}

bool RemoteDLManager::Spawn()
{
    if (!mProcess.Start(mSettings.program, {u"-locale", mSettings.locale, u"-noprogresswindow"}))
    {
        dbTimeStampedTracefAux("RemoteDLManager - FATAL: failed to spawn DownloadManager process\n");
        Stop();
        return false;
    }
    mSpawnTime = GetSteadySeconds();
    return true;
}

bool RemoteDLManager::SendMessage(const std::string& text)
{
    if (!mPipe.IsOpen())
    {
        return false;
    }
    dbTimeStampedTracefAux("Sent message %ws", text);
    const bool isSent = mPipe.Send(Fault::ToWide(text));
    if (!isSent)
    {
        dbTimeStampedTracefAux("WriteFile failed");
    }
    return isSent;
}

bool RemoteDLManager::SendGameCommand(const std::string& command)
{
    return SendMessage("game " + mSettings.game + " " + command);
}

bool RemoteDLManager::SetTrafficAllowed(bool isAllowed)
{
    mAllowsTraffic = isAllowed;
    return SendGameCommand(GetTrafficWord());
}

bool RemoteDLManager::Poll()
{
    constexpr int maxMessages = 64; // a program that never stops talking must not hold up the frame
    std::u16string message;
    for (int count = 0; count < maxMessages && mPipe.Receive(message) == Plat::MessagePipe::Got; ++count)
    {
        mOnMessage(Fault::ToNarrow(message));
    }
    return mPipe.IsOpen();
}

}

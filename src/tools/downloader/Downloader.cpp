#include "tools/downloader/Downloader.h"

#include <algorithm>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Time.h"

namespace Ostra
{

namespace
{
constexpr int64_t Second = 1'000'000;
constexpr int64_t PieceTime = Second * int64_t(Net::DownloadAsync::PieceSize) / (1 << 20);
constexpr int64_t ThrottleTime = 10 * Second; // a game that still suffers asks again every four
constexpr int SoftSlowdown = 4, HardSlowdown = 16;

int64_t GetMicroseconds()
{
    return Plat::Time::GetClock().MonotonicMicroseconds();
}
}

bool Downloader::Listen()
{
    mLastGameSeen = GetMicroseconds();
    return mServer.Listen(Net::RemoteDLManager::PipeName);
}

bool Downloader::Update()
{
    for (Game game; mServer.Accept(game.pipe); game = {})
    {
        SendVariables(mGames.emplace_back(std::move(game)));
    }
    for (Game& game : mGames)
    {
        Serve(game);
    }
    std::erase_if(mGames, [](const Game& game) { return !game.pipe.IsOpen(); });

    const int64_t now = GetMicroseconds();
    MovePieces(now);
    mLastGameSeen = mGames.empty() ? mLastGameSeen : now;
    return now - mLastGameSeen < 60 * Second;
}

void Downloader::SayGoodbye()
{
    for (Game& game : mGames)
    {
        game.pipe.Send(u"dlmanager shutdown");
    }
}

// Commands --------------------------------------------------------------------------------------------------

void Downloader::Serve(Game& game)
{
    for (std::u16string command; game.pipe.Receive(command) == Plat::MessagePipe::Got;)
    {
        const Words words = Net::RemoteDLManager::Split(Fault::ToNarrow(command));
        const bool asksForStatus = words == Words{"all", "getstatus"};
        const bool isDone = asksForStatus ||
                            (words.size() >= 3 && words[0] == "game" && OnGameCommand(game, words)) ||
                            (words.size() >= 3 && words[0] == "torrent" && OnTorrentCommand(game, words));
        game.pipe.Send((isDone ? u"ack " : u"requestfailed refused ") + command);
        if (asksForStatus)
        {
            SendStatus(game);
        }
    }
}

/// game NAME ...
bool Downloader::OnGameCommand(Game& game, const Words& words)
{
    const std::string& command = words[2];
    if (words.back() == "allowtraffic" || words.back() == "disallowtraffic") // also behind "started"
    {
        game.allowsTraffic = words.back() == "allowtraffic";
    }
    else if (command == "softthrottle" || command == "hardthrottle")
    {
        mSlowdown = command == "softthrottle" ? SoftSlowdown : HardSlowdown;
        mThrottleEnd = GetMicroseconds() + ThrottleTime;
    }
    else if (command == "set" && words.size() == 5 && words[3] == "peertraffic")
    {
        mAllowsPeerTraffic = words[4] != "0";
        for (Game& each : mGames)
        {
            SendVariables(each);
        }
    }
    else
    {
        return false;
    }
    return true;
}

/// torrent NAME add NAME GAME KIND FOLDER, or torrent NAME resume
bool Downloader::OnTorrentCommand(Game& game, const Words& words)
{
    if (words[2] != "add" || words.size() != 7)
    {
        return words.back() == "resume"; // only a match pauses a torrent, and its end resumes it
    }
    const std::string &name = words[1], &folder = words[6], path = folder + name;
    if (const auto known = mTorrents.find(path); known == mTorrents.end() || !known->second->IsRunning())
    {
        std::unique_ptr<Torrent> torrent = Torrent::Open(folder, name);
        if (!torrent)
        {
            return false;
        }
        mTorrents[path] = std::move(torrent);
    }
    game.torrents.insert(path);
    return true;
}

void Downloader::SendStatus(Game& game) const
{
    std::string status = "all status";
    for (const std::string& path : game.torrents)
    {
        status += " " + mTorrents.at(path)->Describe(IsPaused());
    }
    game.pipe.Send(Fault::ToWide(status));
}

void Downloader::SendVariables(Game& game) const
{
    game.pipe.Send(Fault::ToWide(Fault::Format("dlmanager version 1 peertraffic %d uploadlimit 0 seedratio 2",
                                               int(mAllowsPeerTraffic))));
}

// Fetching --------------------------------------------------------------------------------------------------

bool Downloader::IsPaused() const
{
    return !std::ranges::all_of(mGames, &Game::allowsTraffic);
}

bool Downloader::IsBusy() const
{
    return !IsPaused() &&
           std::ranges::any_of(mTorrents, [](const auto& each) { return each.second->IsRunning(); });
}

void Downloader::MovePieces(int64_t now)
{
    mNextPiece = std::max(mNextPiece, now - Second / 10); // time without work is not saved up
    while (mNextPiece < now && IsBusy())
    {
        for (const auto& [path, torrent] : mTorrents)
        {
            if (torrent->IsRunning())
            {
                torrent->Step();
                mNextPiece += PieceTime * (now < mThrottleEnd ? mSlowdown : 1);
            }
        }
    }
}

}

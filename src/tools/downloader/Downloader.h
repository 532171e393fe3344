#pragma once

#include <list>
#include <map>
#include <set>

#include "kits/host/Process.h"
#include "net/download/RemoteDLManager.h"
#include "tools/downloader/Torrent.h"

namespace Ostra
{

/// Serves all games of one user. It fetches one megabyte a second, less for a while after a game has asked
/// for that, and nothing while one of them plays a match over the network. It talks to no other players, so
/// "peertraffic" is only remembered.
class Downloader
{
public:
    /// False when another one listens.
    bool Listen();

    /// False once there has been no game for a minute.
    bool Update();
    bool IsBusy() const;

    void SayGoodbye();

private:
    using Words = Net::RemoteDLManager::Words;

    struct Game
    {
        Plat::MessagePipe pipe;
        bool allowsTraffic = true;
        std::set<std::string> torrents; // those that it has added
    };

    void Serve(Game& game);
    bool OnGameCommand(Game& game, const Words& words);
    bool OnTorrentCommand(Game& game, const Words& words);
    void SendStatus(Game& game) const;
    void SendVariables(Game& game) const;

    void MovePieces(int64_t now);
    bool IsPaused() const;

    Plat::MessagePipeServer mServer;
    std::list<Game> mGames;
    std::map<std::string, std::unique_ptr<Torrent>> mTorrents; // by the paths of their files
    bool mAllowsPeerTraffic = true;
    int mSlowdown = 1;

    // Microseconds.
    int64_t mThrottleEnd = 0, mNextPiece = 0, mLastGameSeen = 0;
};

}

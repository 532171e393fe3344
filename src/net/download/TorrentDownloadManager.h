#pragma once

#include <span>

#include "net/core/AsyncJob.h"
#include "net/download/DownloadInternal.h"
#include "net/download/RemoteDLManager.h"

namespace Net
{

/// Has the download program fetch what torrents describe, and turns its reports into download events. It also
/// makes that program hold back while the game needs the line. The job never ends.
///
/// Listeners may add and stop downloads, so nothing here holds on to a record across an event.
class DownloadInternal::TorrentDownloadManager final : public AsyncJob
{
public:
    explicit TorrentDownloadManager(NetworkManager& network);

    bool Step() override;

    /// `path`: of the torrent file. The payload comes to lie beside it.
    void AddDownload(const std::string& url, const std::u16string& path, const std::string& name);
    /// Reports it as failed and forgets it. The program isn't told.
    void Stop(const std::string& name);

    void SetTrafficBlocked(bool isBlocked);
    void SetPeerTraffic(bool isAllowed);
    bool GetDownloadVariables(DownloadVariables& variables) const;
    void ReportCallDelay(const std::string& call, uint32_t milliseconds);

private:
    using Words = std::span<const std::string>;

    struct Download
    {
        enum class State
        {
            Queued,
            Added,
            InProgress,
            Completed,
            Failed
        };

        DownloadInfo info;
        State state = State::Queued;
        unsigned connection = 0; // on which the program has taken it
    };

    /// A command that waits for its answer.
    struct Request
    {
        enum Kind : int
        {
            Add = 0,
            Status = 1
        };

        std::string command;
        Kind kind;
        std::string item; // the download; empty for the status of all
        int64_t deadline; // seconds
        bool isSent;
    };

    bool Send(const std::string& command);
    void Queue(std::string command, Request::Kind kind, const std::string& item, bool isSent);
    void RequestAdd(const DownloadInfo& download);
    void RenewDownloads();
    void RequestStatus(const std::string& item);
    void CheckRequests();
    template<class Predicate> std::vector<Request> TakeRequests(Predicate isTaken);
    std::vector<Request> TakeRequestsOf(Words command);

    void OnMessage(const std::string& message);
    void OnAcknowledged(Words command);
    void OnRefused(Words command);
    void OnStatusEntry(Words entry);
    void SatisfyStatusRequests(const std::string& item);
    void ReadVariables(Words pairs);

    Download* Find(const std::string& name);
    void Fail(const std::string& name);
    void FailUnfinished();
    void PostFailure(const std::string& name, const std::u16string& path);

    NetworkManager& mNetwork;
    RemoteDLManager mRemote;
    std::vector<Download> mDownloads;
    std::vector<Request> mRequests;
    std::optional<DownloadVariables> mVariables;
    unsigned mSteps = 0;

    uint32_t mLastThrottle = 0; // milliseconds
    bool mIsSoftThrottled = false;
};

}

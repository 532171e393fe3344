#include "net/download/TorrentDownloadManager.h"

#include <algorithm>
#include <charconv>

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/core/NetworkManager.h"
#include "net/core/PostEventAsync.h"

namespace Net
{

using Torrents = DownloadInternal::TorrentDownloadManager;

namespace
{
constexpr const char* GameName = "Halvorn";
constexpr size_t EntryWords = 8; // name, unused, status, bytes done, bytes in all, three unused

template<class Number> std::optional<Number> ReadDecimal(const std::string& word)
{
    Number number = 0;
    const bool isNumber = std::from_chars(word.data(), word.data() + word.size(), number).ec == std::errc();
    return isNumber ? std::optional(number) : std::nullopt;
}

/// With its separator.
std::string GetFolderOf(const std::u16string& path)
{
    return ToUtf8(path.substr(0, path.find_last_of(u"/\\") + 1));
}
}

Torrents::TorrentDownloadManager(NetworkManager& network)
    : AsyncJob("DownloadInternal::TorrentDownloadManager"), mNetwork(network),
      mRemote({network.GetSettings().downloadProgram, GameName, network.GetSettings().language,
               NetworkManager::ServiceMajor},
              [this](const std::string& message) { OnMessage(message); })
{}

bool Torrents::Step()
{
    constexpr unsigned stepsBetweenChecks = 100;
    if (!mRemote.IsStopped())
    {
        std::string call;
        uint32_t age = 0;
        mNetwork.GetLongestPendingCall(call, age);
        ReportCallDelay(call, age);
        if (!mRemote.Poll())
        {
            mRemote.EnsureConnected();
        }
        RenewDownloads();
    }
    if (mRemote.IsStopped())
    {
        FailUnfinished();
    }
    else if (++mSteps % stepsBetweenChecks == 0)
    {
        CheckRequests();
        if (!mDownloads.empty())
        {
            RequestStatus({});
        }
    }
    return true;
}

// Downloads -------------------------------------------------------------------------------------------------

void Torrents::AddDownload(const std::string& url, const std::u16string& path, const std::string& name)
{
    if (mRemote.GetSettings().program.empty() || name.empty() ||
        (name + GetFolderOf(path)).find('"') != name.npos)
    {
        return PostFailure(name, path);
    }
    if (mRemote.IsStopped())
    {
        mDownloads.clear();
        mRequests.clear();
        mRemote.Restart();
    }
    // The program is still at one that is under way; one that has ended has to be asked for again.
    std::erase_if(mDownloads, [&](const Download& download) {
        return download.info.name == name && download.state >= Download::State::Completed;
    });
    if (Download* known = Find(name))
    {
        known->state = Download::State::Added;
        known->connection = mRemote.CountConnections();
        return RequestStatus(name);
    }
    mDownloads.push_back({{name, url, path, 0, 0}});
    RequestAdd(mDownloads.back().info);
}

/// A program that was started anew would never speak of the downloads of the last one.
void Torrents::RenewDownloads()
{
    for (Download& download : mDownloads)
    {
        const bool isTaken =
            download.state > Download::State::Queued && download.state < Download::State::Completed;
        if (isTaken && download.connection != mRemote.CountConnections())
        {
            download.state = Download::State::Queued;
            RequestAdd(download.info);
        }
    }
}

void Torrents::Stop(const std::string& name)
{
    if (const Download* download = Find(name))
    {
        if (download->state < Download::State::Completed)
        {
            PostFailure(name, download->info.path);
        }
        mDownloads.erase(mDownloads.begin() + (download - mDownloads.data()));
    }
}

Torrents::Download* Torrents::Find(const std::string& name)
{
    const auto found = std::ranges::find_if(
        mDownloads, [&](const Download& download) { return download.info.name == name; });
    return found == mDownloads.end() ? nullptr : &*found;
}

/// A download has one outcome: nothing for one that has ended or was stopped.
void Torrents::Fail(const std::string& name)
{
    if (Download* download = Find(name); download && download->state < Download::State::Completed)
    {
        download->state = Download::State::Failed;
        DispatchEvent(DownloadCompleteEvent(download->info, DownloadCompleteEvent::Result::Failed));
    }
}

void Torrents::FailUnfinished()
{
    for (const Download& download : std::vector(mDownloads))
    {
        Fail(download.info.name);
    }
}

void Torrents::PostFailure(const std::string& name, const std::u16string& path)
{
    mNetwork.GetOnlineDriver().StartDynamicOwned(
        std::make_unique<PostEventAsync>(std::make_unique<DownloadCompleteEvent>(
            DownloadInfo{name, {}, path, 0, 0}, DownloadCompleteEvent::Result::Failed)));
}

// Settings --------------------------------------------------------------------------------------------------

void Torrents::SetTrafficBlocked(bool isBlocked)
{
    if (!mRemote.SetTrafficAllowed(!isBlocked))
    {
        mRemote.EnsureConnected();
    }
}

void Torrents::SetPeerTraffic(bool isAllowed)
{
    if (!mRemote.SendGameCommand(isAllowed ? "set peertraffic 1" : "set peertraffic 0"))
    {
        mRemote.EnsureConnected();
    }
}

bool Torrents::GetDownloadVariables(DownloadVariables& variables) const
{
    variables = mVariables.value_or(variables);
    return mVariables.has_value();
}

void Torrents::ReportCallDelay(const std::string& call, uint32_t milliseconds)
{
    constexpr uint32_t slow = 800, verySlow = 2000, betweenRequests = 4000; // milliseconds
    if (milliseconds <= slow || call == "CredentialsChangeAsync")           // that one is slow on any line
    {
        return;
    }
    const bool isSoft = milliseconds <= verySlow;
    const uint32_t now = GetElapsedMilliseconds();
    if (now - mLastThrottle < betweenRequests && isSoft == mIsSoftThrottled)
    {
        return;
    }
    dbTimeStampedTracefAux(isSoft ? "Requesting Ostra Downloader soft throttle call [%s] has time %u"
                                  : "Requesting Ostra Downloader hard throttle call [%s] has time %u",
                           call, milliseconds);
    mRemote.SendGameCommand(isSoft ? "softthrottle" : "hardthrottle");
    mIsSoftThrottled = isSoft;
    mLastThrottle = now;
}

// Requests --------------------------------------------------------------------------------------------------

bool Torrents::Send(const std::string& command)
{
    const bool isSent = mRemote.SendMessage(command);
    if (!isSent)
    {
        mRemote.EnsureConnected();
    }
    return isSent;
}

void Torrents::Queue(std::string command, Request::Kind kind, const std::string& item, bool isSent)
{
    constexpr int64_t patienceSeconds = 5;
    mRequests.push_back({std::move(command), kind, item, GetSteadySeconds() + patienceSeconds, isSent});
}

void Torrents::RequestAdd(const DownloadInfo& download)
{
    const std::string command = Fault::Format("torrent \"%s\" add \"%s\" %s patch \"%s\"", download.name,
                                              download.name, GameName, GetFolderOf(download.path));
    Queue(command, Request::Add, download.name, Send(command));
}

void Torrents::RequestStatus(const std::string& item)
{
    if (const std::string command = "all getstatus"; Send(command))
    {
        Queue(command, Request::Status, item, true);
    }
}

template<class Predicate> std::vector<Torrents::Request> Torrents::TakeRequests(Predicate isTaken)
{
    std::vector<Request> taken;
    std::ranges::copy_if(mRequests, std::back_inserter(taken), isTaken);
    std::erase_if(mRequests, isTaken);
    return taken;
}

std::vector<Torrents::Request> Torrents::TakeRequestsOf(Words command)
{
    return TakeRequests([=](const Request& request) {
        return std::ranges::equal(RemoteDLManager::Split(request.command), command);
    });
}

void Torrents::CheckRequests()
{
    const int64_t now = GetSteadySeconds();
    for (const Request& late : TakeRequests([=](const Request& request) { return now > request.deadline; }))
    {
        dbTimeStampedTracefAux("Request type [%d] waiting for [%d] on item [%s] has timed out",
                               int(late.kind), int(late.kind), late.item);
        if (!late.item.empty())
        {
            dbTimeStampedTracefAux("Failing [%ws]", late.item);
            Fail(late.item);
        }
    }
    for (Request& request : mRequests)
    {
        if (!request.isSent)
        {
            dbTimeStampedTracefAux("Resending [%ws]", request.command);
            if (!(request.isSent = Send(request.command)))
            {
                return;
            }
        }
    }
}

// Answers ---------------------------------------------------------------------------------------------------

void Torrents::OnMessage(const std::string& message)
{
    dbTimeStampedTracefAux("Got dlman msg [%ws]", message);
    const RemoteDLManager::Words split = RemoteDLManager::Split(message);
    const Words words = split;
    if (words.size() < 2)
    {
        return;
    }
    const auto is = [=](size_t index, const char* keyword) { return StrEqualNoCase(words[index], keyword); };
    if (is(0, "all") && is(1, "status"))
    {
        for (Words rest = words.subspan(2); rest.size() >= EntryWords; rest = rest.subspan(EntryWords))
        {
            OnStatusEntry(rest);
        }
        SatisfyStatusRequests({});
    }
    else if (is(0, "torrent"))
    {
        if (words.size() > EntryWords)
        {
            OnStatusEntry(words.subspan(1));
        }
        else
        {
            dbTimeStampedTracefAux("Non-conformant status report.");
        }
    }
    else if (is(0, "ack"))
    {
        OnAcknowledged(words.subspan(1));
    }
    else if (is(0, "requestfailed"))
    {
        OnRefused(words.subspan(2));
    }
    else if (is(0, "dlmanager") && is(1, "shutdown"))
    {
        mRemote.Stop();
    }
    else if (is(0, "dlmanager") && is(1, "version"))
    {
        ReadVariables(words.subspan(std::min<size_t>(3, words.size())));
    }
}

void Torrents::OnAcknowledged(Words command)
{
    for (const Request& request : TakeRequestsOf(command))
    {
        if (request.kind != Request::Add)
        {
            continue;
        }
        dbTimeStampedTracefAux("Torrent [%s] has started.\n", request.item);
        if (Download* download = Find(request.item); download && download->state == Download::State::Queued)
        {
            download->state = Download::State::Added;
            download->connection = mRemote.CountConnections();
            RequestStatus(request.item);
        }
    }
}

void Torrents::OnRefused(Words command)
{
    for (const Request& request : TakeRequestsOf(command))
    {
        if (request.kind == Request::Add)
        {
            dbTimeStampedTracefAux("Torrent [%s] has failed to start.\n", request.item);
        }
        else
        {
            dbTimeStampedTracefAux("getstatus has failed we're in trouble.\n");
        }
        Fail(request.item);
    }
}

void Torrents::SatisfyStatusRequests(const std::string& item)
{
    const auto isSatisfied = [&](const Request& request) {
        return request.kind == Request::Status && request.item == item;
    };
    for (const Request& request : TakeRequests(isSatisfied))
    {
        dbTimeStampedTracefAux("Status request satisfied for torrent [%s].", request.item);
    }
}

void Torrents::OnStatusEntry(Words entry)
{
    using State = Download::State;
    const std::string& name = entry[0];
    const auto statusIs = [=](const char* word) { return StrEqualNoCase(entry[2], word); };
    SatisfyStatusRequests(name);
    Download* download = Find(name);
    if (!download || download->state == State::Failed)
    {
        return;
    }
    if (download->state == State::Completed)
    {
        return dbTimeStampedTracefAux("Torrent [%s] reported status after completing.", name);
    }
    if (statusIs("error")) // whatever the numbers say
    {
        return Fail(name);
    }
    download->connection = mRemote.CountConnections();
    if (std::exchange(download->state, State::InProgress) != State::InProgress && statusIs("paused"))
    {
        Send("torrent " + name + " resume");
    }

    DownloadInfo info = download->info;
    info.done = ReadDecimal<uint32_t>(entry[3]).value_or(0);
    info.total = ReadDecimal<uint32_t>(entry[4]).value_or(0);
    if (info.total != 0 && info.done == info.total && !statusIs("checking") && !statusIs("downloading"))
    {
        dbTimeStampedTracefAux("Torrent [%s] has completed.", name);
        download->state = State::Completed;
        DispatchEvent(DownloadCompleteEvent(info, DownloadCompleteEvent::Result::Complete));
    }
    else if (info.total != 0 && (statusIs("downloading") || statusIs("connectingToTracker")))
    {
        dbTimeStampedTracefAux("Torrent [%s] has progress %d/%d.", name, info.done, info.total);
        DispatchEvent(DownloadProgressEvent(info));
    }
}

void Torrents::ReadVariables(Words pairs)
{
    constexpr int32_t unset = -1;
    std::optional<int32_t> peerTraffic, uploadLimit, seedRatio;
    for (; pairs.size() >= 2; pairs = pairs.subspan(2))
    {
        const std::optional<int32_t> value = ReadDecimal<int32_t>(pairs[1]);
        if (StrEqualNoCase(pairs[0], "peertraffic"))
        {
            peerTraffic = value.value_or(0);
        }
        else if (StrEqualNoCase(pairs[0], "uploadlimit"))
        {
            uploadLimit = value;
        }
        else if (StrEqualNoCase(pairs[0], "seedratio") && (value == unset || value > 0))
        {
            seedRatio = value;
        }
    }
    mVariables = {peerTraffic > 0, uploadLimit.value_or(unset), seedRatio.value_or(unset)};
    DispatchEvent(DownloadVariablesEvent(peerTraffic && uploadLimit && seedRatio, *mVariables));
}

}

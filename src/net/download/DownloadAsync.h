#pragma once

#include <functional>
#include <memory>

#include "kits/host/HostLookup.h"
#include "kits/host/Sockets.h"
#include "net/core/AsyncJob.h"
#include "net/core/FileAccessor.h"
#include "net/download/Http.h"
#include "net/download/ResumeRecord.h"
#include "net/features/DownloadInterface.h"

namespace Net
{

/// Whether it ends in ".torrent", in any case, and has something before that.
bool IsTorrentName(std::string_view name);
/// The name of what the torrent describes. Any other name stays as it is.
std::string GetPayloadName(std::string_view name);

/// Fetches one file, from where an earlier attempt has ended, and checks it. No step waits for the server,
/// and each moves one piece. Unless the job is deleted before, it ends in a DownloadCompleteEvent, which
/// succeeds only for a file whose every byte has gone into the expected checksum.
class DownloadAsync final : public AsyncJob
{
public:
    static constexpr const char* Name = "DownloadAsync";
    static constexpr size_t PieceSize = 8192, ChecksumPieceSize = 131072; // bytes

    struct Request
    {
        std::string url, name;
        int64_t size = 0;
        uint32_t checksum = 0; // ComputeChecksum of each piece, all joined by exclusive or
        bool restart = false;  // what is on the disk doesn't count
    };

    using TorrentHandler = std::function<void(const DownloadInfo&)>;

    /// With a handler, a torrent reports no progress and is handed to it instead of being reported complete.
    DownloadAsync(Request request, std::unique_ptr<FileAccessor> files, TorrentHandler onTorrent = {});
    /// Keeps what has arrived.
    ~DownloadAsync() override;

    bool Step() override;

    /// The next steps end the job. A file that is complete is still checked.
    void RequestShutdown() { mIsShutdownRequested = true; }

    const std::string& GetTargetName() const { return mRequest.name; }

    static uint32_t ComputeChecksum(std::span<const uint8_t> piece);

private:
    using Result = DownloadCompleteEvent::Result;

    /// In their order; whatever ends the transfer leads to ShuttingDown.
    enum class State
    {
        Initializing,
        Initialized,
        Connecting,
        Connected,
        SendingHTTPGetRequest,
        ReceivingData,
        ShuttingDown,
        Verifying,
        Done
    };

    struct Readiness
    {
        bool canRead = false, canWrite = false, hasFailed = false;
    };

    Readiness Poll();
    void StateTransition(State next);
    /// Writes the line into the log and shuts down.
    template<class... Arguments> void Abort(const char* format, const Arguments&... arguments);

    void StateInitializing();
    bool LoadResumeFile();
    void Initialize();
    void StateInitialized();
    void StateConnecting(Readiness socket);
    void StateConnected(Readiness socket);
    void StateSendingHTTPGetRequest(Readiness socket);
    void ExtractHTTPResponseHeader();
    void StateReceivingData(Readiness socket);
    void StateShuttingDown();

    void WriteBlockToBuffer(std::span<const uint8_t> bytes);
    bool WriteBlockToFile();
    void SaveResumeFile();

    void VerifyDownload();
    void DiscardFile();
    void Finish(Result result);

    std::string GetResumeName() const { return mRequest.name + ".resume"; }
    DownloadInfo Describe(int64_t total, int64_t done) const;

    const Request mRequest;
    const std::unique_ptr<FileAccessor> mFiles;
    const TorrentHandler mOnTorrent; // empty for other files
    std::u16string mPath;
    ResumeRecord mRecord;

    State mState = State::Initializing;
    bool mIsShutdownRequested = false;

    HttpServer mServer;
    std::optional<sock::HostLookup> mLookup;
    sock::Address mAddress;
    sock::Socket mSocket = sock::kNone;
    int64_t mLastActivity = 0; // seconds
    std::string mUnsent, mHeader;

    int64_t mBytesToCome = 0;
    ByteVector mBuffer;     // belongs at the record's position
    int64_t mLastFlush = 0; // seconds

    int64_t mChecksumPosition = 0;
    uint32_t mChecksum = 0;
};

}

#include "net/download/DownloadAsync.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/System.h"
#include "net/core/Clock.h"
#include "net/core/Listener.h"

namespace Net
{

namespace
{
using FileMode = FileAccessor::Mode;

constexpr std::string_view TorrentSuffix = ".torrent";
constexpr size_t MaxHeaderSize = 8192, MaxBufferSize = 16 << 20;
constexpr int64_t ResumeOverlap = 8912; // bytes: the end of an interrupted file is not trusted
constexpr int64_t FlushSeconds = 1;     // no more than this is lost when the program is killed
constexpr int64_t PatienceSeconds = 30; // with a server that says nothing

bool WouldBlock()
{
    constexpr int wouldBlock = 10035;
    return sock::LastError() == wouldBlock;
}
}

bool IsTorrentName(std::string_view name)
{
    return name.size() > TorrentSuffix.size() &&
           StrEqualNoCase(name.substr(name.size() - TorrentSuffix.size()), TorrentSuffix);
}

std::string GetPayloadName(std::string_view name)
{
    return std::string(name.substr(0, name.size() - (IsTorrentName(name) ? TorrentSuffix.size() : 0)));
}

DownloadAsync::DownloadAsync(Request request, std::unique_ptr<FileAccessor> files, TorrentHandler onTorrent)
    : AsyncJob(Name), mRequest(std::move(request)), mFiles(std::move(files)),
      mOnTorrent(IsTorrentName(mRequest.name) ? std::move(onTorrent) : nullptr)
{
    Assert(mFiles);
}

DownloadAsync::~DownloadAsync()
{
    if (mState > State::Initializing && mState <= State::ShuttingDown)
    {
        StateShuttingDown();
    }
}

bool DownloadAsync::Step()
{
    const Readiness socket = Poll();
    switch (mState)
    {
    case State::Initializing:
        StateInitializing();
        break;
    case State::Initialized:
        StateInitialized();
        break;
    case State::Connecting:
        StateConnecting(socket);
        break;
    case State::Connected:
        StateConnected(socket);
        break;
    case State::SendingHTTPGetRequest:
        StateSendingHTTPGetRequest(socket);
        break;
    case State::ReceivingData:
        StateReceivingData(socket);
        break;
    case State::ShuttingDown:
        StateShuttingDown();
        break;
    case State::Verifying:
        VerifyDownload();
        break;
    case State::Done:
        break;
    }
    return mState != State::Done;
}

/// Also ends a transfer that is cancelled or has fallen silent.
DownloadAsync::Readiness DownloadAsync::Poll()
{
    Readiness socket;
    if (mSocket == sock::kNone || mState == State::ShuttingDown)
    {
        return socket;
    }
    sock::Poll(mSocket, socket.canRead, socket.canWrite, socket.hasFailed);
    if (mIsShutdownRequested)
    {
        StateTransition(State::ShuttingDown);
    }
    else if (socket.canRead)
    {
        mLastActivity = GetSteadySeconds();
    }
    else if (GetSteadySeconds() - mLastActivity > PatienceSeconds)
    {
        Abort("DownloadAsync - error, nothing has come from [%s] for %d seconds.", mServer.host,
              PatienceSeconds);
    }
    return socket;
}

void DownloadAsync::StateTransition(State next)
{
    Assert(next > mState);
    mState = next;
}

template<class... Arguments> void DownloadAsync::Abort(const char* format, const Arguments&... arguments)
{
    dbTimeStampedTracefAux(format, arguments...);
    StateTransition(State::ShuttingDown);
}

// Beginning -------------------------------------------------------------------------------------------------

void DownloadAsync::StateInitializing()
{
    if (mRequest.size <= 0 || !LoadResumeFile())
    {
        Finish(Result::Failed);
    }
    else if (mRecord.position == mRecord.completeSize)
    {
        Abort("DownloadAsync::StateInitializing - download already complete, terminating");
    }
    else if (!mFiles->IsSpaceAvailable(mRecord.completeSize - mRecord.position))
    {
        dbTimeStampedTracefAux("DownloadAsync::StateInitializing - insufficient disk space, terminating");
        Finish(Result::DiskFull);
    }
    else
    {
        Initialize();
    }
}

/// Sets the record to where the transfer begins. False when the target can't be written.
bool DownloadAsync::LoadResumeFile()
{
    ByteVector stored;
    if (mFiles->Open(GetResumeName(), FileMode::Read))
    {
        mFiles->Read(stored, std::min<int64_t>(mFiles->GetSize(), ResumeRecord::Size));
    }
    mRecord = {mRequest.size, mRequest.checksum, 0, 1, mRequest.url};
    if (!mFiles->Open(mRequest.name, FileMode::Append))
    {
        return false;
    }
    const int64_t onDisk = mFiles->Tell();
    mFiles->GetPath(mPath);
    mFiles->Close();

    int64_t good = onDisk <= mRequest.size ? onDisk : 0;
    if (stored.empty())
    {
        if (good == onDisk)
        {
            dbTimeStampedTracefAux("DownloadAsync::LoadResumeFile - found file with no resume "
                                   "file, current size is %I64d.",
                                   onDisk);
        }
        else
        {
            dbTimeStampedTracefAux("DownloadAsync::LoadResumeFile - found file with no resume "
                                   "file, size greater than expecting, resuming at offset 0");
        }
    }
    else if (const auto last = ResumeRecord::FromBytes(std::move(stored));
             StrEqualNoCase(last.url, mRequest.url) && last.completeSize == mRequest.size &&
             last.checksum == mRequest.checksum)
    {
        good = std::clamp<int64_t>(last.position, 0, good);
        mRecord.startCount += last.startCount;
    }
    else
    {
        dbTimeStampedTracefAux("DownloadAsync::LoadResumeFile - error, requested URL, complete size and/or "
                               "checksum do notmatch corresponding value in resume file.");
        good = 0;
    }

    if (!mRequest.restart)
    {
        mRecord.position = good == mRequest.size ? good : std::max<int64_t>(good - ResumeOverlap, 0);
    }
    dbTimeStampedTracefAux(
        "DownloadAsync::LoadResumeFile - info, partial download found, resume position [%I64d].",
        mRecord.position);
    // The tail of a longer file must not stay behind the new content.
    return mRecord.position > 0 || (mFiles->Open(mRequest.name, FileMode::Replace) && mFiles->Close());
}

void DownloadAsync::Initialize()
{
    const std::optional<HttpServer> server = HttpServer::FromUrl(mRequest.url);
    if (!server)
    {
        return Abort("DownloadAsync::Initialize - error, the URL is not of the form http://host/path.");
    }
    mServer = *server;
    dbTimeStampedTracefAux("DownloadAsync::Initialize - info, initializing HTTP download session, URL= [%s], "
                           "starting position= [%d].",
                           mRequest.url, mRecord.position);

    int low = 0, high = 0;
    sock::Startup(low, high);
    mLookup.emplace(mServer.host);
    StateTransition(State::Initialized);
}

// Asking ----------------------------------------------------------------------------------------------------

void DownloadAsync::StateInitialized()
{
    if (mIsShutdownRequested)
    {
        return Abort("DownloadAsync::StateInitialized - shutdown requested during initialization");
    }
    if (!mLookup->IsDone())
    {
        return;
    }
    const std::optional<uint32_t> ip = mLookup->GetIp();
    if (!ip)
    {
        return Abort("DownloadAsync::Initialize - error, unable to resolve host [%s].", mServer.host);
    }
    mAddress = {*ip, mServer.port};
    dbTimeStampedTracefAux("DownloadAsync - HTTP host name= [%s] resolved to [%s].", mServer.host,
                           sock::ToText(mAddress.ip));
    dbTimeStampedTracefAux("DownloadAsync::StateInitialized - info, connecting to [%s], port [%d].",
                           sock::ToText(mAddress.ip), mAddress.port);
    mLastActivity = GetSteadySeconds();
    mSocket = sock::Create(true);
    if (mSocket == sock::kNone || !sock::SetReuse(mSocket) || !sock::SetNonBlocking(mSocket) ||
        (sock::Connect(mSocket, mAddress) != 0 && !WouldBlock()))
    {
        return Abort("DownloadAsync::StateInitialized - connect failure %d", sock::LastError());
    }
    StateTransition(State::Connecting);
}

void DownloadAsync::StateConnecting(Readiness socket)
{
    if (socket.hasFailed)
    {
        Abort("DownloadAsync::StateConnecting - error state on socket");
    }
    else if (socket.canWrite)
    {
        mUnsent = mServer.FormatRequest(mRequest.url, mRecord.position);
        dbTimeStampedTracefAux(
            "DownloadAsync::StateConnected - info, connected to [%s], sending HTTP GET request [%s].",
            mServer.host, mUnsent);
        StateTransition(State::Connected);
    }
}

void DownloadAsync::StateConnected(Readiness socket)
{
    if (socket.canWrite)
    {
        const int sent = sock::Send(mSocket, mUnsent.data(), int(mUnsent.size()));
        if (sent <= 0 && !WouldBlock())
        {
            return Abort("DownloadAsync::StateConnected - written returned 0 bytes (failure).");
        }
        if (mUnsent.erase(0, size_t(std::max(sent, 0))).empty())
        {
            StateTransition(State::SendingHTTPGetRequest);
        }
    }
    else if (socket.canRead)
    {
        Abort("DownloadAsync::StateConnected - unexpected read state on socket, unexpected data from HTTP "
              "server.");
    }
    else if (socket.hasFailed)
    {
        Abort("DownloadAsync::StateConnected - error state on socket, unexpected data from HTTP server.");
    }
}

void DownloadAsync::StateSendingHTTPGetRequest(Readiness socket)
{
    if (!socket.canRead)
    {
        if (socket.hasFailed)
        {
            Abort("DownloadAsync::StateSendingHTTPGetRequest - error state on socket");
        }
        return;
    }
    char piece[MaxHeaderSize];
    const int count = sock::Receive(mSocket, piece, int(MaxHeaderSize - mHeader.size()));
    if (count > 0)
    {
        mHeader.append(piece, size_t(count));
        ExtractHTTPResponseHeader();
    }
    else if (count == 0)
    {
        Abort("DownloadAsync::StateSendingHTTPGetRequest - error, HTTP server connection closed.");
    }
    else if (!WouldBlock())
    {
        Abort("DownloadAsync::StateSendingHTTPGetRequest - error, server socket error, errno= [%d].",
              sock::LastError());
    }
}

/// When all of it has come. What follows it is the beginning of the body.
void DownloadAsync::ExtractHTTPResponseHeader()
{
    constexpr std::string_view separator = "\r\n\r\n";
    const size_t end = mHeader.find(separator);
    if (end == mHeader.npos && mHeader.size() < MaxHeaderSize)
    {
        return;
    }
    const auto response =
        end == mHeader.npos ? std::nullopt : HttpResponse::ParseHeader(mHeader.substr(0, end));
    if (response)
    {
        dbTimeStampedTracefAux(
            "DownloadAsync::StateSendingHTTPGetRequest - info, HTTP server response, status= "
            "[%d], content length= [%d] bytes, full size= [%d] bytes, support ranges= [%s].",
            response->status, response->contentLength, response->fullSize,
            response->supportsRanges ? "yes" : "no");
    }
    const bool isPartial = response && response->status == HttpResponse::Partial;
    const int64_t start = isPartial ? response->rangeStart : 0;
    // A range that begins behind what is on the disk would leave a gap.
    if (!response || (response->status != HttpResponse::Whole && !isPartial) || start > mRecord.position ||
        response->contentLength == 0 || start + response->contentLength > response->fullSize)
    {
        return Abort("DownloadAsync::StateConnected - ExtractHTTPResponseHeader failure.");
    }

    mRecord.position = start;
    mRecord.completeSize = response->fullSize;
    mBytesToCome = response->contentLength;
    mLastFlush = GetSteadySeconds();
    StateTransition(State::ReceivingData);
    WriteBlockToBuffer(ByteVector(mHeader.begin() + ptrdiff_t(end + separator.size()), mHeader.end()));
}

// Receiving -------------------------------------------------------------------------------------------------

void DownloadAsync::StateReceivingData(Readiness socket)
{
    if (!socket.canRead && !socket.hasFailed)
    {
        return WriteBlockToBuffer({});
    }
    uint8_t piece[PieceSize];
    const int count = sock::Receive(mSocket, piece, int(sizeof piece));
    if (count > 0)
    {
        WriteBlockToBuffer({piece, size_t(count)});
    }
    else if (count == 0)
    {
        Abort("DownloadAsync - server connection closed, file position= [%I64d].",
              mRecord.position + std::ssize(mBuffer));
    }
    else if (!WouldBlock())
    {
        Abort("DownloadAsync - socket error, errno= [%d].", sock::LastError());
    }
}

/// Takes no more than the server has announced.
void DownloadAsync::WriteBlockToBuffer(std::span<const uint8_t> bytes)
{
    bytes = bytes.first(size_t(std::min(mBytesToCome, std::ssize(bytes))));
    mBuffer.insert(mBuffer.end(), bytes.begin(), bytes.end());
    mBytesToCome -= std::ssize(bytes);

    const bool isDue = GetSteadySeconds() - mLastFlush >= FlushSeconds || mBuffer.size() >= MaxBufferSize;
    if (mBytesToCome == 0 || (isDue && !mBuffer.empty() && !WriteBlockToFile()))
    {
        StateTransition(State::ShuttingDown);
    }
    if (!bytes.empty() && !mOnTorrent)
    {
        DispatchEvent(
            DownloadProgressEvent(Describe(mRecord.completeSize, mRecord.position + std::ssize(mBuffer))));
    }
}

/// The record follows the bytes, so that it never promises more than the file has.
bool DownloadAsync::WriteBlockToFile()
{
    const bool isWritten = mBuffer.empty() || (mFiles->Open(mRequest.name, FileMode::Write) &&
                                               mFiles->Seek(FileAccessor::Origin::Start, mRecord.position) &&
                                               mFiles->Write(mBuffer) && mFiles->Close());
    if (isWritten)
    {
        mRecord.position += std::ssize(mBuffer);
    }
    else
    {
        dbTimeStampedTracefAux(
            "DownloadAsync::WriteBlockToFile - error, cannot write to file, perhaps disk is full.");
    }
    mBuffer.clear();
    mLastFlush = GetSteadySeconds();
    SaveResumeFile();
    return isWritten;
}

void DownloadAsync::SaveResumeFile()
{
    if (mFiles->Open(GetResumeName(), FileMode::Replace))
    {
        mFiles->Write(mRecord.ToBytes());
        mFiles->Close();
    }
}

// Ending ----------------------------------------------------------------------------------------------------

void DownloadAsync::StateShuttingDown()
{
    sock::Close(mSocket);
    WriteBlockToFile();
    StateTransition(State::Verifying);
}

uint32_t DownloadAsync::ComputeChecksum(std::span<const uint8_t> piece)
{
    const auto digest = Plat::Md5(piece.data(), piece.size());
    uint32_t first = 0;
    ByteReader(digest).ReadU32(first);
    return first;
}

void DownloadAsync::VerifyDownload()
{
    if (mRecord.position != mRecord.completeSize || !mFiles->Open(mRequest.name, FileMode::Read))
    {
        return Finish(Result::Failed);
    }
    const int64_t size = mFiles->GetSize(), checked = mChecksumPosition;
    ByteVector piece;
    mFiles->Seek(FileAccessor::Origin::Start, checked);
    mChecksumPosition += mFiles->Read(piece, std::min<int64_t>(size - checked, ChecksumPieceSize));
    mFiles->Close();
    if (piece.empty())
    {
        return Finish(Result::Failed);
    }
    mChecksum ^= ComputeChecksum(piece);
    if (!mOnTorrent)
    {
        DispatchEvent(DownloadChecksumProgressEvent(Describe(size, checked)));
    }
    if (mChecksumPosition < size)
    {
        return;
    }
    const bool isIntact = mChecksum == mRequest.checksum && size == mRecord.completeSize;
    if (!isIntact)
    {
        DiscardFile();
    }
    Finish(isIntact ? Result::Complete : Result::WrongChecksum);
}

/// Where files can't be deleted, the record says that nothing of this one is good.
void DownloadAsync::DiscardFile()
{
    mRecord.position = 0;
    const bool isDeleted = mFiles->Delete();
    SaveResumeFile();
    if (isDeleted)
    {
        mFiles->Delete();
    }
}

void DownloadAsync::Finish(Result result)
{
    StateTransition(State::Done);
    const DownloadInfo info = Describe(mRecord.completeSize, mRecord.position);
    if (mOnTorrent && result == Result::Complete)
    {
        mOnTorrent(info);
    }
    else
    {
        DispatchEvent(DownloadCompleteEvent(info, result));
    }
}

DownloadInfo DownloadAsync::Describe(int64_t total, int64_t done) const
{
    return {mRequest.name, mRequest.url, mPath, total, done};
}

}

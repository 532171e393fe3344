#include "tools/downloader/Torrent.h"

#include <sstream>

#include "kits/fault/Format.h"
#include "kits/vault/FilePath.h"
#include "net/download/NetAccessors.h"

namespace Ostra
{

std::unique_ptr<Torrent> Torrent::Open(const std::string& folder, const std::string& name)
{
    constexpr size_t maxFileSize = 4096;
    const bool isNameGood = NetFileAccessor::IsPlainName(name) && Net::IsTorrentName(name);
    const auto file = isNameGood ? FilePath::OpenStream(folder + name, StreamRead) : nullptr;
    if (!file)
    {
        return nullptr;
    }
    std::string text(maxFileSize, 0);
    text.resize(file->Read(text.data(), text.size()));
    std::erase(text, '\r');

    Net::DownloadAsync::Request payload;
    payload.name = Net::GetPayloadName(name);
    std::istringstream lines(text);
    if (!std::getline(lines, payload.url) || !(lines >> payload.size >> payload.checksum) ||
        payload.size <= 0 || payload.size > INT32_MAX)
    {
        return nullptr;
    }
    return std::make_unique<Torrent>(folder, name, std::move(payload));
}

Torrent::Torrent(std::string folder, std::string name, Net::DownloadAsync::Request payload)
    : mFolder(std::move(folder)), mName(std::move(name)), mPayload(std::move(payload))
{
    if (!mPayload.url.starts_with("http://"))
    {
        mSource = FilePath::OpenStream(mPayload.url, StreamRead);
        const bool fits = mSource && int64_t(mSource->GetLength()) == mPayload.size;
        mCopy = fits ? FilePath::OpenStream(mFolder + mPayload.name, StreamWrite) : nullptr;
        mStatus = mCopy ? Status::Downloading : Status::Error;
    }
}

Torrent::~Torrent() = default;

void Torrent::Step()
{
    if (!IsRunning())
    {
        return;
    }
    if (mCopy)
    {
        mStatus = CopyPiece() ? mStatus : Status::Error;
        return;
    }
    if (!mJob) // which finds a copy complete, and only checks it
    {
        mJob = std::make_unique<Net::DownloadAsync>(mPayload,
                                                    std::make_unique<Net::StandardFileAccessor>(mFolder));
    }
    mIsStepping = true;
    if (!mJob->Step())
    {
        mJob.reset();
    }
    mIsStepping = false;
}

bool Torrent::CopyPiece()
{
    char piece[Net::DownloadAsync::PieceSize];
    const size_t count = mSource->Read(piece, sizeof piece);
    if (count == 0 || mCopy->Write(piece, count) != count)
    {
        return false;
    }
    mDone += int64_t(count);
    if (mDone < mPayload.size)
    {
        return true;
    }
    FilePath::RemoveFile(mFolder + mPayload.name + ".resume"); // it would speak of an earlier copy
    return std::exchange(mCopy, nullptr)->Close();
}

void Torrent::OnDownloadEvent(const Net::DownloadEvent& event)
{
    using Result = Net::DownloadCompleteEvent::Result;
    if (!mIsStepping)
    {
        return;
    }
    if (const auto* progress = event.As<Net::DownloadProgressEvent>())
    {
        mDone = progress->info.done;
    }
    else if (event.As<Net::DownloadChecksumProgressEvent>())
    {
        mStatus = Status::Checking;
    }
    else if (const auto* end = event.As<Net::DownloadCompleteEvent>())
    {
        // Servers hang up during a long pause: it tries again for as long as that brings something.
        const bool isWorthRetrying = end->result == Result::Failed && end->info.done > mDoneAtLastFailure;
        mDone = mDoneAtLastFailure = end->info.done;
        mStatus = end->success ? Status::Finished : isWorthRetrying ? Status::Downloading : Status::Error;
    }
}

std::string Torrent::Describe(bool isPaused) const
{
    static constexpr const char* words[] = {"downloading", "checking", "finished", "error"};
    // All bytes under any other word than the first two would tell the game that it may use the file.
    const bool isWaiting = isPaused && mStatus == Status::Downloading && mDone < mPayload.size;
    const int64_t done = mStatus == Status::Finished ? mPayload.size : mStatus == Status::Error ? 0 : mDone;
    return Fault::Format("\"%s\" patch %s %lld %lld 0 0 0", mName, isWaiting ? "paused" : words[int(mStatus)],
                         done, mPayload.size);
}

}

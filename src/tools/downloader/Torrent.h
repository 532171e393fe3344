#pragma once

#include "net/core/Listener.h"
#include "net/download/DownloadAsync.h"

class ByteStream;

namespace Ostra
{

/// One payload on its way into the folder of its torrent file, under that file's name without ".torrent".
///
/// The file is a text of three lines: where the payload is, as an http address or a path; its size; and its
/// checksum, as any download has one. It counts as finished only when that has been checked.
class Torrent final : private Net::DownloadListener
{
public:
    /// Null when the file is missing or no such text, or the name is not plain.
    static std::unique_ptr<Torrent> Open(const std::string& folder, const std::string& name);

    Torrent(std::string folder, std::string name, Net::DownloadAsync::Request payload);
    ~Torrent() override;

    /// Moves one piece of a download.
    void Step();
    bool IsRunning() const { return mStatus == Status::Downloading || mStatus == Status::Checking; }

    /// Its eight words in a status message.
    std::string Describe(bool isPaused) const;

private:
    enum class Status
    {
        Downloading,
        Checking,
        Finished,
        Error
    };

    bool CopyPiece();
    void OnDownloadEvent(const Net::DownloadEvent& event) override;

    const std::string mFolder, mName;
    const Net::DownloadAsync::Request mPayload;
    std::unique_ptr<ByteStream> mSource, mCopy; // while a path is copied
    std::unique_ptr<Net::DownloadAsync> mJob;
    bool mIsStepping = false; // the events that come now are its own
    Status mStatus = Status::Downloading;
    int64_t mDone = 0, mDoneAtLastFailure = 0;
};

}

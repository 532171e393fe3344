#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "net/core/Event.h"

namespace Net
{

class FileAccessor;

struct DownloadInfo
{
    std::string name, url;
    std::u16string path;
    int64_t total = 0, done = 0; // bytes
};

/// The settings of the download program.
struct DownloadVariables
{
    bool allowsPeerTraffic = false;
    int32_t uploadLimit = 0, seedRatio = 0;
};

template<int type> struct DownloadInfoEvent : NumberedEvent<DownloadEvent, type>
{
    explicit DownloadInfoEvent(DownloadInfo told, bool succeeded = true)
        : NumberedEvent<DownloadEvent, type>(succeeded), info(std::move(told))
    {}
    DownloadInfo info;
};
using DownloadProgressEvent = DownloadInfoEvent<0>;
using DownloadChecksumProgressEvent = DownloadInfoEvent<2>;

struct DownloadCompleteEvent : DownloadInfoEvent<1>
{
    enum class Result : uint32_t
    {
        Complete = 0,
        DiskFull = 1,
        Failed = 2,
        WrongChecksum = 3 // the file is deleted
    };

    DownloadCompleteEvent(DownloadInfo told, Result how)
        : DownloadInfoEvent(std::move(told), how == Result::Complete), result(how)
    {}
    Result result;
};

struct DownloadVariablesEvent : NumberedEvent<DownloadEvent, 3>
{
    DownloadVariablesEvent(bool succeeded, DownloadVariables told) : NumberedEvent(succeeded), variables(told)
    {}
    DownloadVariables variables;
};

/// Fetches files over HTTP, going on where an earlier attempt ended. Torrents are handed to the download
/// program.
class DownloadInterface : public NetworkMemoryPool
{
public:
    virtual ~DownloadInterface() = default;

    virtual bool GetDownloads(std::vector<DownloadInfo>& downloads) = 0;

    // The number of the job. `restart`: what is on the disk doesn't count.
    virtual int StartDownload(const std::string& url, const std::string& name, int64_t size,
                              uint32_t checksum, bool restart) = 0;
    virtual int StartDownloadWithAccessor(const std::string& url, const std::string& name, int64_t size,
                                          uint32_t checksum, bool restart,
                                          std::unique_ptr<FileAccessor> accessor) = 0;
    virtual bool CancelDownload(const std::string& name) = 0;

    // The download program.

    /// It is to leave the line to a match.
    virtual void SetTrafficBlocked(bool blocked) = 0;
    virtual void SetPeerTraffic(bool allowed) = 0;
    /// False until it has told them.
    virtual bool GetDownloadVariables(DownloadVariables& variables) = 0;
    virtual void AddTorrentDownload(const std::string& url, const std::u16string& path,
                                    const std::string& name) = 0;
    /// Slow calls to the online service make it hold back.
    virtual void ReportCallDelay(const std::string& job, uint32_t milliseconds) = 0;
};

}

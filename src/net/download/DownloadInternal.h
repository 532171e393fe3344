#pragma once

#include "net/features/DownloadInterface.h"

namespace Net
{

class NetworkManager;

class DownloadInternal final : public DownloadInterface
{
public:
    class TorrentDownloadManager;

    explicit DownloadInternal(NetworkManager& network);
    ~DownloadInternal() override;

    bool GetDownloads(std::vector<DownloadInfo>& downloads) override;
    int StartDownload(const std::string& url, const std::string& name, int64_t size, uint32_t checksum,
                      bool restart) override;
    int StartDownloadWithAccessor(const std::string& url, const std::string& name, int64_t size,
                                  uint32_t checksum, bool restart,
                                  std::unique_ptr<FileAccessor> accessor) override;
    bool CancelDownload(const std::string& name) override;

    void SetTrafficBlocked(bool blocked) override;
    void SetPeerTraffic(bool allowed) override;
    bool GetDownloadVariables(DownloadVariables& variables) override;
    void AddTorrentDownload(const std::string& url, const std::u16string& path,
                            const std::string& name) override;
    void ReportCallDelay(const std::string& job, uint32_t milliseconds) override;

private:
    NetworkManager& mNetwork;
    std::unique_ptr<TorrentDownloadManager> mTorrents;
};

}

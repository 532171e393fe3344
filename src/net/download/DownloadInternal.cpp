#include "net/download/DownloadInternal.h"

#include "net/core/NetworkManager.h"
#include "net/download/DownloadAsync.h"
#include "net/download/TorrentDownloadManager.h"

namespace Net
{

DownloadInternal::DownloadInternal(NetworkManager& network)
    : mNetwork(network), mTorrents(std::make_unique<TorrentDownloadManager>(network))
{
    if (!network.GetSettings().downloadProgram.empty())
    {
        network.GetFeatureDriver().StartJob(mTorrents.get());
    }
}

DownloadInternal::~DownloadInternal() = default;

bool DownloadInternal::GetDownloads(std::vector<DownloadInfo>& downloads)
{
    downloads.clear();
    return true;
}

int DownloadInternal::StartDownload(const std::string& url, const std::string& name, int64_t size,
                                    uint32_t checksum, bool restart)
{
    return StartDownloadWithAccessor(url, name, size, checksum, restart,
                                     std::make_unique<StandardFileAccessor>());
}

int DownloadInternal::StartDownloadWithAccessor(const std::string& url, const std::string& name, int64_t size,
                                                uint32_t checksum, bool restart,
                                                std::unique_ptr<FileAccessor> accessor)
{
    return mNetwork.GetOnlineDriver().StartDynamicOwned(
        std::make_unique<DownloadAsync>(DownloadAsync::Request{url, name, size, checksum, restart},
                                        std::move(accessor), [this](const DownloadInfo& torrent) {
                                            AddTorrentDownload(torrent.url, torrent.path, torrent.name);
                                        }));
}

bool DownloadInternal::CancelDownload(const std::string& name)
{
    mTorrents->Stop(name);
    for (AsyncJob* job : mNetwork.GetOnlineDriver().FindJobsByName(DownloadAsync::Name))
    {
        if (auto& download = static_cast<DownloadAsync&>(*job); download.GetTargetName() == name)
        {
            download.RequestShutdown();
        }
    }
    return true;
}

void DownloadInternal::SetTrafficBlocked(bool blocked)
{
    mTorrents->SetTrafficBlocked(blocked);
}

void DownloadInternal::SetPeerTraffic(bool allowed)
{
    mTorrents->SetPeerTraffic(allowed);
}

bool DownloadInternal::GetDownloadVariables(DownloadVariables& variables)
{
    return mTorrents->GetDownloadVariables(variables);
}

void DownloadInternal::AddTorrentDownload(const std::string& url, const std::u16string& path,
                                          const std::string& name)
{
    mTorrents->AddDownload(url, path, name);
}

void DownloadInternal::ReportCallDelay(const std::string& job, uint32_t milliseconds)
{
    mTorrents->ReportCallDelay(job, milliseconds);
}

}

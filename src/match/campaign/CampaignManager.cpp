#include "match/campaign/CampaignManager.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/vault/Archive.h"
#include "kits/vault/Path.h"
#include "world/WorldManager.h"

namespace
{
constexpr const char* DataAlias = "DATA:";
constexpr const char* folder = "\\SCENARIOS\\SP\\";

std::unique_ptr<CampaignManager>& TheManager()
{
    static std::unique_ptr<CampaignManager> manager;
    return manager;
}

std::string MakeCampaignPath(std::string_view name, std::string_view extension)
{
    std::string path;
    fs::MakePath(path, DataAlias, folder, name, extension);
    return path;
}

/// Campaigns that were added to the game come first, then the game's own in the order of their release.
int GetRank(const CampaignDesc& campaign)
{
    constexpr std::string_view ranked[] = {"hvn",  "kyv2", "kyv1", "dlc1", "dlc2",
                                           "dlc3", "dlc4", "dlc5", "dlc6"};
    const auto found = std::find_if(std::begin(ranked), std::end(ranked),
                                    [&](std::string_view key) { return StrEqualNoCase(key, campaign.key); });
    return found == std::end(ranked) ? 0 : int(found - ranked) + 1;
}

bool CampaignLess(const CampaignDesc& a, const CampaignDesc& b)
{
    const int rankA = GetRank(a), rankB = GetRank(b);
    return rankA != rankB ? rankA < rankB : Crt::StrICmp(a.key, b.key) < 0;
}

[[noreturn]] void FailPack(const Archive& pack)
{
    dbFatal(__FILE__, __LINE__, "GAME -- Error, could not get scenario Pack '%s'", pack.GetUIName());
}
}

void CampaignManager::Create()
{
    TheManager() = std::make_unique<CampaignManager>();
}

void CampaignManager::Destroy()
{
    TheManager().reset();
}

CampaignManager* CampaignManager::Get()
{
    return TheManager().get();
}

void CampaignManager::LoadCampaigns()
{
    AssertMainThread();
    if (mIsLoaded)
    {
        return;
    }
    mIsLoaded = true;
    LoadLooseFiles();
    for (size_t i = 0; i < WorldManager::Get()->GetScenarioPackList().size(); ++i)
    {
        LoadPack(int(i));
    }
    std::sort(mCampaigns.begin(), mCampaigns.end(), CampaignLess);
}

void CampaignManager::LoadLooseFiles()
{
    for (const std::string& file : FilePath::FindFiles(MakeCampaignPath("*", ".CAMP"), false, 2))
    {
        CampaignDesc campaign;
        if (!LoadCampaignDescription(campaign, file, -1))
        {
            dbTracef("GAME -- Error, Campaign File %s failed to load", file);
        }
        else if (campaign.missions.empty())
        {
            dbTracef("GAME -- Error, Campaign File %s does not contain any mission", file);
        }
        else
        {
            dbTracef("GAME -- Loaded campaign '%s' (%s) with %d missions, [%s]", ToUtf8(campaign.name), file,
                     campaign.GetMissionCount(), campaign.key);
            mCampaigns.push_back(std::move(campaign));
        }
    }
}

/// The pack's files are there for the time of reading only.
void CampaignManager::LoadPack(int packIndex)
{
    const ArchiveID id = WorldManager::Get()->GetScenarioPackList()[size_t(packIndex)];
    const Archive* pack = ArchiveManager::GetArchive(id);
    const Archive::TOC contents = pack ? pack->FindTOCForAlias(DataAlias) : Archive::TOC_end;
    if (contents == Archive::TOC_end)
    {
        return;
    }
    constexpr int aboveAllOthers = 300;
    for (const std::string& name : pack->FileList(contents, std::string(folder) + "*.CAMP"))
    {
        const std::string path = MakeCampaignPath(name, "");
        if (!ArchiveManager::MapArchiveFilePath(id, aboveAllOthers))
        {
            FailPack(*pack);
        }
        CampaignDesc campaign;
        const bool isLoaded = LoadCampaignDescription(campaign, path, packIndex);
        if (!ArchiveManager::UnMapArchiveFilePath(id))
        {
            FailPack(*pack);
        }
        if (isLoaded)
        {
            mCampaigns.push_back(std::move(campaign));
        }
        else
        {
            dbTracef("GAME -- Error, Campaign File %s, failed to load", path);
        }
    }
}

int CampaignManager::GetCampaignCount()
{
    LoadCampaigns();
    return int(mCampaigns.size());
}

const CampaignDesc& CampaignManager::GetCampaign(int index)
{
    LoadCampaigns();
    return mCampaigns.at(size_t(index));
}

const CampaignDesc* CampaignManager::FindCampaignByName(std::string_view key)
{
    LoadCampaigns();
    const auto found = std::find_if(mCampaigns.begin(), mCampaigns.end(), [&](const CampaignDesc& campaign) {
        return StrEqualNoCase(campaign.key, key);
    });
    return found == mCampaigns.end() ? nullptr : &*found;
}

const CampaignDesc* CampaignManager::FindCampaignByHash(uint32_t keyHash)
{
    LoadCampaigns();
    const auto found = std::find_if(mCampaigns.begin(), mCampaigns.end(), [&](const CampaignDesc& campaign) {
        return campaign.GetKeyHash() == keyHash;
    });
    return found == mCampaigns.end() ? nullptr : &*found;
}

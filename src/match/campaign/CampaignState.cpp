#include "match/campaign/CampaignState.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/world/PropertyBags.h"
#include "match/campaign/CampaignManager.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "world/UnwrittenFiles.h"
#include "world/WorldManager.h"

namespace
{
constexpr const char* campaignsFolder = "Save:Campaigns\\";
constexpr const char* stateFile = "campaignstate.lua";
constexpr const char* CampaignAlias = "Campaign";
constexpr const char* openFolder = "Campaign:";
constexpr const char* sourceName = "current campaign";

std::unique_ptr<CampaignState>& TheState()
{
    static std::unique_ptr<CampaignState> state;
    return state;
}

std::vector<uint8_t> ToFile(const LuaConfig& config)
{
    RamStream file;
    LuaConfigSave::SaveLua(file, config);
    return file.GetData();
}

bool LoadStateFile(const std::string& folder, LuaConfig& config)
{
    const std::unique_ptr<ByteStream> file = UnwrittenFiles::Get().Open(folder + stateFile);
    return file && LuaConfigSave::LoadLua(config, *file);
}

void SetNames(LuaConfig& config, const CampaignState::Entry& entry)
{
    LCSetWString(config, "statename", entry.stateName);
    LCSetString(config, "campaignid", entry.campaignId);
}

/// The file may be damaged: callers count on from the number.
int GetIndex(const LuaConfig& config, std::string_view name)
{
    constexpr int32_t mostMissions = 10000;
    int32_t index = 0;
    LCGetInt(config, name, index);
    return std::clamp(index, 0, mostMissions);
}
}

void CampaignState::Create(const GameInfo& info)
{
    TheState() = std::make_unique<CampaignState>(info);
}

void CampaignState::Destroy()
{
    TheState().reset();
}

CampaignState* CampaignState::Get()
{
    return TheState().get();
}

CampaignState::CampaignState(const GameInfo& info) : mInfo(info), mInterface(*this, info)
{
    LoadStates();
    Register(this);
}

CampaignState::~CampaignState()
{
    Register(nullptr);
    CloseState();
}

// Started campaigns ---------------------------------------------------------------------------------------

void CampaignState::LoadStates()
{
    CloseState();
    mStates.clear();
    for (const std::string& path : UnwrittenFiles::Get().FindFolders(campaignsFolder))
    {
        Entry entry;
        entry.folder = path + "\\";
        LuaConfig config;
        const bool isState = LoadStateFile(entry.folder, config) &&
                             LCGetWString(config, "statename", entry.stateName) &&
                             LCGetString(config, "campaignid", entry.campaignId);
        CampaignManager* campaigns = CampaignManager::Get();
        if (isState && (!campaigns || campaigns->FindCampaignByName(entry.campaignId)))
        {
            mStates.push_back(std::move(entry));
        }
    }
}

const CampaignState::Entry* CampaignState::GetState(int index) const
{
    return index >= 0 && index < GetStateCount() ? &mStates[size_t(index)] : nullptr;
}

int CampaignState::FindCampaign(std::u16string_view name) const
{
    const auto found = std::find_if(mStates.begin(), mStates.end(),
                                    [&](const Entry& entry) { return entry.stateName == name; });
    return found == mStates.end() ? -1 : int(found - mStates.begin());
}

/// Two states of one campaign don't share a folder.
std::string CampaignState::MakeFolder(std::string_view campaignKey) const
{
    const std::string first = std::string(campaignsFolder).append(campaignKey);
    std::string folder = first + "\\";
    const auto isTaken = [&](const Entry& entry) { return StrEqualNoCase(entry.folder, folder); };
    for (int number = 2; std::any_of(mStates.begin(), mStates.end(), isTaken); ++number)
    {
        folder = Fault::Format("%s %d\\", first, number);
    }
    return folder;
}

int CampaignState::CreateCampaignSave(std::string_view campaignKey, std::u16string_view name)
{
    const bool isFolderName = !campaignKey.empty() && campaignKey.find_first_of("\\/:") == campaignKey.npos &&
                              campaignKey.find_first_not_of('.') != campaignKey.npos;
    if (FindCampaign(name) >= 0 || !isFolderName)
    {
        return -1;
    }
    const Entry entry{std::u16string(name), std::string(campaignKey), MakeFolder(campaignKey)};
    LuaConfig config;
    SetNames(config, entry);
    UnwrittenFiles::Get().Write(entry.folder + stateFile, ToFile(config), entry.stateName);
    mStates.push_back(entry);
    return GetStateCount() - 1;
}

void CampaignState::OpenState(int index)
{
    const Entry* entry = GetState(index);
    if (!entry || index == mCurrent)
    {
        return;
    }
    CloseState();
    std::string folder = entry->folder;
    if (!FilePath::ConvertFromAlias(folder, StreamWrite))
    {
        return;
    }
    FilePath::AddAlias(CampaignAlias, sourceName, 100,
                       FilePathHD::Create(folder, StreamReadWrite, false, false));
    mCurrent = index;
    mConfig.Clear();
    mWritten = LoadStateFile(openFolder, mConfig) ? ToFile(mConfig) : std::vector<uint8_t>();
    SetNames(mConfig, *entry); // a damaged file would lose them, and the state would never be found again
    RenumberAwardedMedals();
    AwardCompletionMedals();
    dbTracef("GAME -- Setting campaign state to '%s'", entry->campaignId);
}

void CampaignState::CloseState()
{
    const Entry* entry = GetCurrentEntry();
    if (!entry)
    {
        return;
    }
    dbTracef("GAME -- Closing state '%s'", entry->campaignId);
    WriteState();
    mConfig.Clear();
    FilePath::RemoveAlias(CampaignAlias, sourceName);
    mCurrent = -1;
}

/// False: the state waits until there is room for it.
bool CampaignState::WriteState()
{
    AssertMainThread();
    std::vector<uint8_t> now = ToFile(mConfig);
    const bool isNew = now != mWritten;
    mWritten = std::move(now);
    return !isNew || UnwrittenFiles::Get().Write(std::string(openFolder) + stateFile, mWritten,
                                                 GetCurrentEntry()->stateName);
}

int CampaignState::SetCampaign(const CampaignDesc* campaign)
{
    if (!campaign)
    {
        CloseState();
        return 0;
    }
    int index = FindCampaign(campaign->name);
    if (index < 0)
    {
        // started when the game spoke another language
        const auto known = std::find_if(mStates.begin(), mStates.end(), [&](const Entry& entry) {
            return StrEqualNoCase(entry.campaignId, campaign->key);
        });
        if (known != mStates.end())
        {
            known->stateName = campaign->name;
            index = int(known - mStates.begin());
        }
        else
        {
            index = CreateCampaignSave(campaign->key, campaign->name);
        }
    }
    OpenState(index);
    return index;
}

bool CampaignState::SetCampaignForScenario(const ScenarioDesc& scenario)
{
    CampaignManager* campaigns = CampaignManager::Get();
    for (int i = 0; campaigns && i < campaigns->GetCampaignCount(); ++i)
    {
        const CampaignDesc& campaign = campaigns->GetCampaign(i);
        const int mission = campaign.FindMission(scenario);
        if (mission >= 0 && SetCampaign(&campaign) >= 0)
        {
            SetScenario(mission);
            dbTracef("CampaignState -- setting state to '%s', mission %d", campaign.key, mission + 1);
            return true;
        }
    }
    dbTracef("CampaignState -- can't find campaign for scenario '%s'", scenario.baseName);
    return false;
}

const CampaignDesc* CampaignState::GetCurrentCampaign() const
{
    const Entry* entry = GetCurrentEntry();
    CampaignManager* campaigns = CampaignManager::Get();
    return entry && campaigns ? campaigns->FindCampaignByName(entry->campaignId) : nullptr;
}

// Progress ------------------------------------------------------------------------------------------------

int CampaignState::GetScenarioIndex() const
{
    return GetIndex(mConfig, "scenario");
}

int CampaignState::GetMaxMission() const
{
    return GetIndex(mConfig, "maxmission");
}

bool CampaignState::SetScenario(int index)
{
    AssertMainThread();
    ScenarioDesc scenario;
    if (!GetScenarioDesc(index, scenario))
    {
        return false;
    }
    LCSetInt(mConfig, "scenario", index);
    LCSetInt(mConfig, "maxmission", std::max(index, GetMaxMission()));
    return WriteState();
}

bool CampaignState::GetScenarioDesc(int index, ScenarioDesc& out) const
{
    out = ScenarioDesc::Null();
    const CampaignDesc* campaign = GetCurrentCampaign();
    const CampaignDesc::Mission* mission = campaign ? campaign->GetMission(index) : nullptr;
    const WorldManager* worlds = WorldManager::Get();
    if (!mission || !worlds)
    {
        return false;
    }
    out = worlds->GetScenarioDesc(mission->mission, false, campaign->packIndex);
    if (out.IsNull())
    {
        return false;
    }
    const ScenarioDesc save = worlds->FindCounterattackSave(openFolder, out);
    if (!save.IsNull())
    {
        if (WorldManager::GetScenarioFileTime(save) > WorldManager::GetScenarioFileTime(out))
        {
            dbTracef("CAMPAIGN -- Using counterattack savegame '%s' in place of '%s'", save.filePath,
                     out.baseName);
            out = save;
        }
        else
        {
            dbTracef("CAMPAIGN -- Ignoring counterattack savegame '%s' since a newer version of '%s' is "
                     "available",
                     save.filePath, out.baseName);
        }
    }
    if (out.scenarioType != ScenarioDesc::SinglePlayer)
    {
        dbCrashDisable(); // the map's mistake, not the program's
        dbFatal(__FILE__, __LINE__, "CAMPAIGN -- '%s' is no map for a single player", out.baseName);
    }
    return true;
}

const CampaignDesc::Mission* CampaignState::GetCurrentMission() const
{
    const CampaignDesc* campaign = GetCurrentCampaign();
    return campaign ? campaign->GetMission(GetScenarioIndex()) : nullptr;
}

bool CampaignState::HasMostRecentSave() const
{
    ScenarioDesc save;
    return HasCampaign() && (FindMostRecentSave(save) || GetScenarioIndex() != 0);
}

bool CampaignState::GetMostRecentSave(ScenarioDesc& out) const
{
    return FindMostRecentSave(out) || GetCurrentScenarioDesc(out);
}

bool CampaignState::FindMostRecentSave(ScenarioDesc& out) const
{
    std::string name;
    const WorldManager* worlds = WorldManager::Get();
    out = ScenarioDesc::Null();
    if (HasCampaign() && worlds && LCGetString(mConfig, "mostrecentsave", name) && !name.empty())
    {
        out = worlds->FindSaveGame(openFolder, name);
    }
    return !out.IsNull();
}

bool CampaignState::SetMostRecentSave(const std::u16string& title, uint32_t type, ScenarioDesc& out)
{
    if (!HasCampaign() || !AppServices::Get().SaveGame(title, type, out))
    {
        return false;
    }
    fs::PathParts parts;
    fs::SplitPath(ToUtf8(out.filePath), parts);
    LCSetString(mConfig, "mostrecentsave", parts.name);
    WriteState();
    return true;
}

// Medals --------------------------------------------------------------------------------------------------

std::vector<CampaignState::Medal> CampaignState::ListMedals() const
{
    std::vector<Medal> medals;
    const auto add = [&](const std::vector<std::string>& names, int mission) {
        for (const std::string& name : names)
        {
            medals.push_back({PropertyBagGroupManager::Instance()->GetGroup(name.c_str()), mission});
        }
    };
    if (const CampaignDesc* campaign = GetCurrentCampaign())
    {
        for (int i = 0; i < campaign->GetMissionCount(); ++i)
        {
            add(campaign->GetMission(i)->medals, i);
        }
        add(campaign->completionMedals, WholeCampaign);
    }
    return medals;
}

int CampaignState::CountMedals() const
{
    return int(ListMedals().size());
}

const PropertyBagGroup* CampaignState::FindMedalGroup(int number, int& mission) const
{
    const std::vector<Medal> medals = ListMedals();
    if (number < 0 || size_t(number) >= medals.size())
    {
        return nullptr;
    }
    mission = medals[size_t(number)].mission;
    return medals[size_t(number)].group;
}

std::vector<CampaignState::Medal> CampaignState::ReadAwardedMedals() const
{
    std::vector<Medal> awarded;
    if (!mConfig.TableExists("medals_awarded") || !mConfig.PushTable("medals_awarded"))
    {
        return awarded;
    }
    for (auto element = mConfig.IterateBegin(); element != mConfig.IterateEnd(); ++element)
    {
        if (element.GetType() != LuaConfig::Table || !mConfig.PushTable(element.GetName()))
        {
            continue;
        }
        std::string name;
        int32_t mission = AnyMission;
        LCGetString(mConfig, "medal", name);
        LCGetInt(mConfig, "mission", mission);
        if (const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name.c_str()))
        {
            awarded.push_back({group, mission});
        }
        mConfig.PopTable();
    }
    mConfig.PopTable();
    return awarded;
}

void CampaignState::AddAwardedMedal(const Medal& medal, size_t number)
{
    if (!mConfig.PushTable("medals_awarded"))
    {
        return;
    }
    if (mConfig.PushTable(std::to_string(number)))
    {
        LCSetInt(mConfig, "mission", medal.mission);
        LCSetString(mConfig, "medal", medal.group->GetName());
        mConfig.PopTable();
    }
    mConfig.PopTable();
}

/// Drops what the campaign no longer awards.
void CampaignState::RenumberAwardedMedals()
{
    const std::vector<Medal> awarded = ReadAwardedMedals(), known = ListMedals();
    mConfig.ClearVariable("medals_awarded");
    size_t count = 0;
    for (const Medal& medal : awarded)
    {
        if (std::any_of(known.begin(), known.end(), [&](const Medal& k) { return k.Matches(medal); }))
        {
            AddAwardedMedal(medal, ++count);
        }
    }
}

/// The menus award them when the player goes on after the last mission. He may have left instead.
void CampaignState::AwardCompletionMedals()
{
    const CampaignDesc* campaign = GetCurrentCampaign();
    if (!campaign || GetMaxMission() < campaign->GetMissionCount())
    {
        return;
    }
    for (const std::string& medal : campaign->completionMedals)
    {
        AwardMedal(PropertyBagGroupManager::Instance()->GetGroup(medal.c_str()), false);
    }
}

bool CampaignState::IsMedalAwarded(const PropertyBagGroup* medal, int mission) const
{
    const std::vector<Medal> awarded = ReadAwardedMedals();
    const Medal asked{medal, mission};
    return std::any_of(awarded.begin(), awarded.end(), [&](const Medal& a) { return a.Matches(asked); });
}

bool CampaignState::IsMedalIndexAwarded(int number) const
{
    int mission = AnyMission;
    const PropertyBagGroup* medal = FindMedalGroup(number, mission);
    return medal && IsMedalAwarded(medal, mission);
}

CampaignState::Award CampaignState::AwardMedal(const PropertyBagGroup* medal, bool forMission)
{
    if (!medal)
    {
        return Award::NoMedal;
    }
    if (!HasCampaign())
    {
        return Award::NotOfThisMission;
    }
    Medal won{medal, WholeCampaign};
    if (forMission)
    {
        const CampaignDesc::Mission* mission = GetCurrentMission();
        if (!mission || std::count(mission->medals.begin(), mission->medals.end(), medal->GetName()) == 0)
        {
            return Award::NotOfThisMission;
        }
        won.mission = GetScenarioIndex();
    }
    if (IsMedalAwarded(won.group, won.mission))
    {
        return Award::HadAlready;
    }
    AddAwardedMedal(won, ReadAwardedMedals().size() + 1);
    return Award::Awarded;
}

// What a match asks for -----------------------------------------------------------------------------------

std::string CampaignState::GetScenarioName(int mission) const
{
    const CampaignDesc* campaign = GetCurrentCampaign();
    const CampaignDesc::Mission* found = campaign ? campaign->GetMission(mission) : nullptr;
    return found ? found->mission : std::string();
}

void CampaignState::MoveToScenario(const ScenarioDesc& scenario)
{
    const CampaignDesc* campaign = GetCurrentCampaign();
    const int mission = campaign ? campaign->FindMission(scenario) : -1;
    if (mission >= 0 && mission != GetScenarioIndex())
    {
        SetScenario(mission);
    }
}

void CampaignState::SetGameOutcome(bool won, MatchEnd& end)
{
    end.won = won;
    end.followUp = MatchEnd::NoFollowUp;
    end.followUpMission = -1;
    const CampaignDesc::Mission* mission = GetCurrentMission();
    if (won && mission && mInfo.gameType == GameInfo::Campaign)
    {
        const CampaignDesc::Successor next = GetCurrentCampaign()->GetNextMission(mission->mission);
        end.followUp = next.kind;
        end.followUpMission = next.mission;
        LCSetInt(mConfig, "maxmission", std::max(GetScenarioIndex() + 1, GetMaxMission()));
        WriteState(); // with the medals: the player may begin again, or leave
    }
}

void CampaignState::CompleteMission(const MatchEnd& end)
{
    const CampaignDesc* campaign = GetCurrentCampaign();
    if (mInfo.gameType != GameInfo::Campaign || !campaign || !end.won)
    {
        return;
    }
    const int next = std::min(GetScenarioIndex() + 1, campaign->GetMissionCount());
    const bool isFinished = next == campaign->GetMissionCount();
    LCSetInt(mConfig, "scenario", isFinished ? 0 : next);
    LCSetInt(mConfig, "maxmission", std::max(next, GetMaxMission()));
    LCSetString(mConfig, "mostrecentsave", "");
    WriteState();
}

bool CampaignState::SaveMatch(const std::u16string& title, uint32_t type)
{
    ScenarioDesc save;
    return SetMostRecentSave(title, type, save);
}

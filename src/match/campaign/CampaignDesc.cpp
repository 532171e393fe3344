#include "match/campaign/CampaignDesc.h"

#include <algorithm>

#include "kits/calc/Hash.h"
#include "kits/calc/Text.h"
#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/phrase/Localizer.h"
#include "kits/script/LuaRead.h"
#include "kits/vault/Archive.h"
#include "kits/vault/Path.h"
#include "kits/world/PropertyBags.h"
#include "world/ScenarioDesc.h"
#include "world/WorldManager.h"

int CampaignDesc::FindMissionByName(std::string_view name) const
{
    const auto found = std::find_if(missions.begin(), missions.end(), [&](const Mission& mission) {
        return StrEqualNoCase(mission.mission, name);
    });
    return found == missions.end() ? -1 : int(found - missions.begin());
}

int CampaignDesc::FindMission(const ScenarioDesc& scenario) const
{
    return FindMissionByName(scenario.baseName);
}

const CampaignDesc::Mission* CampaignDesc::GetMission(int index) const
{
    return index >= 0 && index < GetMissionCount() ? &missions[size_t(index)] : nullptr;
}

CampaignDesc::Successor CampaignDesc::GetNextMission(std::string_view name) const
{
    const int answered = FindMissionByName(name);
    if (answered < 0)
    {
        return {};
    }
    for (int i = answered + 1; i < GetMissionCount(); ++i)
    {
        if (missions[size_t(i)].counterattack == answered)
        {
            return {i == answered + 1 ? MatchEnd::NextMission : MatchEnd::LaterMission, i};
        }
    }
    return {};
}

uint32_t CampaignDesc::GetKeyHash() const
{
    return HashLookup2(key.data(), key.size());
}

namespace
{
class CampaignReader
{
public:
    CampaignReader(CampaignDesc& out, const std::string& file) : mOut(out), mFile(file), mConfig(file) {}

    /// Throws LuaRead::Exception.
    bool Read()
    {
        if (!mConfig.IsLoaded())
        {
            return false;
        }
        mOut.name = ReadText("Name");
        mOut.modName = LuaRead::GetString(mConfig, "ModName");
        mOut.group = LuaRead::GetString(mConfig, "Group");
        ReadCompletionMedals();
        if (std::string movie; mConfig.GetString("CreditsMovie", movie) && !movie.empty())
        {
            mOut.creditsMovie = Dictionary::Instance().GetKey(movie);
        }
        ReadUI();
        if (!ReadMissions())
        {
            return false;
        }
        mConfig.TellUnread();
        return true;
    }

private:
    LocString ReadText(std::string_view name) const
    {
        return Localizer::ConvertLocIDToString(LuaRead::GetWString(mConfig, name));
    }

    void EnterTable(std::string_view name)
    {
        if (!mConfig.TableExists(name) || !mConfig.PushTable(name))
        {
            LuaRead::ThrowMissingTable(name);
        }
    }

    void ReadCompletionMedals()
    {
        std::vector<std::string> names;
        LuaReadStringList(mConfig, "CompletionMedals", names);
        for (const std::string& name : names)
        {
            if (const PropertyBagGroup* medal = PropertyBagGroupManager::Instance()->GetGroup(name.c_str()))
            {
                mOut.completionMedals.push_back(medal->GetName());
            }
            else
            {
                dbTracef("Campaign (%s): invalid completion medal (%s)", mFile, name);
            }
        }
    }

    void ReadUI()
    {
        EnterTable("UI");
        mOut.ui.enabledImage = LuaRead::GetString(mConfig, "EnabledImage");
        mOut.ui.hoverImage = LuaRead::GetString(mConfig, "HoverImage");
        mOut.ui.campaignName = ReadText("CampaignNameKey");
        mOut.ui.mainTooltip = ReadText("MainTooltipKey");
        mOut.ui.continueTooltip = ReadText("ContinueTooltipKey");
        mOut.ui.disabledTooltip = ReadText("DisabledTooltipKey");
        mConfig.PopTable();
    }

    bool ReadMissions()
    {
        EnterTable("Missions");
        for (auto entry = mConfig.IterateBegin(); entry != mConfig.IterateEnd(); ++entry)
        {
            EnterTable(entry.GetName());
            CampaignDesc::Mission mission;
            mission.mission = LuaRead::GetString(mConfig, "mission");
            ReadCounterattack(mission);
            mConfig.GetString("sandmap", mission.sandmap);
            mConfig.GetString("SubtitleFile", mission.subtitleFile);
            if (!ReadMedals(mission))
            {
                return false;
            }
            mOut.missions.push_back(std::move(mission));
            mConfig.PopTable();
        }
        mConfig.PopTable();
        return true;
    }

    void ReadCounterattack(CampaignDesc::Mission& mission)
    {
        std::string answered;
        if (!mConfig.GetString("counterattack", answered))
        {
            return;
        }
        if (mOut.missions.empty())
        {
            dbTracef("Campaign (%s): first mission can't be a counterattack mission!", mFile);
            return;
        }
        mission.counterattack = mOut.FindMissionByName(answered);
        if (mission.counterattack < 0)
        {
            dbTracef("Campaign (%s): can't find counterattack mission (%s) for mission (%s)", mFile, answered,
                     mission.mission);
        }
    }

    bool ReadMedals(CampaignDesc::Mission& mission)
    {
        std::vector<std::string> names;
        LuaReadStringList(mConfig, "medals", names);
        for (const std::string& name : names)
        {
            const PropertyBagGroup* medal = PropertyBagGroupManager::Instance()->GetGroup(name.c_str());
            if (!medal || medal->GetKind() != MedalGroupKind || !medal->IsUsable())
            {
                dbTracef("Campaign (%s): invalid medal (%s) for mission (%s)", mFile, name, mission.mission);
                return false;
            }
            mission.medals.push_back(medal->GetName());
        }
        return true;
    }

    CampaignDesc& mOut;
    const std::string& mFile;
    DataFile mConfig;
};

std::string MakeCampaignKey(const std::string& path, int packIndex)
{
    fs::PathParts parts;
    fs::SplitPath(path, parts);
    Crt::StrLower(parts.name);
    if (packIndex >= 0)
    {
        const ArchiveID id = WorldManager::Get()->GetScenarioPackList()[size_t(packIndex)];
        parts.name.insert(0, ToUtf8(ArchiveManager::GetArchive(id)->GetFilename()));
    }
    char key[CampaignDesc::MaxKey + 1];
    CopyText(key, sizeof(key), parts.name);
    return key;
}
}

bool LoadCampaignDescription(CampaignDesc& out, const std::string& path, int packIndex)
{
    out.packIndex = packIndex;
    try
    {
        if (!CampaignReader(out, path).Read())
        {
            return false;
        }
    }
    catch (const LuaRead::Exception& error)
    {
        dbTracef("Campaign (%s): %s", path, error.what());
        return false;
    }
    out.key = MakeCampaignKey(path, packIndex);
    return true;
}

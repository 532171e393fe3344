#include "frontend/menus/Rewards.h"

#include <set>

#include "frontend/core/FEOnline.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/menus/KeptCampaign.h"
#include "kits/script/LuaRead.h"
#include "kits/world/PropertyBags.h"
#include "match/campaign/CampaignManager.h"

namespace Rewards
{
namespace
{
/// Empty when nobody is signed in.
std::string GetUserKey()
{
    const UserId user = FEOnline::GetLocalUserId();
    return user == UserId::None ? std::string() : std::to_string(uint64_t(user));
}
}

std::vector<const PropertyBagGroup*> GetAll()
{
    std::vector<const PropertyBagGroup*> rewards;
    for (const PropertyBagGroup* group :
         PropertyBagGroupManager::Instance()->GetGroups(PropertyBagTraits<MedalBag>::Kind))
    {
        if (const MedalBag* bag = group->FindBag<MedalBag>(); bag && bag->reward != 0)
        {
            rewards.push_back(group);
        }
    }
    return rewards;
}

const CampaignDesc* GetCampaign(const PropertyBagGroup& reward)
{
    const MedalBag& bag = reward.QueryBag<MedalBag>();
    return bag.campaignFree ? nullptr : CampaignManager::Get()->FindCampaignByName(bag.campaignName);
}

bool IsUnlocked(const PropertyBagGroup& reward)
{
    if (reward.QueryBag<MedalBag>().campaignFree)
    {
        return true;
    }
    CampaignState* state = CampaignState::Get();
    const CampaignDesc* campaign = GetCampaign(reward);
    return state && campaign && state->SetCampaign(campaign) >= 0 &&
           state->IsMedalAwarded(&reward, CampaignState::AnyMission);
}

std::vector<std::string> ReadRewards()
{
    std::vector<std::string> names;
    const std::string user = GetUserKey();
    if (const ProfileTable table("Rewards"); table && !user.empty())
    {
        LuaReadStringList(*table, user, names);
    }
    return names;
}

void WriteRewards(const std::vector<std::string>& names)
{
    const std::string user = GetUserKey();
    if (const ProfileTable table("Rewards"); table && !user.empty())
    {
        table->ClearVariable(user);
        LuaConfigWriteStringList(user, *table, names);
    }
}

bool IsActive(const PropertyBagGroup& reward)
{
    return std::ranges::count(ReadRewards(), reward.GetName()) > 0;
}

void SetRewardActive(const std::string& name, bool isActive)
{
    std::vector<std::string> names = ReadRewards();
    std::erase(names, name);
    if (isActive)
    {
        names.push_back(name);
    }
    WriteRewards(names);
    if (auto* lobby = UIFrontEnd::FindActive<GameSetupRole>("OnlineGameSetup"))
    {
        lobby->SendLocalPreferences();
    }
    if (auto* automatch = UIFrontEnd::FindActive<AutoMatchRole>("AutoMatch"))
    {
        automatch->OnCustomizeArmyChanged();
    }
}

void ActivateEarnedRewards()
{
    constexpr const char* activatedTable = "vehicle_activation";
    const std::string user = GetUserKey();
    LuaConfig* profile = GetProfileConfig();
    if (user.empty() || !profile)
    {
        return;
    }
    const KeptCampaign kept;
    std::set<std::string> activated; // marked at the end, so that all rewards of a campaign get their turn
    for (const PropertyBagGroup* reward : GetAll())
    {
        const std::string key = reward->QueryBag<MedalBag>().campaignName + "_" + user;
        if (!LuaConfigGetBoolInTable(*profile, activatedTable, key, false) && IsUnlocked(*reward))
        {
            SetRewardActive(reward->GetName(), true);
            activated.insert(key);
        }
    }
    for (const std::string& key : activated)
    {
        LuaConfigSetBoolInTable(*profile, activatedTable, key, true);
    }
}
}

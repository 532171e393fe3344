#pragma once

#include <string>
#include <vector>

class PropertyBagGroup;
struct CampaignDesc;

/// Rewards are medals that bring something along into matches with others. Which of them the signed-in user
/// has switched on stands in the profile's table "Rewards", under his id. Without a user or a profile there
/// are none, and nothing is written.
namespace Rewards
{
/// All that the game has, earned or not.
std::vector<const PropertyBagGroup*> GetAll();

/// Null for one that belongs to none.
const CampaignDesc* GetCampaign(const PropertyBagGroup& reward);

/// Opens the state of its campaign.
bool IsUnlocked(const PropertyBagGroup& reward);

std::vector<std::string> ReadRewards(); // names of their groups
void WriteRewards(const std::vector<std::string>& names);
bool IsActive(const PropertyBagGroup& reward);

/// A lobby that is open hears of it.
void SetRewardActive(const std::string& name, bool isActive);

/// Switches on what a campaign has brought, once for each campaign and user.
void ActivateEarnedRewards();
}

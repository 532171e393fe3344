#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Memory.h"
#include "net/core/UserId.h"

namespace Net
{

struct Achievement
{
    uint32_t id = 0;
    std::u16string name, description;
};

/// Achievements as an online service would keep them. Ours keeps none: medals lie in the player's profile.
class AchievementInterface : public NetworkMemoryPool
{
public:
    virtual ~AchievementInterface() = default;

    /// False, and an empty list, where none are kept.
    virtual bool GetAchievements(UserId user, std::vector<Achievement>& achievements) = 0;
    virtual void GrantAchievement(uint32_t controller, uint32_t achievement, uint32_t value) = 0;
};

}

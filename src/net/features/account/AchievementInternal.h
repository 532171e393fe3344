#pragma once

#include "net/features/AchievementInterface.h"

namespace Net
{

class AchievementInternal : public AchievementInterface
{
public:
    bool GetAchievements(UserId user, std::vector<Achievement>& achievements) override;
    void GrantAchievement(std::uint32_t controller, std::uint32_t achievement, std::uint32_t value) override;
};

}

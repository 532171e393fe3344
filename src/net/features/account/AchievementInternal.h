#pragma once

#include "net/features/AchievementInterface.h"

namespace Net
{

class AchievementInternal : public AchievementInterface
{
public:
    bool GetAchievements(UserId user, std::vector<Achievement>& achievements) override;
    void GrantAchievement(uint32_t controller, uint32_t achievement, uint32_t value) override;
};

}

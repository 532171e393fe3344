#include "net/features/account/AchievementInternal.h"

#include "net/online/Requests.h"

namespace Net
{

namespace
{

/// The online service has no call for it, so it stays among the running jobs.
class GrantAchievementAsync : public AsyncJob
{
public:
    GrantAchievementAsync(uint32_t of, uint32_t which, uint32_t with)
        : AsyncJob("GrantAchievementAsync"), controller(of), achievement(which), value(with)
    {}

    bool Step() override { return true; }

    const uint32_t controller, achievement, value;
};

}

bool AchievementInternal::GetAchievements(UserId, std::vector<Achievement>& achievements)
{
    achievements.clear();
    return false;
}

void AchievementInternal::GrantAchievement(uint32_t controller, uint32_t achievement, uint32_t value)
{
    StartRequest(std::make_unique<GrantAchievementAsync>(controller, achievement, value));
}

}

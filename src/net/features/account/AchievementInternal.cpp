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
    GrantAchievementAsync(std::uint32_t of, std::uint32_t which, std::uint32_t with)
        : AsyncJob("GrantAchievementAsync"), controller(of), achievement(which), value(with)
    {}

    bool Step() override { return true; }

    const std::uint32_t controller, achievement, value;
};

}

bool AchievementInternal::GetAchievements(UserId, std::vector<Achievement>& achievements)
{
    achievements.clear();
    return false;
}

void AchievementInternal::GrantAchievement(std::uint32_t controller, std::uint32_t achievement,
                                           std::uint32_t value)
{
    StartRequest(std::make_unique<GrantAchievementAsync>(controller, achievement, value));
}

}

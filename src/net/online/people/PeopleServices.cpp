#include "net/online/people/PeopleServices.h"

#include "net/online/ServiceLayer.h"
#include "net/online/people/AccountJobs.h"
#include "net/online/people/ChatJobs.h"
#include "net/online/people/LeaderboardJobs.h"
#include "net/online/people/NewsJobs.h"
#include "net/online/people/RelationshipJobs.h"
#include "net/online/people/UserJobs.h"

namespace Net
{

void InstallPeopleServices(ServiceLayer& services)
{
    services.account = std::make_unique<QuazalAccountService>();
    services.accountManagement = std::make_unique<QuazalAccountManagementService>();
    services.leaderboard = std::make_unique<QuazalLeaderboardService>();
    services.news = std::make_unique<QuazalNewsService>();
    services.relationship = std::make_unique<QuazalRelationshipService>();
    services.chat = std::make_unique<QuazalChatService>();
}

}

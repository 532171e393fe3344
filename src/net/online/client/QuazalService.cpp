#include "net/online/client/QuazalService.h"

#include "net/online/client/QuazalLoginService.h"
#include "net/online/client/QuazalStatsService.h"
#include "net/online/matches/MatchServices.h"
#include "net/online/people/PeopleServices.h"

namespace Net
{

std::unique_ptr<ServiceLayer> QuazalService::CreateServices()
{
    std::unique_ptr<ServiceLayer> services(new QuazalService);

    InstallPeopleServices(*services);
    services->login = std::make_unique<QuazalLoginService>();
    InstallMatchServices(*services);
    services->stats = std::make_unique<QuazalStatsService>();
    return services;
}

}

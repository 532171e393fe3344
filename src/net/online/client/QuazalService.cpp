#include "net/online/client/QuazalService.h"

#include "net/online/client/QuazalLoginService.h"
#include "net/online/client/QuazalStatsService.h"
#include "net/online/matches/MatchServices.h"

namespace Net
{

std::unique_ptr<ServiceLayer> QuazalService::CreateServices()
{
    std::unique_ptr<ServiceLayer> services(new QuazalService);

    // People

    services->login = std::make_unique<QuazalLoginService>();

    // Matches

    InstallMatchServices(*services);
    services->stats = std::make_unique<QuazalStatsService>();
    return services;
}

}

#include "net/online/matches/MatchServices.h"

#include "net/online/ServiceLayer.h"
#include "net/online/matches/QuazalAdvertisementService.h"
#include "net/online/matches/QuazalAutomatchService.h"
#include "net/online/matches/QuazalInvitationService.h"
#include "net/online/matches/QuazalMatchService.h"

namespace Net
{

void InstallMatchServices(ServiceLayer& services)
{
    services.advertisement = std::make_unique<QuazalAdvertisementService>();
    services.automatch = std::make_unique<QuazalAutomatchService>();
    services.match = std::make_unique<QuazalMatchService>();
    services.invitation = std::make_unique<QuazalInvitationService>();
}

}

#include "match/setup/AppServices.h"

namespace
{
AppServices neutral;
AppServices* registered = &neutral;
}

void AppServices::Register(AppServices* services)
{
    registered = services ? services : &neutral;
}

AppServices& AppServices::Get()
{
    return *registered;
}

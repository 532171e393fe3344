#include "match/AppServices.h"

namespace
{
const AppServices neutral;
const AppServices* registered = &neutral;
}

void AppServices::Register(const AppServices* services)
{
    registered = services ? services : &neutral;
}

const AppServices& AppServices::Get()
{
    return *registered;
}

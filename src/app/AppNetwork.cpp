#include "app/AppNetwork.h"

namespace
{
AppNetwork neutral;
AppNetwork* registered = &neutral;
}

void AppNetwork::Register(AppNetwork* network)
{
    registered = network ? network : &neutral;
}

AppNetwork& AppNetwork::Get()
{
    return *registered;
}

#include "match/setup/AppServices.h"

#include "kits/fault/Assert.h"

namespace
{
std::vector<AppServices*>& LivingServices()
{
    static auto& living = *new std::vector<AppServices*>; // outlives every static one
    return living;
}
}

AppServices::AppServices()
{
    LivingServices().push_back(this);
}

AppServices::~AppServices()
{
    std::erase(LivingServices(), this);
}

AppServices& AppServices::Get()
{
    Assert(!LivingServices().empty());
    return *LivingServices().back();
}

#include "frontend/core/FormFactories.h"

#include "kits/fault/Fault.h"

std::unique_ptr<FrontEndForm> FormFactories::Create(const char* screenName) const
{
    const auto found = mFactories.find(screenName);
    if (found == mFactories.end())
    {
        dbFatalfAux("FE -- no form has been registered for the screen '%s'", screenName);
    }
    return found->second();
}

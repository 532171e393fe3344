#include "kits/link/GameSettings.h"

#include <utility>

namespace
{

std::function<bool()>& IsReconnectAllowed()
{
    static auto& function = *new std::function<bool()>;
    return function;
}

class Policy : public Net::ReconnectPolicy
{
public:
    bool AllowsAutoReconnect() const override
    {
        const std::function<bool()> isAllowed = IsReconnectAllowed(); // may be replaced while it runs
        return !isAllowed || isAllowed();
    }
};

class Settings : public Net::NetworkGameSettings
{
public:
    Net::ReconnectPolicy* CreateReconnectPolicy() const override { return new Policy; }
    const char* GetProductName() const override { return "Halvorn"; }
};

}

Net::NetworkGameSettings* GetGameSettings()
{
    static Net::NetworkGameSettings* const settings = new Settings;
    return settings;
}

void SetAutoReconnectAllowed(std::function<bool()> isAllowed)
{
    IsReconnectAllowed() = std::move(isAllowed);
}

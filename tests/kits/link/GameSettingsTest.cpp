/*
 * Checks that the game's network settings are one shared object and that its reconnect policy asks
 * the application's callback each time.
 */
#include "kits/link/GameSettings.h"

#include <memory>

#include <gtest/gtest.h>

namespace
{

// Runs before main, so GetGameSettings must work during static initialisation.
Net::NetworkGameSettings* const gEarly = GetGameSettings();

}

TEST(GameSettings, IsOneObjectFromTheStart)
{
    ASSERT_NE(gEarly, nullptr);
    EXPECT_EQ(GetGameSettings(), gEarly);
    EXPECT_STREQ(gEarly->GetProductName(), "Halvorn");
}

TEST(GameSettings, PolicyFollowsTheApplication)
{
    const std::unique_ptr<Net::ReconnectPolicy> policy(GetGameSettings()->CreateReconnectPolicy());
    EXPECT_TRUE(policy->AllowsAutoReconnect());
    bool isMatchRunning = true;
    SetAutoReconnectAllowed([&] { return !isMatchRunning; });
    EXPECT_FALSE(policy->AllowsAutoReconnect());
    isMatchRunning = false;
    EXPECT_TRUE(policy->AllowsAutoReconnect());
    // The callback refers to a local variable and must go before the test returns.
    SetAutoReconnectAllowed(nullptr);
    EXPECT_TRUE(policy->AllowsAutoReconnect());
}

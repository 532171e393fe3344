#pragma once

#include "net/online/LoginService.h"

namespace Net
{

/// Makes, switches and ends the session with the online service. Its step reports a lost connection, and
/// tries again some minutes later.
class QuazalLoginService final : public LoginService
{
public:
    ~QuazalLoginService() override { Disconnect(); }

    bool Step() override;

    std::unique_ptr<AsyncJob> Connect(bool isAutomatic) override;
    std::unique_ptr<LoginAsync> Login(const LoginResult& request) override;
    std::unique_ptr<SelectProfileAsync> SelectProfile(const ProfileSelection& request) override;
    std::unique_ptr<LogoutAsync> Logout(const LogoutInfo& info) override;

    void Disconnect() override;
    bool IsOnline() const override;

    void EnableAutoConnect() override { mAutoConnects = true; }
    void DisableAutoConnect() override { mAutoConnects = false; }
    void TryToReconnectSoon() override;

private:
    void TryToReconnect();
    void OnConnectionLost();

    bool mIsConnected = false; // a session was up, and its end has not been reported
    bool mAutoConnects = false;
    int64_t mLastAttempt = 0; // or when the session was last seen up; see GetSteadySeconds
};

}

#pragma once

#include "tests/frontend/core/MenusRun.h"
#include "tests/tools/service/SampleRanks.h"

#include "frontend/core/FEOnline.h"
#include "net/features/AccountInterface.h"
#include "tools/service/Service.h"

/// The program with its real menus, and a real service that has the sample accounts. It begins at the login.
/// Link `ostraservice_core`.
class ServedMenusTest : public testing::Test
{
protected:
    static constexpr const char *Tabs = "OstraOnlineTabs", *Box = "MessageBoxPopup";

    void SetUp() override
    {
        StartService();
        service.reset();
        SampleRanks::AddTo(GetServiceFolder());
        StartService();
        ASSERT_TRUE(run->Start());
        ASSERT_TRUE(
            RunUntil([] { return MenusRun::IsShown("OstraOnlineLogin") && FEOnline::IsConnected(); }));
    }

    void TearDown() override { service.reset(); }

    /// On the same folder as before, and on any port: the last one may have been taken since.
    void StartService()
    {
        service.reset();
        service.emplace(Ostra::Service::Settings{GetServiceFolder(), "127.0.0.1", 0, 10});
        Plat::Options::Set("service", ("127.0.0.1:" + std::to_string(service->GetPort())).c_str());
    }

    std::string GetServiceFolder() const { return run.files.path + "/service"; }

    /// Frames of the program, with the service at work between them; tips are waved away. False when it has
    /// not come true in time.
    bool RunUntil(const auto& condition, double seconds = 60)
    {
        constexpr double frame = 0.05;
        for (; !condition() && seconds > 0; seconds -= frame)
        {
            UI::ScreenManager::i()->DeactivateScreen("ScreenTipPopup");
            run->RunFrame(frame);
            for (bool isWaiting = true; service && isWaiting; isWaiting = service->IsHashing())
            {
                service->Run(1); // the program's clock must not run on while a hash is computed
            }
        }
        return condition();
    }

    void Run(double seconds)
    {
        RunUntil([] { return false; }, seconds);
    }

    /// As one of the sample accounts, past the forms. It ends in the main menu.
    void SignIn(int sample)
    {
        const std::u16string name = SampleRanks::GetName(sample);
        FEOnline::Account()->Login(Net::LocalController, name, SampleRanks::Password);
        ASSERT_TRUE(RunUntil(FEOnline::IsLoggedIn));
        FEOnline::Account()->SelectProfile(Net::LocalController, name);
        ASSERT_TRUE(RunUntil(FEOnline::HasSelectedProfile));
        run.GetMenus().ReturnToMainMenu();
    }

    MenusRun run;
    std::optional<Ostra::Service> service; // reset it, and it is killed
};

#pragma once

#include <fstream>
#include <optional>

#include "Lan.h"
#include "kits/host/Options.h"
#include "kits/online/Probe.h"
#include "net/online/client/QuazalService.h"
#include "tools/service/Service.h"

namespace Net
{

/// Machines with all features and a real online service, all in this process. Calls go over the loopback,
/// matches and probes over the memory network. Link `net` and `ostraservice_core`.
class Online : public Lan
{
public:
    static constexpr char16_t Password[] = u"sesame";

    Online()
    {
        int low = 0, high = 0;
        sock::Startup(low, high);
        std::filesystem::create_directories(GetServiceFolder());
        std::ofstream(GetServiceFolder() + "channels.txt") << "one\ntwo\nthree\n";
        StartService();
    }

    ~Online() override { Plat::Options::Remove("service"); }

    /// On the same folder as before, and on any port: the last one may have been taken since. Its text files
    /// are read anew.
    void StartService()
    {
        service.reset();
        service.emplace(Ostra::Service::Settings{GetServiceFolder(), "127.0.0.1", 0, 10});
        Plat::Options::Set("service", ("127.0.0.1:" + std::to_string(service->GetPort())).c_str());
    }

    std::string GetServiceFolder() const { return folder + "service/"; }

    /// False when it has not come true in time.
    bool RunUntil(const auto& condition, float seconds = 60)
    {
        for (; !condition() && seconds > 0; seconds -= 0.05f)
        {
            Run(0.05f);
        }
        return condition();
    }

    /// Makes a request on the machine, and gives the first event of that type that follows.
    template<class T> T Await(int index, const auto& request)
    {
        const auto heard = Listen<T>(index);
        request();
        if (!RunUntil([&] { return !heard->empty(); }, 150))
        {
            throw std::runtime_error(std::string("no event of type ") + typeid(T).name());
        }
        SelectMachine(index);
        return heard->front();
    }

    /// Starts the machine and connects it as the guest.
    void StartGuest(int index)
    {
        Start(index, QuazalService::CreateServices());
        ASSERT_TRUE(Await<ConnectEvent>(index, [&] { Account(index).Connect(); }).success);
    }

    /// With `Password`, and a profile of the same name.
    void CreateAccount(int index, const std::u16string& name)
    {
        AccountCreateInfo account;
        account.name = name;
        account.password = Password;
        account.email = u"someone@example.org";
        account.secretQuestion = 1;
        account.secretAnswer = u"Rex";
        const auto request = [&] { At(index).GetAccountManagementInterface()->CreateAccount(account); };
        ASSERT_TRUE(Await<CreateAccountEvent>(index, request).success);
    }

    void SignIn(int index, const std::u16string& name)
    {
        ASSERT_TRUE(Await<LoginEvent>(index, [&] { Account(index).Login(0, name, Password); }).success);
        ASSERT_TRUE(Await<SelectProfileEvent>(index, [&] { Account(index).SelectProfile(0, name); }).success);
    }

    /// A new machine that plays under a new account.
    void StartPlayer(int index, const std::u16string& name)
    {
        StartGuest(index);
        CreateAccount(index, name);
        SignIn(index, name);
    }

    std::optional<Ostra::Service> service; // reset it, and it is killed
    bool isServiceHanging = false;

protected:
    void RunOthers() override
    {
        if (service && !isServiceHanging)
        {
            service->Run(0);
            while (service->IsHashing())
            {
                service->Run(1);
            }
        }
    }

private:
    /// The service has no port on the memory network: this tells a machine its address in its place.
    class RoutedWire : public Wire
    {
    public:
        RoutedWire(std::unique_ptr<Wire> wire, const Online& owner) : mWire(std::move(wire)), mOwner(owner) {}

        Address GetLocalAddress() const override { return mWire->GetLocalAddress(); }
        Address GetBroadcastAddress() const override { return mWire->GetBroadcastAddress(); }

        SendResult Send(const Address& to, std::span<const uint8_t> datagram) override
        {
            if (sock::ToText(to.ip) != "127.0.0.1")
            {
                return mWire->Send(to, datagram);
            }
            const auto question = OnlineKit::Probe::Parse(datagram.subspan(4 + datagram[3]));
            if (question && mOwner.service && !mOwner.isServiceHanging)
            {
                OnlineKit::Message answer;
                answer.Append("QNA", 4);
                const Address own = GetLocalAddress();
                OnlineKit::Probe{OnlineKit::Probe::YourAddress, question->serial, own.ip, own.port}.AppendTo(
                    answer);
                mAnswer = {to, ByteVector(answer.GetBytes().begin(), answer.GetBytes().end())};
            }
            return SendResult::Sent;
        }

        bool Receive(Address& from, ByteVector& datagram) override
        {
            if (!mAnswer)
            {
                return mWire->Receive(from, datagram);
            }
            from = mAnswer->to;
            datagram = std::exchange(mAnswer, std::nullopt)->datagram;
            return true;
        }

    private:
        std::unique_ptr<Wire> mWire;
        const Online& mOwner;
        std::optional<Outgoing> mAnswer;
    };

    std::unique_ptr<Wire> MakeWire() override
    {
        return std::make_unique<RoutedWire>(network.AddMachine(), *this);
    }
};

}

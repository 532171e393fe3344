#pragma once

#include <memory>

#include "net/core/Features.h"
#include "net/online/AdvertisementService.h"
#include "net/online/CallManager.h"
#include "net/online/LoginService.h"
#include "net/online/Services.h"

namespace Net
{

/// The services of all features. As constructed they have no online service behind them: QuazalService
/// replaces them before the features are made. None is ever null.
class ServiceLayer : public ServiceInterface
{
public:
    /// The network manager's.
    static ServiceLayer& Get();

    void Update() override {}
    void Disconnect() override { login->Disconnect(); }
    bool GetLongestPendingCall(std::string& name, uint32_t& milliseconds) override
    {
        return calls.GetLongestCall(name, milliseconds);
    }

    CallManager calls;
    std::unique_ptr<AccountService> account = std::make_unique<AccountService>();
    std::unique_ptr<AccountManagementService> accountManagement =
        std::make_unique<AccountManagementService>();
    std::unique_ptr<AdvertisementService> advertisement = std::make_unique<AdvertisementService>();
    std::unique_ptr<AutomatchService> automatch = std::make_unique<AutomatchService>();
    std::unique_ptr<QuickMatchService> quickMatch = std::make_unique<QuickMatchService>();
    std::unique_ptr<PartyService> party = std::make_unique<PartyService>();
    std::unique_ptr<VoiceService> voice = std::make_unique<VoiceService>();
    std::unique_ptr<LeaderboardService> leaderboard = std::make_unique<LeaderboardService>();
    std::unique_ptr<LoginService> login = std::make_unique<LoginService>();
    std::unique_ptr<MatchService> match = std::make_unique<MatchService>();
    std::unique_ptr<InvitationService> invitation = std::make_unique<InvitationService>();
    std::unique_ptr<NewsService> news = std::make_unique<NewsService>();
    std::unique_ptr<RelationshipService> relationship = std::make_unique<RelationshipService>();
    std::unique_ptr<StatsService> stats = std::make_unique<StatsService>();
    std::unique_ptr<ChatService> chat = std::make_unique<ChatService>();
};

}

#include "match/campaign/CampaignServices.h"

namespace
{
/// Used while no player profile is selected.
class NoCampaign final : public CampaignServices
{
public:
    bool HasCampaign() const override { return false; }
    int GetCurrentIndex() const override { return -1; }
    void OpenState(int) override {}
    bool GetCurrentScenario(ScenarioDesc&) const override { return false; }
    std::string GetScenarioName(int) const override { return {}; }
    void MoveToScenario(const ScenarioDesc&) override {}
    void SetGameOutcome(bool won, MatchEnd& end) override
    {
        end.won = won;
        end.followUp = MatchEnd::NoFollowUp;
    }
    void CompleteMission(const MatchEnd&) override {}
    bool SaveMatch(const std::u16string&, uint32_t) override { return false; }
    CampaignInterface* GetInterface() override { return nullptr; }
};

NoCampaign noCampaign;
CampaignServices* registered = &noCampaign;
}

void CampaignServices::Register(CampaignServices* services)
{
    registered = services ? services : &noCampaign;
}

CampaignServices& CampaignServices::Get()
{
    return *registered;
}

#pragma once

#include <vector>

#include "gameui/NamePopup.h"

struct ScenarioDesc;

/// Saves the running match under a name.
class SaveGamePopup final : public NamePopup
{
public:
    explicit SaveGamePopup(GameUI& ui);

private:
    /// Asks before an older saved game of that name makes way.
    void OnAccepted(const std::u16string& name) override;

    bool IsInCampaign() const;
    std::vector<ScenarioDesc> FindSaves(const std::u16string& name) const;
    void Save(const std::u16string& name);
};

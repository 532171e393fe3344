#pragma once

#include "gameui/NamePopup.h"

/// Saves the running match under a name.
class SaveGamePopup final : public NamePopup
{
public:
    explicit SaveGamePopup(GameUI& ui);

private:
    /// Always a new file, also when an older saved game has that name.
    void OnAccepted(const std::u16string& name) override;

    bool IsInCampaign() const;
};

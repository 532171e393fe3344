#pragma once

#include "gameui/NamePopup.h"

/// Keeps the recording of the match under a name.
class SaveReplayPopup final : public NamePopup
{
public:
    explicit SaveReplayPopup(GameUI& ui);

private:
    void OnAccepted(const std::u16string& name) override;
};

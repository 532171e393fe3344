#pragma once

#include <cstdint>
#include <string>

#include "frontend/core/FrontEndPanel.h"

struct ScenarioDesc;

/// Name, kind, size and map of one scenario.
class MapInfoPanel final : public FrontEndPanel
{
public:
    void BindWidgets() override;

    /// withSlots: the map shows where each player begins. Cheap when it is the one that is shown already.
    void SetScenario(const ScenarioDesc& scenario, bool withSlots);

    /// A remark below it, until the next scenario.
    void SetGameInfo(const LocString& text);

private:
    UI::TextLabel mName, mGameType, mPlayers, mSize, mInfo, mInfoTitle;
    UI::ArtLabel mImage;
    std::string mShownPath; // of the scenario whose map is shown
    bool mAreSlotsShown = false;
};

/// The id of the text that names the size of a map in lists.
int MapSizeTextId(uint32_t width, uint32_t height);

/// The scenario's screenshot, or a stand-in where it has none.
std::string GetScenarioPicture(const ScenarioDesc& scenario);

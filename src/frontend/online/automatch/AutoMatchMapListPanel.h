#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "net/features/AutomatchInterface.h"

/// The maps of one type of automatch, in the list "MapVetoListBox". A map whose box isn't checked is vetoed.
class AutoMatchMapListPanel final : public FrontEndPanel
{
public:
    static constexpr int MaxVetoes = 2;

    using ChangedHandler = std::function<void(uint32_t mapId, bool isChecked)>;

    void BindWidgets() override;

    /// Called after the player's clicks only.
    void SetChangedHandler(ChangedHandler handler) { mOnChanged = std::move(handler); }

    /// Checked. A map that isn't installed is left out.
    void AddMap(const Net::AutomatchMap& map);
    void Clear();
    void SetEnabled(bool isEnabled);

    /// As the team's leader has chosen.
    void SetVetoedMapIDs(const std::vector<uint32_t>& ids);

    /// Vetoes the first MaxVetoes maps that aren't named.
    void SetAllowedMapNames(const std::vector<std::u16string>& names);

    bool IsAnyAllowed() const;
    /// For a search, which takes MaxVetoes names. Maps that aren't installed take the places that the
    /// player's vetoes leave.
    std::vector<std::u16string> GetMapsToAvoid() const;

    // In the order of the list.
    std::vector<Net::AutomatchMap> GetVetoedMaps() const;
    std::vector<std::u16string> GetVetoedMapNames() const;
    std::vector<std::pair<std::u16string, bool>> GetMapStates() const; // true: checked

private:
    struct AutoMatchMapRow : UI::CustomListBoxItem
    {
        UI::CheckButton box;
        Net::AutomatchMap map;
    };

    void OnMapChecked(AutoMatchMapRow& row, bool isChecked);

    UI::CustomListBox mList;
    std::vector<std::unique_ptr<AutoMatchMapRow>> mRows;
    std::vector<std::u16string> mMissingMaps;
    ChangedHandler mOnChanged;
};

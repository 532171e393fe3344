#pragma once

#include <memory>
#include <vector>

#include "frontend/core/FrontEndForm.h"
#include "kits/host/Time.h"
#include "net/features/MatchInfo.h"

/// The armies that a seat of the lobby can take, at the pointer. It closes when one is chosen, and soon after
/// the pointer has left it.
class RaceSelectionPopup final : public FrontEndForm
{
public:
    static constexpr const char* Name = "RaceSelectionPopup";

    RaceSelectionPopup() : FrontEndForm(Name) {}

    /// Nothing happens while it is open.
    void Show(const Net::SlotInfo& slot);
    void Close();

    void BindWidgets() override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

private:
    struct Row : UI::CustomListBoxItem
    {
        UI::TextLabel name;
        UI::ArtLabel icon;
    };

    void Fill();
    void PlaceAtPointer();
    UI::Point GetPointer() const;
    void OnRaceChosen(int item);

    UI::GenericWidget mGroup;
    UI::TextLabel mTitle;
    UI::CustomListBox mList;
    std::vector<std::unique_ptr<Row>> mRows;
    Net::SlotInfo mSlot;
    Plat::Timer mIdleTimer;
};

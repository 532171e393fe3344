#pragma once

#include <array>
#include <functional>
#include <vector>

#include "gameui/MatchDialog.h"
#include "kits/core/Dictionary.h"
#include "kits/panel/Widgets.h"
#include "ui/Editions.h"
#include "ui/SliderWidget.h"

/// The settings that can be changed during a match. Volumes follow their sliders at once, and go back when
/// the player cancels; everything else changes when he saves.
class OptionsPopup final : public MatchDialog
{
public:
    explicit OptionsPopup(GameUI& ui);
    void Dismiss() override;

private:
    static constexpr size_t ListCount = 7, SliderCount = 7;

    void OnOpened() override;
    bool Confirm() override;

    void FillLists();
    void ShowValues(const std::function<uint32_t(const char* setting)>& getValue);
    void ShowDefaults();

    UI::Button mSave, mCancel, mDefault;
    FEHelpers::EditionLogos mLogos;
    std::array<UI::TextComboBox, ListCount> mLists;
    std::array<SliderWidget, SliderCount> mSliders;
    std::array<uint32_t, SliderCount> mSavedSliders{}; // from before the dialog opened
};

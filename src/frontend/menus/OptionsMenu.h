#pragma once

#include <array>
#include <optional>
#include <vector>

#include "app/config/GraphicsSettings.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/menus/ConfigCallback.h"
#include "ui/OptionTables.h"
#include "ui/SliderWidget.h"

/// The player's settings on three pages. Volumes are heard at once; all else waits until he accepts.
class OptionsMenu final : public FrontEndForm
{
public:
    enum MemoryClass : int
    {
        Fits = 0,
        Tight = 1,
        TooMuch = 2
    };

    OptionsMenu() : FrontEndForm("OptionsMenu") {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

    /// All in megabytes.
    static MemoryClass ClassifyMemory(uint64_t needed, uint64_t physical, uint64_t addressSpace);

    /// The id of the text for a mode of so many samples; 0 for one that isn't offered.
    static int GetAntiAliasingTextId(int samples, int qualities, bool isLevel4);

private:
    enum Page : size_t
    {
        Controls,
        Audio,
        Video,
        PageCount
    };

    // OptionsMenu.cpp

    void BindPages();
    void BindLists();
    void BindSliders();
    void ShowPage(Page page);
    void ShowProfileName();

    void FillLists();
    void LoadSettings();
    void ApplySettings();
    std::optional<uint32_t> GetValue(Options::List list); // of the selected item
    void SetValue(Options::List list, uint32_t value);    // nothing when no item has it
    uint32_t GetValue(Options::Slider slider) const;
    void SetValue(Options::Slider slider, uint32_t value);
    std::optional<DisplayModeChoice> GetSelectedDisplayMode();

    void GateReverb();
    void OnSoundQualityChanged();
    void DeriveSoundQuality();

    void OnRenameClicked();
    void OnBackClicked();
    void OnAcceptClicked();
    void OnAcceptConfirmed();
    void OnAcceptReconfirmed();
    void OnPerformanceTestClicked();

    /// Goes on when the player accepts.
    void Ask(int questionId, int acceptId, int cancelId, void (OptionsMenu::*next)());

    // OptionsMenuVideo.cpp

    void FillDisplayModes();
    void BuildAntialiasingList();
    void GateItems(Options::List list, int level);
    void SelectAllowedItem(Options::List list);
    void OnShaderQualityChanged();
    void OnModelQualityChanged();
    void OnGraphicsAutoClicked();
    void RefreshGraphicsMode();
    GraphicsSettings ReadGraphicsSelection();
    void SelectGraphicsSettings(const GraphicsSettings& settings);
    static int GetHighestLevel();

    void EnableVideoPage();
    uint64_t EstimateMemory(); // megabytes
    MemoryClass ClassifyMemory();
    void UpdateMemoryBar();

    std::array<UI::RadioButton, PageCount> mPageButtons;
    std::array<UI::GenericWidget, PageCount> mPages;
    UI::Button mBack, mAccept, mPerformanceTest, mRename;
    UI::EditText mProfileName;
    std::u16string mShownProfileName; // a profile's name may be longer than the field
    std::array<UI::TextComboBox, Options::ListCount> mLists;
    std::array<SliderWidget, Options::SliderCount> mSliders;
    UI::GenericWidget mReverbLabel;
    UI::RadioButton mAutomatic, mCustom;
    UI::ProgressBar mMemory;

    std::array<uint32_t, Options::VolumeCount> mSavedVolumes{}; // as the menu found them
    std::vector<DisplayModeChoice> mDisplayModes;
    ConfigCallback mRestart;
    bool mHasDetailMoved = false; // the slider of the models
};

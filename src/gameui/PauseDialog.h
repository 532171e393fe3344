#pragma once

#include <array>

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"
#include "kits/script/LuaConfig.h"
#include "ui/Editions.h"

/// The menu of a running match. Matches on this machine stand still while it is open.
///
/// Tutorials have another one, with sections instead of saved games; their mission script says what these
/// are.
class PauseDialog final : public MatchDialog
{
public:
    static constexpr int SectionCount = 6;

    PauseDialog(GameUI& ui, bool isTutorial);

    /// tick: the picture that marks it; "" for none. Sections count from 0, others are ignored.
    void SetTutorialButton(int section, bool isEnabled, const LocString& text, const LocString& help,
                           const char* tick, const LuaConfig::RefFunction& onPressed);

private:
    struct TutorialSectionWidgets
    {
        UI::Button button;
        UI::ArtLabel tick;
        LocString help;
        LuaConfig::RefFunction onPressed;
    };

    void BindButtons();
    void BindSections();
    void Bind(UI::Button& button, const char* name, void (PauseDialog::*onClicked)());

    void OnOpened() override;
    void OnClosed() override;
    bool OnKeyDown(Plat::InputKey key) override;

    void OpenSave();
    void OpenLoad();
    void OpenOptions();
    void Continue();
    bool IsProgressUnsaved() const;
    void AskToQuit();
    void AskToExit();
    void AskToRestart();
    void OnTutorialButton(int section);
    void OnTooltip(const char* button);

    const bool mIsTutorial;
    UI::Button mSave, mLoad, mOptions, mContinue, mQuit, mExit, mRestart;
    UI::TextLabel mTitle, mHelp;
    FEHelpers::EditionLogos mLogos;
    std::array<TutorialSectionWidgets, SectionCount> mSections;
    bool mIsPausedByMenu = false;
};

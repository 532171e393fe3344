#pragma once

#include "kits/host/Input.h"

class GameUI;

/// A screen that opens over the running match, the newest on top. Enter confirms and Escape dismisses it.
///
/// Screens of matches are also opened and closed by their names; a dialog notices that.
class MatchDialog
{
public:
    virtual ~MatchDialog();
    MatchDialog(const MatchDialog&) = delete;
    MatchDialog& operator=(const MatchDialog&) = delete;

    void Open();
    void Close();
    bool IsOpen() const;

    /// Closes it and changes nothing.
    virtual void Dismiss() { Close(); }

protected:
    /// Loads the screen. Without its file the dialog never opens.
    MatchDialog(GameUI& ui, const char* screen);

    virtual void OnOpened() {}
    virtual void OnClosed() {}

    // True when the dialog has used the key; no other screen gets it then.

    virtual bool Confirm() { return false; }
    virtual bool OnKeyDown(Plat::InputKey) { return false; } // comes again while the key is held

    GameUI& mUI;
    const char* const mScreen;

private:
    bool OnInput(const Plat::InputEvent& event);
};

#pragma once

#include <map>
#include <string>
#include <vector>

#include "kits/panel/Widgets.h"

/// The order in which the keyboard goes from one edit field of a screen to the next.
///
///     mOrder.SetFields({"UsernameField", "PasswordField"});
///     mOrder.Attach(mUsername);
class EditFieldTabOrder
{
public:
    explicit EditFieldTabOrder(std::string screenName) : mScreenName(std::move(screenName)) {}

    void SetFields(std::vector<std::string> names) { mFields = std::move(names); }

    /// Fields that hand the keyboard to the next of them when they are full, like the parts of a key.
    void SetAutoFields(std::vector<std::string> names) { mAutoFields = std::move(names); }

    /// Makes the tab key of the field call OnTab.
    void Attach(UI::EditText& field);

    void OnTab(UI::EditText& field, bool isBackwards);

    /// For the changes of a field. The move waits for FocusNext: the key that filled the field is still on
    /// its way.
    void OnFieldFull(UI::EditText& field, const std::u16string& text, bool isByUser);

    /// In every frame.
    void FocusNext();

    // Letter case doesn't count.
    int IndexOfField(std::string_view name) const;     // -1 when absent
    int IndexOfAutoField(std::string_view name) const; // 0 when absent

private:
    void Capture(const std::string& name) const;

    std::string mScreenName;
    std::vector<std::string> mFields, mAutoFields;
    std::string mPending; // the field that has become full
};

namespace FEHelpers
{
/// By the name of an edit field: the widgets that are shown while it has the keyboard.
struct EditFieldHints
{
    std::string screenName;
    std::map<std::string, std::vector<std::string>> widgets;
};

/// The hints outlive the field.
void AddEditFieldHint(UI::EditText& field, EditFieldHints& hints, std::string hintWidget);
void OnEditFieldBeginCapture(const UI::EditText& field, const EditFieldHints& hints);
}

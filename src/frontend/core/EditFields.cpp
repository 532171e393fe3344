#include "frontend/core/EditFields.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/calc/Text.h"
#include "net/core/Text.h"

namespace
{
int FindFieldName(const std::vector<std::string>& names, std::string_view name)
{
    const auto found =
        std::ranges::find_if(names, [=](const std::string& other) { return StrEqualNoCase(other, name); });
    return found == names.end() ? -1 : int(found - names.begin());
}

/// The caret stays where it is while there is nothing to remove.
void Replace(UI::EditText& field, const std::u16string& text)
{
    if (text != field.GetText())
    {
        field.SetText(text);
    }
}
}

void EditFieldTabOrder::Attach(UI::EditText& field)
{
    field.BindEditTextTabbed([this](UI::EditText* from, bool isBackwards) { OnTab(*from, isBackwards); });
}

void EditFieldTabOrder::OnTab(UI::EditText& field, bool isBackwards)
{
    const int index = IndexOfField(field.GetWidgetName()), count = int(mFields.size());
    for (int steps = 1; index >= 0 && steps < count; ++steps)
    {
        const std::string& name = mFields[size_t((index + (isBackwards ? count - steps : steps)) % count)];
        if (UI::EditText next(mScreenName.c_str(), name.c_str()); next.IsVisible() && next.IsEnabled())
        {
            next.StartCapturing();
            return;
        }
    }
}

void EditFieldTabOrder::OnFieldFull(UI::EditText& field, const std::u16string& text, bool isByUser)
{
    if (isByUser && field.GetMaxCharacters() > 0 && int(text.size()) >= field.GetMaxCharacters())
    {
        field.StopCapturing();
        mPending = field.GetWidgetName();
    }
}

void EditFieldTabOrder::FocusNext()
{
    if (mPending.empty())
    {
        return;
    }
    const std::string full = std::exchange(mPending, {});
    if (const auto next = size_t(IndexOfAutoField(full) + 1); next < mAutoFields.size())
    {
        Capture(mAutoFields[next]);
    }
    else if (!mFields.empty())
    {
        Capture(mFields[size_t(IndexOfField(full) + 1) % mFields.size()]);
    }
}

int EditFieldTabOrder::IndexOfField(std::string_view name) const
{
    return FindFieldName(mFields, name);
}

int EditFieldTabOrder::IndexOfAutoField(std::string_view name) const
{
    return std::max(FindFieldName(mAutoFields, name), 0);
}

void EditFieldTabOrder::Capture(const std::string& name) const
{
    UI::EditText(mScreenName.c_str(), name.c_str()).StartCapturing();
}

void FEHelpers::AddEditFieldHint(UI::EditText& field, EditFieldHints& hints, std::string hintWidget)
{
    hints.widgets[field.GetWidgetName()].push_back(std::move(hintWidget));
    field.BindEditTextBeginCapture([&hints](UI::EditText* from) { OnEditFieldBeginCapture(*from, hints); });
}

void FEHelpers::OnEditFieldBeginCapture(const UI::EditText& field, const EditFieldHints& hints)
{
    for (const auto& [name, widgets] : hints.widgets)
    {
        SetWidgetsVisible(hints.screenName.c_str(), widgets, false);
    }
    if (const auto own = hints.widgets.find(field.GetWidgetName()); own != hints.widgets.end())
    {
        SetWidgetsVisible(hints.screenName.c_str(), own->second, true);
    }
}

void FEHelpers::UpdateEditCapture(int tab, UI::EditText& field)
{
    UIFrontEnd* frontEnd = UIFrontEnd::Get();
    const bool isWanted = frontEnd && frontEnd->GetCurrentTab() == tab &&
                          frontEnd->GetMessageBoxes().IsEmpty() && !IsWaitFormShowing();
    if (isWanted != field.IsCapturing())
    {
        if (isWanted)
        {
            field.StartCapturing();
        }
        else
        {
            field.StopCapturing();
        }
    }
}

void FEHelpers::ValidateEditText(UI::EditText& field)
{
    std::u16string text = field.GetText();
    Net::StripToAlphanumeric(text);
    Replace(field, text);
}

void FEHelpers::KeepHexDigits(UI::EditText& field)
{
    std::u16string text = field.GetText();
    std::erase_if(text, [](char16_t character) { return character > 127 || !std::isxdigit(character); });
    Replace(field, text);
}

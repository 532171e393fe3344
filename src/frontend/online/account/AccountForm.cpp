#include "frontend/online/account/AccountForm.h"

#include "frontend/core/UIFrontEnd.h"
#include "net/features/AccountManagementInterface.h"

void AccountForm::BindButtons(const char* submitButton)
{
    BindProxy(mBack, "BackButton");
    BindProxy(mSubmit, submitButton);
    mBack.BindButtonClicked([this](UI::Button*) { GoBack(); });
    mSubmit.BindButtonClicked([this](UI::Button*) { Submit(); });
}

void AccountForm::BindField(UI::EditText& field, const char* name, int maxCharacters)
{
    BindProxy(field, name);
    if (const int limit = field.GetMaxCharacters();
        maxCharacters > 0 && (limit == 0 || limit > maxCharacters))
    {
        field.SetMaxCharacters(maxCharacters);
    }
    field.BindEditTextComplete([this](UI::EditText* from, bool isCancelled, const std::u16string&) {
        if (!isCancelled) // a field keeps Enter to itself, and gives up the keyboard for it
        {
            mWaitingFocus = from;
            SubmitByKey();
        }
    });

    mFields.push_back(&field);
    std::vector<std::string> names;
    for (const UI::EditText* each : mFields)
    {
        names.push_back(each->GetWidgetName());
    }
    mTabOrder.SetFields(std::move(names));
    mTabOrder.Attach(field);
}

void AccountForm::BindNameField(UI::EditText& field, const char* name)
{
    BindField(field, name, MaxNameLength);
    field.SetIMEEnabled(false);
    field.BindEditTextChanged([](UI::EditText* changed, const std::u16string&, bool isByUser) {
        if (isByUser)
        {
            FEHelpers::ValidateEditText(*changed);
        }
    });
}

void AccountForm::ClearFields()
{
    for (UI::EditText* field : mFields)
    {
        field->SetText({});
    }
}

void AccountForm::OnUpdate(UI::Screen*, float, bool, bool)
{
    UpdateFocus();
}

bool AccountForm::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    const bool isEnter = event.type == Plat::InputEvent::Press && event.key == Plat::Key_Enter;
    if (isEnter)
    {
        SubmitByKey();
    }
    return isEnter;
}

void AccountForm::SubmitByKey()
{
    if (!IsCovered())
    {
        Submit();
    }
}

bool AccountForm::IsCovered() const
{
    return FEHelpers::IsWaitFormShowing() || !GetFrontEnd()->GetMessageBoxes().IsEmpty();
}

void AccountForm::Focus(UI::EditText& field)
{
    mWaitingFocus = &field;
    UpdateFocus();
}

void AccountForm::UpdateFocus()
{
    if (IsCovered())
    {
        if (const auto field = std::ranges::find_if(mFields, &UI::EditText::IsCapturing);
            field != mFields.end())
        {
            (*field)->StopCapturing();
            mWaitingFocus = mWaitingFocus ? mWaitingFocus : *field;
        }
    }
    else if (UI::EditText* field = std::exchange(mWaitingFocus, nullptr); field && IsActive())
    {
        field->StartCapturing();
    }
}

bool AccountForm::Refuse(UI::EditText& field, AccountMessage message)
{
    Tell(message);
    Focus(field);
    return false;
}

void AccountForm::Wait(int textId, FEHelpers::Waiter waiter)
{
    constexpr int pleaseWait = 559030;
    FEHelpers::ShowWaitForm(pleaseWait, textId, std::move(waiter));
}

void AccountForm::AddQuestions(UI::TextComboBox& combo, std::span<const Net::SecretQuestion> questions)
{
    for (const Net::SecretQuestion& question : questions)
    {
        combo->AddItem("", question.text, question.id);
    }
}

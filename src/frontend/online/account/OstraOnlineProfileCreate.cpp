#include "frontend/online/account/OstraOnlineProfileCreate.h"

#include "frontend/core/FEOnline.h"
#include "frontend/online/account/OstraOnlineProfileSelect.h"
#include "kits/fault/Fault.h"
#include "net/core/Text.h"
#include "net/features/AccountManagementInterface.h"

void OstraOnlineProfileCreate::BindWidgets()
{
    BindButtons("CreateButton");
    BindNameField(mName, "ProfileNameField");
}

void OstraOnlineProfileCreate::OnActivate(UI::Screen*, bool isActive)
{
    mSubmit.Enable();
    if (isActive)
    {
        Focus(mName);
    }
}

void OstraOnlineProfileCreate::GoBack()
{
    ClearFields();
    GetFrontEnd()->ShowForm(OstraOnlineProfileSelect::Name);
}

void OstraOnlineProfileCreate::OnClickCreate()
{
    constexpr AccountMessage badCharacters{555440, 555441};
    constexpr int creating = 561250;
    const std::u16string name = mName.GetText();
    if (name.size() < MinNameLength)
    {
        Refuse(mName, AccountMessages::NameTooShort);
    }
    else if (Net::HasNonAlphanumeric(name))
    {
        dbTimeStampedTracefAux("OstraOnlineProfileCreate::OnClickCreate - invalid profile name [%ws]", name);
        Refuse(mName, badCharacters);
    }
    else
    {
        mSubmit.Disable();
        Wait(creating, [this](const Net::Event& event) { return OnOutcome(event); });
        FEOnline::AccountManagement()->CreateProfile(Net::LocalController, name);
    }
}

bool OstraOnlineProfileCreate::OnOutcome(const Net::Event& event)
{
    // By result, from 1: created, name taken, too many profiles, name not allowed, failed.
    static constexpr AccountMessage messages[] = {
        {555424, 555425}, {555430, 555431}, {555442, 555443}, {555446, 555447}, {562120, 562121}};
    const auto* outcome = event.As<Net::CreateProfileEvent>();
    if (!outcome)
    {
        return false;
    }
    mSubmit.Enable();
    GetFrontEnd()->ShowForm(OstraOnlineProfileSelect::Name);
    if (const uint32_t index = outcome->request.result - 1; index < std::size(messages))
    {
        Tell(messages[index]);
    }
    if (outcome->success)
    {
        ClearFields();
    }
    return true;
}

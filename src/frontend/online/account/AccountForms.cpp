#include "frontend/online/account/AccountForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/online/account/OstraOnlineAccountCreate.h"
#include "frontend/online/account/OstraOnlineAccountDetails.h"
#include "frontend/online/account/OstraOnlineAgreement.h"
#include "frontend/online/account/OstraOnlineChangePassword.h"
#include "frontend/online/account/OstraOnlineProfileCreate.h"
#include "frontend/online/account/OstraOnlineProfileSelect.h"
#include "frontend/online/account/OstraOnlineResetPassword.h"

namespace
{
template<class... Forms> void AddByName(FormFactories& forms)
{
    (forms.Add<Forms>(Forms::Name), ...);
}
}

void RegisterAccountForms(FormFactories& forms)
{
    AddByName<OstraOnlineAccountCreate, OstraOnlineAgreement, OstraOnlineProfileSelect,
              OstraOnlineProfileCreate, OstraOnlinePasswordConfirmationForm, OstraOnlineAccountDetails,
              OstraOnlineChangePassword, OstraOnlineResetPassword, OstraOnlineResetPasswordSecretAnswerForm>(
        forms);
}

#include "frontend/online/OnlineForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/online/DownloadProgress.h"
#include "frontend/online/OnlineWidget.h"
#include "frontend/online/OstraOnlineConnectionProblemForm.h"
#include "frontend/online/OstraOnlineLogin.h"
#include "frontend/online/OstraOnlineNewsScreen.h"
#include "frontend/online/OstraOnlineTabs.h"
#include "frontend/online/account/AccountForms.h"
#include "frontend/online/stats/StatsForms.h"

void RegisterOnlineForms(FormFactories& forms)
{
    forms.Add<OstraOnlineTabs>("OstraOnlineTabs");
    forms.Add<OstraOnlineLogin>("OstraOnlineLogin");
    forms.Add<DownloadProgress>(DownloadProgress::Name);
    RegisterAccountForms(forms);
    forms.Add<OstraOnlineNewsScreen>(OstraOnlineNewsScreen::Name);
    forms.Add<OstraOnlineConnectionProblemForm>("OstraOnlineConnectionProblem");
    forms.Add<OnlineWidget>("OnlineWidget");
    RegisterStatsForms(forms);
}

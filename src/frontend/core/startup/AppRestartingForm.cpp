#include "frontend/core/startup/AppRestartingForm.h"

#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/startup/LoadResourcesStep.h"
#include "kits/core/Inv.h"
#include "kits/panel/ScreenManager.h"

AppRestartingForm::AppRestartingForm() : FrontEndForm("AppRestartingForm")
{
    const auto flush = InitList::EntryLoadVoid([] { Inv::Warehouse::Flush(); });
    mSteps.Register(new InitList::EntryTemplate(flush, InitList::NoUnload), "Flush Resources");
    mSteps.Register(new LoadResourcesStep, "Load Resources");
}

void AppRestartingForm::ShowStill()
{
    AppRestartingForm form; // lets go of the screen at the end, which stays
    form.AttachScreen();
    UI::ScreenManager::i()->ActivateScreen(form.GetScreenName().c_str(), 1);
    UI::ScreenManager::i()->Flush();
}

void AppRestartingForm::BindWidgets()
{
    BindProxy(mProgress, "barLoading");
    mProgress.SetRange(0, 1);
    FEHelpers::BindBackgrounds(*this, mArt);
}

void AppRestartingForm::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        mSteps.Unload(); // so that it runs again
        mProgress.SetProgress(0);
        SetupProductLoadingArt(mArt, true);
    }
}

void AppRestartingForm::OnUpdate(UI::Screen*, float, bool isFirst, bool)
{
    if (isFirst)
    {
        return;
    }
    const InitList::LoadResult result = mSteps.Load();
    mProgress.SetProgress(mSteps.LoadProgress());
    if (result != InitList::NotFinished)
    {
        UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
        GetFrontEnd()->SetRequest(UIFrontEnd::EnterMenus);
    }
}

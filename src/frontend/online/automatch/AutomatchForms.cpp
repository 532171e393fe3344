#include "frontend/online/automatch/AutomatchForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/online/automatch/AutoMatchForm.h"

void RegisterAutomatchForms(FormFactories& forms)
{
    forms.Add<AutoMatchForm>(AutoMatchForm::Name);
}

#include "frontend/lobby/LobbyForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/lobby/GameCreateForm.h"
#include "frontend/lobby/GamePasswordPopup.h"
#include "frontend/lobby/GameSelectForm.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/lobby/OnlinePlayerListPopup.h"
#include "frontend/lobby/RaceSelectionPopup.h"

void RegisterLobbyForms(FormFactories& forms)
{
    forms.Add<GameCreateForm>(GameCreateForm::Name);
    forms.Add<GamePasswordPopup>(GamePasswordPopup::Name);
    forms.Add<GameSelectForm>(GameSelectForm::Name);
    forms.Add<GameSetupForm>(GameSetupForm::Name);
    forms.Add<OnlinePlayerListPopup>(OnlinePlayerListPopup::Name);
    forms.Add<RaceSelectionPopup>(RaceSelectionPopup::Name);
}

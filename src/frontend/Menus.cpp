#include "frontend/Menus.h"

#include "frontend/core/UIFrontEnd.h"
#include "frontend/lobby/LobbyForms.h"
#include "frontend/menus/MenuForms.h"
#include "frontend/online/OnlineForms.h"
#include "frontend/online/automatch/AutomatchForms.h"
#include "frontend/online/chat/ChatForms.h"

std::unique_ptr<FrontEndFactory> CreateMenusFactory()
{
    auto menus = std::make_unique<UIFrontEndFactory>();
    FormFactories& forms = menus->GetForms();
    RegisterMenuForms(forms);
    RegisterLobbyForms(forms);
    RegisterOnlineForms(forms);
    RegisterAutomatchForms(forms);
    RegisterChatForms(forms);
    return menus;
}

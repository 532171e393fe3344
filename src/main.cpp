#include "app/GameApp.h"
#include "app/MainLoop.h"
#include "kits/fault/Crash.h"
#include "kits/pack/ModInterface.h"
#include "mods/halvorn/Library.h"

int main()
{
    MiniDmpSender sender("Ostra", "Hvn", "0.0.0.0", nullptr, 0);
    dbSetSender(&sender);
    RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);

    GameApp application;
    return RunApplicationGuarded();
}

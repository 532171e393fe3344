#pragma once

#include "dca/ActionDatabase.h"
#include "kits/core/Inv.h"
#include "renderanim/startup/Init.h"

/// What the application starts for models and their actions. The device and "Data:" must be there.
class ModelsAndActions
{
public:
    ModelsAndActions()
    {
        EXPECT_TRUE(dca::CommandBPDatabase::Setup("Data:"));
        EXPECT_TRUE(ra::Init::Setup("Data:"));
        dca::ActionDatabase::Setup("Data:art\\actions\\");
    }
    ~ModelsAndActions()
    {
        dca::ActionDatabase::Destroy();
        Inv::Shutdown();
        ra::Init::Shutdown();
        dca::CommandBPDatabase::Shutdown();
    }
    ModelsAndActions(const ModelsAndActions&) = delete;
};

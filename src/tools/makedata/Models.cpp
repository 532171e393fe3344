#include "tools/makedata/Models.h"

#include "kits/fault/Fault.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/mesh/MeshLoaders.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/startup/Init.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/modeller/ModelFile.h"

namespace
{
void CollectWarnings(std::span<const std::string> lines, uint32_t, void* list)
{
    std::ranges::copy(lines, std::back_inserter(*static_cast<std::vector<std::string>*>(list)));
}
}

ModelLibrary::ModelLibrary()
{
    LightManager::Create();
    ra::Init::RegisterLoaders();
    dbWarningHandlerAdd(ArtChannel, CollectWarnings, &mWarnings);
}

ModelLibrary::~ModelLibrary()
{
    dbWarningHandlerRmv(ArtChannel, CollectWarnings, &mWarnings);
    Inv::Shutdown();
    ra::AnimLoaders::ClearLoaders();
    ra::MeshLoaders::ClearLoaders();
    LightManager::Destroy();
}

void ModelLibrary::RefuseWarnings() const
{
    dbFlushQueuedMessages();
    if (!mWarnings.empty())
    {
        throw std::runtime_error(mWarnings.front());
    }
}

void MakeModels(Arguments names)
{
    if (names.empty())
    {
        throw std::runtime_error("name the recipes, which lie in " + std::string(RecipeFolder));
    }
    const ModelLibrary library;
    for (const std::string& name : names)
    {
        const Modeller::Value recipe = Modeller::LoadRecipe(RecipeFolder, name);
        Modeller::WriteModel(name, recipe);
        if (!ra::RMLoad(Modeller::GetModelName(name, recipe).c_str()))
        {
            throw std::runtime_error("the model " + name + " can't be read back");
        }
        library.RefuseWarnings();
    }
}

#include "simvis/GameEngineDCAInterface.h"

#include "dca/CommandDatabase.h"
#include "dca/KeyText.h"
#include "kits/fault/Assert.h"
#include "renderanim/model/RenderModel.h"
#include "simvis/blueprint/AnimatorBlueprint.h"

namespace
{
/// Lives until the warehouse is flushed. A placeholder says nothing about the model that was asked for.
const dca::DataBP* FindDefinition(const char* name)
{
    const auto* blueprint = name ? FetchAnimatorBlueprint(name).Data<AnimatorBlueprint>() : nullptr;
    const auto* model = blueprint ? blueprint->GetModel().Data<ra::RenderModel>() : nullptr;
    return model && !model->IsPlaceholder() ? &model->GetData() : nullptr;
}
}

void GameEngineDCAInterface::SetCommandDisabled(const char* command, bool isDisabled)
{
    AssertMainThread();
    if (const dca::CommandBPDatabase* database = dca::CommandBPDatabase::Instance(); database && command)
    {
        database->SetFunctionSuppressed(command, isDisabled);
    }
}

void GameEngineDCAInterface::SetEngineCommandsDisabled(bool areDisabled)
{
    for (const char* command :
         {"fx_attach", "fx_orphan", "sound_attach", "sound_orphan", "physics_sphere_explosion",
          "physics_sphere_explosion_marker", "physics_cube_explosion_marker"})
    {
        SetCommandDisabled(command, areDisabled);
    }
}

bool GameEngineDCAInterface::GetModelStates(const char* blueprint, std::vector<State>& out)
{
    const dca::DataBP* definition = FindDefinition(blueprint);
    if (!definition)
    {
        return false;
    }
    for (const dca::DataBP::Machine& machine : definition->GetMachines())
    {
        State& state = out.emplace_back();
        state.name = dca::GetText(machine.name);
        state.initial = dca::GetText(machine.initial);
        for (const dca::Key value : machine.states)
        {
            state.values.emplace_back(dca::GetText(value));
        }
    }
    return true;
}

bool GameEngineDCAInterface::GetModelVariables(const char* blueprint, std::vector<Variable>& out)
{
    const dca::DataBP* definition = FindDefinition(blueprint);
    if (!definition)
    {
        return false;
    }
    for (const dca::DataBP::Variable& variable : definition->GetVariables())
    {
        out.push_back(
            {std::string(dca::GetText(variable.name)), variable.initial, variable.minimum, variable.maximum});
    }
    return true;
}

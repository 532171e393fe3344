#include "renderanim/structures/BuildingCommands.h"

#include <cstdlib>

#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"
#include "dca/KeyText.h"
#include "kits/fault/Fault.h"
#include "renderanim/mesh/MeshGroupInstance.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/structures/DestructibleBuildingMesh.h"
#include "renderanim/structures/MangledName.h"

namespace ra
{
namespace
{
/// What a command acts on.
struct BuildingPanel
{
    /// Calls back with the name as each of the panel's accessories has it in the model's data.
    template<class F> void ForEachAccessory(std::string_view name, F callback) const
    {
        for (const std::string& prefix : node.accessoryPrefixes)
        {
            std::string mangled(name);
            MangledName(prefix).ApplyToString(mangled);
            callback(dca::GetKey(mangled));
        }
    }

    RenderModelInstance& model;
    DestructibleBuildingMeshInstance& building;
    uint32_t id;
    const PanelNode& node;
};

/// Null when the model has none.
DestructibleBuildingMeshInstance* FindBuilding(const RenderModelInstance& model)
{
    auto* root = dynamic_cast<MeshGroupInstance*>(model.GetMeshInstance());
    if (!root)
    {
        return nullptr;
    }
    for (MeshGroupInstance::Child& child : root->GetChildren())
    {
        if (auto* building = dynamic_cast<DestructibleBuildingMeshInstance*>(child.instance.get()))
        {
            return building;
        }
    }
    dbTracef("DESTRUCTIBLE BUILDINGS -- Could not set panel state");
    return nullptr;
}

uint32_t GetWhole(const dca::CommandParameters& parameters, unsigned index)
{
    return uint32_t(std::strtol(dca::GetText(parameters.GetKey(index)).data(), nullptr, 10));
}

/// Its first parameter names a panel, and all must be there.
class PanelCommand : public dca::CommandFunction
{
public:
    using Run = void (*)(const BuildingPanel& panel, const dca::CommandParameters& parameters);

    PanelCommand(const char* name, Run run, std::span<const char* const> parameters)
        : mName(name), mRun(run), mParameters(parameters)
    {}

    unsigned GetParameterCount() const override { return unsigned(mParameters.size()); }
    const char* GetParameterName(unsigned index) const override
    {
        return index < mParameters.size() ? mParameters[index] : RefuseIndex(index);
    }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        RenderModelInstance* model = DCAContext::FindInstance(context);
        for (unsigned i = 0; i < mParameters.size(); ++i)
        {
            model = parameters.GetKey(i) == dca::Key::INVALID ? nullptr : model;
        }
        if (DestructibleBuildingMeshInstance* building = model ? FindBuilding(*model) : nullptr)
        {
            const uint32_t id = GetWhole(parameters, 0);
            const auto& mesh = static_cast<const DestructibleBuildingMesh&>(building->GetMesh());
            mRun({*model, *building, id, mesh.GetNode(id)}, parameters);
        }
    }

private:
    virtual const char* RefuseIndex(unsigned index) const
    {
        dbFatalfAux("Invalid parameter index [%d] for '%s'", index, mName);
    }

    const char* const mName;
    const Run mRun;
    const std::span<const char* const> mParameters;
};

constexpr const char* AccessoryEventParameters[] = {"panelID", "event"};

void SetAccessoryEvent(const BuildingPanel& panel, const dca::CommandParameters& parameters)
{
    panel.ForEachAccessory(dca::GetText(parameters.GetKey(1)), [&](dca::Key event) {
        panel.model.GetData().SetEvent(event, &panel.model.GetContext());
    });
}

constexpr const char* AccessoryStateParameters[] = {"panelID", "stateMachine", "state"};

void SetAccessoryState(const BuildingPanel& panel, const dca::CommandParameters& parameters)
{
    panel.ForEachAccessory(dca::GetText(parameters.GetKey(1)), [&](dca::Key machine) {
        panel.model.GetData().SetState(machine, parameters.GetKey(2), &panel.model.GetContext());
    });
}

void SetVariableOfAccessories(const BuildingPanel& panel, std::string_view name, float value)
{
    panel.ForEachAccessory(name, [&](dca::Key variable) {
        panel.model.GetData().SetVariable(variable, value, &panel.model.GetContext());
    });
}

constexpr const char* AccessoryVariableParameters[] = {"panelID", "variable", "value"};

void SetAccessoryVariable(const BuildingPanel& panel, const dca::CommandParameters& parameters)
{
    SetVariableOfAccessories(panel, dca::GetText(parameters.GetKey(1)), parameters.GetNumber(2));
}

constexpr const char* DestructionParameters[] = {"panelID",          "accessoryCritical", "variation",
                                                 "damaged",          "northDamaged",      "southDamaged",
                                                 "eastDamaged",      "westDamaged",       "northWestDamaged",
                                                 "northEastDamaged", "southWestDamaged",  "southEastDamaged"};

void SetDestructionState(const BuildingPanel& panel, const dca::CommandParameters& parameters)
{
    constexpr unsigned firstDirection = 4;
    uint32_t directions = 0;
    for (unsigned bit = 0; bit < 8; ++bit)
    {
        directions |= GetWhole(parameters, firstDirection + bit) << bit;
    }
    // before the variables, whose behaviours may change the aliases that the parameters stand for
    const uint32_t variation = GetWhole(parameters, 2), state = GetWhole(parameters, 3);
    SetVariableOfAccessories(panel, "CriticalState", float(int32_t(GetWhole(parameters, 1))));
    DestructibleBuildingMesh::SetNodeState(panel.id, panel.building, variation, state, directions & 0xFF);
    if (ObjectScar::Record* scars = panel.model.GetScarRecord())
    {
        scars->RequestRebuild();
    }
}

class DestructionCommand : public PanelCommand
{
public:
    DestructionCommand()
        : PanelCommand("panel_set_destruction_state", SetDestructionState, DestructionParameters)
    {}

private:
    const char* RefuseIndex(unsigned index) const override
    {
        dbTracef(
            "DESTRUCTIBLE BUILDING DCA --- Invalid parameter index [%d] for 'panel_set_destruction_state'",
            index);
        return "";
    }
};
}

void AddBuildingCommands(dca::CommandGroup& commands)
{
    const auto add = [&](const char* name, PanelCommand::Run run, std::span<const char* const> parameters) {
        commands.Add(name, std::make_unique<PanelCommand>(name, run, parameters));
    };
    add("panel_accessory_event", SetAccessoryEvent, AccessoryEventParameters);
    add("panel_set_accessory_state", SetAccessoryState, AccessoryStateParameters);
    add("panel_set_accessory_variable", SetAccessoryVariable, AccessoryVariableParameters);
    commands.Add("panel_set_destruction_state", std::make_unique<DestructionCommand>());
    commands.Add("damage_building", std::make_unique<DestructionCommand>());
}
}

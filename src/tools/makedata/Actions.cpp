#include "dca/ActionDatabase.h"
#include "kits/vault/Chunky.h"
#include "tools/makedata/Commands.h"

namespace
{
constexpr const char* folder = "Data:art\\actions\\";

struct Parameter
{
    const char *name, *value;
};

/// What is not given has the default of the command list.
struct Step
{
    float time; // seconds
    const char* command;
    std::vector<Parameter> parameters;
};

struct Recipe
{
    const char* name;
    std::vector<Step> steps;
};

const std::vector<Recipe>& GetRecipes()
{
    const Step blast{0, "sound_attach", {{"patch", "weapons/blast"}}};
    static const std::vector<Recipe> recipes = {
        {"rifle", {{0, "sound_attach", {{"patch", "weapons/rifle"}, {"marker", "fx_muzzle"}}}}},
        {"cannon",
         {{0, "sound_attach", {{"patch", "weapons/cannon"}, {"marker", "fx_muzzle"}}},
          {0, "vehiclephysics_recoil", {{"marker", "fx_muzzle"}, {"strength", "-6"}}}}},
        {"hit_cannon", {blast}},
        {"hit_cannon_armour",
         {blast,
          {0, "dynamic_marker", {{"name", "hit"}, {"intersect", "true"}}},
          {0, "OS_CreateLocalScar", {{"marker", "hit"}, {"scale", "0.9"}, {"randRotation", "true"}}},
          {0, "vehiclephysics_recoil", {{"marker", "hit"}, {"strength", "-4"}}}}},
        {"impact_cannon", {blast}},
        {"impact_cannon_water", {blast}},
        {"footstep", {{0, "sound_attach", {{"patch", "units/step"}}}}},
        {"death_vehicle", {blast, {0, "camshake", {{"strength", "0.2"}, {"duration", "0.4"}}}}},
        {"death_building", {blast, {0, "camshake", {{"strength", "0.35"}, {"duration", "0.8"}}}}},
        {"sink", {{0, "vehiclephysics_toggle", {{"enable", "false"}}}}},
        {"ride",
         {{0,
           "animator_attach",
           {{"self_marker", "seat"}, {"target", "carrier"}, {"target_marker", "commander"}}}}},
        {"team_colour", {{0, "set_team_colour", {{"player id", "%player"}}}}},
        {"no_team_colour", {{0, "restore_team_colour", {}}}},
        {"outline", {{0, "set_unit_occlusion", {{"mode", "%side"}}}}},
        {"no_outline", {{0, "remove_unit_occlusion", {}}}},
        {"highlight",
         {{0,
           "animator_highlight",
           {{"diffuse R", "40"},
            {"diffuse G", "40"},
            {"diffuse B", "34"},
            {"specular R", "70"},
            {"specular G", "70"},
            {"specular B", "60"}}}}},
        {"no_highlight", {{0, "animator_highlight", {{"enable", "off"}}}}},
    };
    return recipes;
}

dca::Command MakeCommand(const Step& step)
{
    dca::Command command;
    command.blueprint = dca::CommandBPDatabase::Instance()->FindCommandBP(step.command);
    if (!command.blueprint)
    {
        throw std::runtime_error(std::string("the command list lacks ") + step.command);
    }
    command.time = step.time;
    for (const dca::CommandParameterBP& parameter : command.blueprint->parameters)
    {
        command.values.push_back(dca::Command::MakeValue(parameter.defaultValue));
    }
    for (const Parameter& given : step.parameters)
    {
        const auto& known = command.blueprint->parameters;
        const auto found =
            std::find_if(known.begin(), known.end(), [&](const auto& p) { return p.name == given.name; });
        if (found == known.end())
        {
            throw std::runtime_error(std::string(step.command) + " has no parameter " + given.name);
        }
        command.values[size_t(found - known.begin())] = dca::Command::MakeValue(given.value);
    }
    return command;
}

void Write(const Recipe& recipe)
{
    std::vector<dca::Command> commands;
    std::transform(recipe.steps.begin(), recipe.steps.end(), std::back_inserter(commands), MakeCommand);
    const std::string path = std::string(folder) + recipe.name + ".action";
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
    if (!stream)
    {
        throw std::runtime_error("can't write " + path);
    }
    Chunky chunky(*stream);
    dca::Action(dca::GetKey(recipe.name), std::move(commands)).Save(chunky);
    if (!stream->Close())
    {
        throw std::runtime_error("can't write " + path);
    }
}

void ReadBack()
{
    dca::ActionDatabase::Setup(folder);
    for (const Recipe& recipe : GetRecipes())
    {
        const dca::Action* action =
            dca::ActionDatabase::Instance()->GetActions().FindAction(dca::GetKey(recipe.name));
        if (!action || action->GetCommands().size() != recipe.steps.size())
        {
            throw std::runtime_error(std::string("can't read back the action ") + recipe.name);
        }
    }
    dca::ActionDatabase::Destroy();
}
}

void MakeActions(Arguments)
{
    if (!dca::CommandBPDatabase::Setup("Data:"))
    {
        throw std::runtime_error("the command list can't be read");
    }
    for (const Recipe& recipe : GetRecipes())
    {
        Write(recipe);
    }
    ReadBack();
    dca::CommandBPDatabase::Shutdown();
}

/*
 * Turns a recipe into a model file. WriteModel keeps the Rig and the RenderModel, hands references
 * to them in a Draft through a fixed chain of steps that add to the model, and then saves it with
 * the extras gathered on the way. Conditions given as text are resolved by ReadCondition against
 * the events, states and variables already in the model, so those have to be declared first.
 * Positions are multiplied by the draft's scale as they enter the model.
 */
#include "tools/makedata/modeller/ModelFile.h"

#include "renderanim/model/RenderModel.h"

namespace Modeller
{
namespace
{
void AddSkeleton(Draft& draft)
{
    const std::vector<Bone>& bones = draft.rig.GetBones();
    if (bones.empty())
    {
        return;
    }
    auto skeleton = std::make_unique<ra::Skeleton>();
    for (const Bone& bone : bones)
    {
        // Bones are given by their place in the model, but are added relative to their parent.
        // With the parent at height 1, the child at 1.5 and a scale of 100, the child's offset is
        // 50.
        const Vector3f local = bone.parent < 0 ? bone.at : bone.at - bones[size_t(bone.parent)].at;
        skeleton->AddBone(bone.name, bone.parent, Matrix43::FromTranslation(local * draft.scale));
    }
    skeleton->FinishSkeleton();
    draft.model.SetSkeleton(std::move(skeleton));
}

/// Recipes place them in the model, files against their bones.
void AddMarkers(Draft& draft)
{
    for (const auto& [name, given] : draft.recipe["markers"].GetFields())
    {
        ra::Marker marker{KeyOf(name)};
        marker.transform = given.GetPlacement();
        if (given["bone"])
        {
            const Bone& bone = draft.rig.GetBones()[size_t(draft.rig.Find(given["bone"].GetText(), given))];
            marker.parent = KeyOf(bone.name);
            // Both places are still in the recipe's units here, so the bone has to be subtracted
            // before the scaling below.
            marker.transform.row[3] -= bone.at;
        }
        marker.transform.row[3] *= draft.scale;
        draft.model.AddMarker(marker);
    }
}

void AddLightsAndCameras(Draft& draft)
{
    for (const auto& [name, given] : draft.recipe["lights"].GetFields())
    {
        const Vector3f colour = given["colour"].GetColour();
        ra::LightInfo light;
        light.name = KeyOf(name);
        light.type = ra::LightInfo::Point;
        light.position = given["at"].GetVector() * draft.scale;
        light.colour = {colour.x, colour.y, colour.z, 1};
        light.attenuationStart = given["from"].GetNumber();
        light.attenuationEnd = given["to"].GetNumber();
        draft.model.AddLight(light);
    }
    for (const auto& [name, given] : draft.recipe["cameras"].GetFields())
    {
        ra::ModelCamera added{name};
        Math::Matrix43f placement = given.GetPlacement();
        // Only the translation row is scaled; scaling the others would stretch the camera's axes.
        placement.row[3] *= draft.scale;
        added.camera.SetWorldTransform(Matrix4::FromMatrix43(placement));
        added.camera.SetFov(given["view"].GetNumber() * Math::Pi / 180);
        added.camera.SetClipPlanes(given["near"].GetNumber(), given["far"].GetNumber());
        draft.model.AddCamera(added);
    }
}

void AddProperties(Draft& draft)
{
    for (const auto& [name, given] : draft.recipe["properties"].GetFields())
    {
        if (given.IsText())
        {
            draft.model.GetCustomAttributes().SetName(name, given.GetText());
        }
        else
        {
            draft.model.GetCustomAttributes().SetFloat(name, given.GetNumber());
        }
    }
}

void AddBehaviours(Draft& draft)
{
    for (const Value& given : draft.recipe["behaviours"].GetList())
    {
        dca::BehaviourBP behaviour;
        behaviour.name = given["start"].GetText();
        behaviour.condition = ReadCondition(given["when"], draft.model.GetData());
        // The behaviour's name doubles as the key of the action it starts.
        behaviour.startAction = dca::GetKey(behaviour.name.c_str());
        draft.model.GetBehaviours().AddBehaviour(behaviour);
    }
}

// Tries the term as an event, then as the state of a machine, then as the comparison of a
// variable, and refuses what fits none. Spaces must part the words: "Speed>=2" would be one name
// without a sign.
dca::SubCondition ReadTerm(const Value& term, const dca::DataBP& data)
{
    std::istringstream words(term.GetText());
    std::string name, sign, value;
    words >> name >> sign >> value;
    const dca::Key key = dca::GetKey(name.c_str());
    if (sign.empty() && data.FindEventIndex(key) >= 0)
    {
        return dca::SubCondition::OnEvent(key);
    }
    if (const int machine = data.FindMachineIndex(key); machine >= 0 && (sign == "==" || sign == "~="))
    {
        dca::SubCondition inState = dca::SubCondition::InState(key, dca::GetKey(value.c_str()));
        inState.negate = sign == "~=";
        // An undeclared state falls through to the comparison below, which refuses it unless a
        // variable has the same name and the value is a number.
        if (std::ranges::count(data.GetMachines()[size_t(machine)].states, inState.state) > 0)
        {
            return inState;
        }
    }
    constexpr std::string_view signs[] = {"==", "~=", "<", ">", "<=", ">="}; // as comparisons are numbered
    const auto comparison = std::ranges::find(signs, sign);
    float number = 0;
    if (data.FindVariableIndex(key) < 0 || comparison == std::end(signs) ||
        !(std::istringstream(value) >> number))
    {
        term.Refuse("is no event, state or comparison of this model: " + term.GetText());
    }
    // The place in the list is the number of the comparison: "Speed >= 2" gives 5 and 2.
    return dca::SubCondition::Compares(key, uint32_t(comparison - signs), number);
}
}

dca::ConditionBP ReadCondition(const Value& terms, const dca::DataBP& data)
{
    dca::ConditionBP condition;
    for (const Value& term : terms.GetList())
    {
        condition.terms.push_back(ReadTerm(term, data));
    }
    const Value alternatives = terms["any"];
    for (const Value& term : alternatives.GetList())
    {
        condition.terms.push_back(ReadTerm(term, data));
        // The group sets apart the terms of which one is enough from those that must all hold.
        condition.terms.back().group = 1;
    }
    return condition;
}

void AddData(Draft& draft)
{
    dca::DataBP& data = draft.model.GetData();
    for (const Value& name : draft.recipe["events"].GetList())
    {
        data.AddEvent(dca::GetKey(name.GetText().c_str()));
    }
    for (const auto& [machine, states] : draft.recipe["states"].GetFields())
    {
        for (const Value& state : states.GetList())
        {
            data.AddState(dca::GetKey(machine.c_str()), dca::GetKey(state.GetText().c_str()));
        }
    }
    for (const auto& [name, given] : draft.recipe["variables"].GetFields())
    {
        // The third entry is passed ahead of the first two and may be left out: [1, 5] passes 0,
        // 1, 5, and [1, 5, 2] passes 2, 1, 5.
        data.AddVariable({dca::GetKey(name.c_str()), given.At(2).GetNumber(0), given.At(0).GetNumber(),
                          given.At(1).GetNumber(), bool(given["wraps"])});
    }
}

std::string Draft::GetMaterialName(const std::string& picture) const
{
    return picture.empty() ? recipeName : recipeName + "_" + picture;
}

std::string GetModelName(const std::string& recipeName, const Value& recipe)
{
    return recipe["folder"].GetText("art\\models\\halvorn") + "\\" + recipeName;
}

void WriteModel(const std::string& recipeName, const Value& recipe)
{
    const Rig rig(recipe["bones"]);
    ra::RenderModel model;
    Draft draft{recipeName, GetModelName(recipeName, recipe), recipe, rig,
                model,      recipe["enlarge"].GetNumber(1)};
    model.SetName(draft.modelName.c_str());
    // AddData comes before AddBehaviours and AddMeshes because both read conditions; with nothing
    // declared yet, ReadTerm would refuse every term.
    for (const auto step : {AddSkeleton, AddMarkers, AddLightsAndCameras, AddProperties, AddData,
                            AddBehaviours, AddAnimations, AddMotions, AddMeshes})
    {
        step(draft);
    }
    ra::SaveModel(draft.modelName.c_str(), model, draft.extras);
}
}

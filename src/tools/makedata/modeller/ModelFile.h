#pragma once

#include "renderanim/model/ModelWriter.h"
#include "tools/makedata/modeller/Rig.h"

namespace dca
{
class ConditionBP;
class DataBP;
}

namespace Modeller
{
/// The name by which the game loads the model of a recipe.
std::string GetModelName(const std::string& recipeName, const Value& recipe);

/// Writes the model, and its textures beside it. Needs a device, which may be the null device, and the
/// loaders of meshes and animations. Throws std::runtime_error when the recipe is wrong or a file can't be
/// written.
void WriteModel(const std::string& recipeName, const Value& recipe);

/// A model on its way from the recipe to the file.
struct Draft
{
    std::string recipeName, modelName;
    const Value& recipe;
    const Rig& rig;
    ra::RenderModel& model;
    float scale; // from the recipe's metres to the file's
    ra::ModelFileExtras extras{};

    /// Of a picture; "" is the atlas. They differ from those of every model that this one may be merged with.
    std::string GetMaterialName(const std::string& picture) const;
};

// The steps of WriteModel, in their order.
void AddData(Draft& draft);
void AddMeshes(Draft& draft);
void AddAnimations(Draft& draft);
void AddMotions(Draft& draft);

/// Terms that must all hold, and under `any` terms of which one must: "Speed >= 2", "Posture ~= dead",
/// "Fire". Names that the model has not declared are refused.
dca::ConditionBP ReadCondition(const Value& terms, const dca::DataBP& data);
}

#pragma once

#include <string>
#include <vector>

#include "renderanim/MaterialChunk.h"
#include "renderanim/mesh/AutoLod.h"

class ByteStream;
namespace sp
{
class Texture;
}

/// Model files for tools, which fill a RenderModel and need not finish it. The loaders of meshes and
/// animations must be registered, as Init::Setup does.
namespace ra
{
class RenderModel;

/// What a file holds that a model does not keep in that form.
struct ModelFileExtras
{
    struct TextureSet
    {
        std::string name;
        std::string path{};              // of a texture file that serves in its place
        sp::Texture* embedded = nullptr; // goes into the model file
    };

    /// Not needed for textures that lie in files of their own: materials may name those directly.
    std::vector<TextureSet> textureSets{};

    /// Written in place of the bag's materials of the same names.
    std::vector<MaterialDescription> materials{};

    std::vector<AutoLodLevel> autoLodLevels{};
};

/// What one file of a model holds.
enum ModelSections : unsigned
{
    RenderSections = 1, // textures, materials, meshes, markers, cameras, lights, skeleton
    AnimSections = 2,
    ObjectSections = 4, // motion tree, events, data, behaviours, actions, selectors and the rest
    AllSections = RenderSections | AnimSections | ObjectSections
};

/// Throws std::runtime_error when the stream fails.
void WriteModelFile(ByteStream& file, const RenderModel& model, const ModelFileExtras& extras = {},
                    unsigned sections = AllSections);

enum class ModelFileSplit
{
    OneFile,   // .mdq
    ThreeFiles // .mdq, .anq and .obq, with one kind of sections each
};

/// The name is the one that the model is loaded by. Files of that name that the split has no use for are
/// removed. Throws std::runtime_error when a file can't be written.
void SaveModel(const char* name, const RenderModel& model, const ModelFileExtras& extras = {},
               ModelFileSplit split = ModelFileSplit::OneFile);
}

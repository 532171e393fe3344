#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kits/draw/Shader.h"
#include "kits/draw/VertexSet.h"

namespace sp
{
/// What a shader file says about one shader. Lives until the program ends; a reload changes it in place.
struct ShaderSource
{
    enum TextureKind : uint8_t
    {
        Flat,
        Cube,
        Volume, // read with volumeSlice of common.glsl
        Shadow  // a depth target, sampled as a comparison
    };

    /// What a Shader::Param does not tell: how a texture is sampled and what stands in for a missing one.
    struct Sampler
    {
        TextureKind kind = Flat;
        uint32_t missing = 0xFFFFFFFF; // one colour, 0xAARRGGBB
        bool clamp = false, nearest = false;
    };

    /// A switch that gives the shader another program.
    struct Option
    {
        Dictionary::Key name;
        std::string define; // "SCARRING" becomes SCARRING_ON with the value "on"
    };

    const RunTimeStruct::Layout& GetLayout(int bones) const;

    std::string name;
    uint32_t id = 0;
    uint32_t version = 0; // counts reloads
    std::vector<Shader::Param> parameters;
    std::vector<Sampler> samplers; // one for each parameter
    std::vector<int> lightTexels;  // likewise: its place among the lights of a posed copy, or -1
    int lightTexelCount = 0;
    std::vector<Dictionary::Key> states; // its own default states, in order
    std::vector<Option> options;
    VertexSet::ComponentList components;     // only which are used counts
    VertexSet::ComponentList needed;         // those that a mesh must have
    std::vector<VertexComponent> attributes; // the same as a list; the place is the attribute location
    bool posed = false;                      // has "blendMatrix"
    std::string preamble;                    // declarations of parameters and vertex components
    std::shared_ptr<const std::string> code; // of the whole file

    RunTimeStruct::Layout defaultLayout;
    RunTimeStruct::Buffer defaultBuffer;

private:
    mutable std::map<int, RunTimeStruct::Layout> mLayouts; // by number of bones
};

/// All shaders of the shader folder, by name. Main thread.
class ShaderDatabase
{
public:
    static ShaderDatabase& Instance();

    /// Reads every *.glsl of a folder. Shaders that were there are changed in place; a shader with a bad line
    /// is left out, or as it was, with a trace. False when the folder has no shaders.
    bool Load(const char* folder);

    const ShaderSource* Find(std::string_view name) const;
    /// The text that the card's compiler gets. The defines select a variant. Line numbers in its log are
    /// those of the shader file; common.glsl has the source number 0.
    std::string MakeStage(const ShaderSource&, const std::string& defines, bool isVertex) const;

    std::vector<std::string> GetShaderNames() const;
    /// The components that a mesh needs for the shader; null when there is no such shader.
    const VertexSet::ComponentList* GetScriptComponentList(const char* shader) const;
    int GetCurrentComponentListQuality() const { return 0; } // 0: with tangents

private:
    std::map<std::string, std::unique_ptr<ShaderSource>, std::less<>> mShaders;
    std::string mCommon;
};
}

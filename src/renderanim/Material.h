#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "kits/core/Inv.h"
#include "kits/core/RunTimeStruct.h"
#include "kits/draw/Shader.h"

namespace ra
{
/// How a surface looks: a shader and the values of its parameters. Parameters that the shader declares as
/// instance parameters may differ from object to object; the objects keep them in their pose buffers, as
/// "material:NAME:channel:PARAMETER".
class Material : public Inv::NamedResource
{
public:
    /// The material has its name by now, and gets one shader in its life. False, and nothing changes, when
    /// the shader is unknown. All values are the shader's defaults then.
    bool SetShader(const char* name);
    sp::Shader& GetShader() { return mShader; }
    const sp::Shader& GetShader() const { return mShader; }

    // Channels: the parameters that a material deals with, all but those that the program sets for each draw.

    int GetChannelCount() const { return int(mChannels.size()); }
    const sp::Shader::Param& GetChannelParameter(uint32_t channel) const;

    /// The first one whose parameter has that name, of whatever type.
    bool FindTextureChannel(Dictionary::Key name, uint32_t& channel) const;

    // 0 and null for channels that keep no value, such as textures.
    uint32_t GetChannelSize(uint32_t channel) const; // bytes
    void* GetChannelValue(uint32_t channel);
    const void* GetChannelValue(uint32_t channel) const;

    // False for a channel that is no texture.
    bool GetChannelTexture(uint32_t channel, Inv::ResourceRef& out) const;
    bool SetChannelTexture(uint32_t channel, const Inv::ResourceRef& texture);

    // For the pose buffers of objects that use the material.
    void AddChannelMembers(RunTimeStruct::Layout& pose) const;
    void WriteChannelDefaults(RunTimeStruct::Buffer& pose) const;

    /// Everything that a draw needs, with the values of one object. Main thread, as the next one.
    void FillParameterBuffer(const RunTimeStruct::Buffer& pose, RunTimeStruct::Buffer& draw,
                             bool withConstants = true) const;

    /// Without instance parameters.
    void FillConstantParameters(RunTimeStruct::Buffer& draw) const;

    /// Sorts the textures by whether their resource is hidden.
    void CollectTextures(std::set<Inv::Resource*>& shared, std::set<Inv::Resource*>& hidden) const;

    /// Lays a draw's buffer out for the shader, unless it is so already.
    void PrepareShaderBuffer(int boneCount, RunTimeStruct::Buffer& buffer) const;

    /// The same shader with the same values. Two missing textures are not the same.
    static bool IsSame(const Material* a, const Material* b);

    /// Its triangles turn towards the eye.
    bool IsBillboard() const;

private:
    struct Channel
    {
        int parameter; // of the shader
        int member;    // of the layout; -1: keeps no value
    };

    struct TextureChannel
    {
        Inv::ResourceRef texture;
        RunTimeStruct::Ref place;
    };

    /// What goes where in the draws of one layout, from the poses of one layout.
    struct Filling
    {
        uint32_t poseLayout, drawLayout;
        std::vector<RunTimeStruct::Copier::Part> constants, instances;
        std::vector<int> textures; // places of the texture channels, in their order; -1: none
    };

    Dictionary::Key GetPoseKey(const sp::Shader::Param& parameter) const;
    const Filling& GetFilling(const RunTimeStruct::Buffer* pose, const RunTimeStruct::Buffer& draw) const;
    void Fill(const RunTimeStruct::Buffer* pose, RunTimeStruct::Buffer& draw, bool withConstants) const;

    sp::Shader mShader;
    std::vector<Channel> mChannels;
    std::map<uint32_t, TextureChannel> mTextures; // by channel
    RunTimeStruct::Layout mLayout;
    RunTimeStruct::Buffer mBuffer;
    RunTimeStruct::Copier mConstants; // from the material to a draw
    RunTimeStruct::Copier mInstances; // from a pose to a draw
    mutable std::vector<Filling> mFillings;
};
}

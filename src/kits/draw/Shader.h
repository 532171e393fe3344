#pragma once

#include <cstdint>

#include "kits/core/Dictionary.h"
#include "kits/core/RunTimeStruct.h"
#include "kits/draw/Object.h"
#include "kits/draw/Types.h"

namespace sp
{
struct ShaderSource;

/// One named shader out of the shader files, as a material or a draw uses it.
class Shader : public Object
{
public:
    struct Param
    {
        Dictionary::Key name;
        ParamType type;
        ParamScope scope;
        int length;
    };

    Shader();
    ~Shader() override;

    /// False when no shader has that name: nothing changes then.
    bool SetShaderName(const char*);
    const char* GetName() const;

    int GetParameterCount() const;
    const Param& GetParameter(int) const;
    int FindParameter(Dictionary::Key) const; // -1: none

    /// Every parameter but the matrices that the program sets for each draw.
    const RunTimeStruct::Layout& GetDefaultLayout() const;
    const RunTimeStruct::Buffer& GetDefaultBuffer() const;

    /// A shader has one pass; its id is a number that belongs to the shader's name.
    int GetPassCount() const;
    uint32_t GetPassId(int pass) const;
    bool PassDeclares(int pass, Dictionary::Key parameter) const;
    bool PassSamples(int pass, Dictionary::Key texture) const;

    /// Buffers that are laid out from now on have room for n matrices in "blendMatrix", at least one.
    void PrepareForBones(int n);

    /// Lays the buffer out for this shader, with the default values inside.
    bool SetupBuffer(int bones, RunTimeStruct::Buffer&) const;
    /// The same, unless the buffer has this layout already.
    bool PrepareBuffer(RunTimeStruct::Buffer&) const;

    const ShaderSource* GetSource() const { return mSource; }

private:
    const ShaderSource* mSource = nullptr; // lives as long as the program
    int mBones = 1;
};

/// A shader with its own parameter values, for drawing without a material.
class SimpleShader
{
public:
    SimpleShader();
    explicit SimpleShader(const char* name);

    /// Parameters go back to their defaults, unless the name stays the same.
    bool SetShaderName(const char*);
    bool SetName(const char* name) { return SetShaderName(name); }

    Shader& GetShader() { return mShader; }
    RunTimeStruct::Buffer& GetDataBuffer() { return mBuffer; }
    const RunTimeStruct::Buffer& GetDataBuffer() const { return mBuffer; }

private:
    Shader mShader;
    RunTimeStruct::Buffer mBuffer;
};
}

#include "kits/draw/Shader.h"

#include "kits/draw/ShaderDatabase.h"

namespace sp
{
namespace
{
/// Matrices that were never set leave everything where it is.
void FillWithIdentity(const RunTimeStruct::Layout::Member& member, void* to)
{
    float* values = static_cast<float*>(to);
    const int columns = member.type == RunTimeStruct::GetTypeInfo_Math_Matrix4f() ? 4 : 3;
    const int rows = int(member.type->size / 4) / columns;
    for (int i = 0; i < member.count; ++i, values += rows * columns)
    {
        for (int k = 0; k < 3; ++k)
        {
            values[k * columns + k] = 1;
        }
        if (columns == 4)
        {
            values[15] = 1;
        }
    }
}

bool IsMatrix(const RunTimeStruct::TypeInfo* type)
{
    return type == RunTimeStruct::GetTypeInfo_Math_Matrix3f() ||
           type == RunTimeStruct::GetTypeInfo_Math_Matrix43f() ||
           type == RunTimeStruct::GetTypeInfo_Math_Matrix4f();
}
}

Shader::Shader() : Object(KindShader) {}

Shader::~Shader() = default;

bool Shader::SetShaderName(const char* name)
{
    const ShaderSource* source = name ? ShaderDatabase::Instance().Find(name) : nullptr;
    if (!source)
    {
        return false;
    }
    mSource = source;
    return true;
}

const char* Shader::GetName() const
{
    return mSource ? mSource->name.c_str() : "";
}

int Shader::GetParameterCount() const
{
    return mSource ? int(mSource->parameters.size()) : 0;
}

const Shader::Param& Shader::GetParameter(int index) const
{
    return mSource->parameters.at(size_t(index));
}

int Shader::FindParameter(Dictionary::Key name) const
{
    for (int i = 0; i < GetParameterCount(); ++i)
    {
        if (mSource->parameters[size_t(i)].name == name)
        {
            return i;
        }
    }
    return -1;
}

const RunTimeStruct::Layout& Shader::GetDefaultLayout() const
{
    static const RunTimeStruct::Layout none;
    return mSource ? mSource->defaultLayout : none;
}

const RunTimeStruct::Buffer& Shader::GetDefaultBuffer() const
{
    static const RunTimeStruct::Buffer none;
    return mSource ? mSource->defaultBuffer : none;
}

int Shader::GetPassCount() const
{
    return mSource ? 1 : 0;
}

uint32_t Shader::GetPassId(int) const
{
    return mSource ? mSource->id : 0;
}

bool Shader::PassDeclares(int pass, Dictionary::Key parameter) const
{
    return pass == 0 && FindParameter(parameter) >= 0;
}

bool Shader::PassSamples(int pass, Dictionary::Key texture) const
{
    const int index = FindParameter(texture);
    return pass == 0 && index >= 0 && GetParameter(index).type == ParamTexture;
}

void Shader::PrepareForBones(int n)
{
    mBones = std::max(n, 1);
}

bool Shader::SetupBuffer(int bones, RunTimeStruct::Buffer& buffer) const
{
    if (!mSource || !buffer.Setup(mSource->GetLayout(bones)))
    {
        return false;
    }
    const RunTimeStruct::Layout& layout = *buffer.GetLayout();
    for (int i = 0; i < layout.GetMemberCount(); ++i)
    {
        const RunTimeStruct::Layout::Member& member = layout.GetMember(i);
        const void* value = mSource->defaultBuffer.GetVoidPtr({member.key, member.count, member.type});
        if (value)
        {
            std::memcpy(buffer.GetMemberPtr(i), value, size_t(member.type->size) * size_t(member.count));
        }
        else if (IsMatrix(member.type))
        {
            FillWithIdentity(member, buffer.GetMemberPtr(i));
        }
    }
    return true;
}

bool Shader::PrepareBuffer(RunTimeStruct::Buffer& buffer) const
{
    if (!mSource)
    {
        return false;
    }
    const RunTimeStruct::Layout& layout = mSource->GetLayout(mBones);
    return (buffer.IsAllocated() && buffer.GetLayoutID() == layout.GetLayoutID()) ||
           SetupBuffer(mBones, buffer);
}

SimpleShader::SimpleShader() = default;

SimpleShader::SimpleShader(const char* name)
{
    SetShaderName(name);
}

bool SimpleShader::SetShaderName(const char* name)
{
    const ShaderSource* before = mShader.GetSource();
    if (!mShader.SetShaderName(name))
    {
        return false;
    }
    if (mShader.GetSource() != before)
    {
        mShader.SetupBuffer(1, mBuffer);
    }
    return true;
}
}

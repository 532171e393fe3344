#include "renderanim/RenderParams.h"

#include "kits/draw/Shader.h"
#include "kits/draw/Texture.h"

namespace RenderParams
{
bool SetTexture(Dictionary::Key key, RunTimeStruct::Buffer& buffer, const sp::Texture* texture)
{
    return SetTextureRef({key, 1, RunTimeStruct::GetTypeInfo_sp_Texture()}, buffer, texture);
}

bool SetTextureRef(const RunTimeStruct::Ref& ref, RunTimeStruct::Buffer& buffer, const sp::Texture* texture)
{
    if (ref.type != RunTimeStruct::GetTypeInfo_sp_Texture() || ref.length != 1)
    {
        return false;
    }
    void* place = buffer.GetVoidPtr(ref);
    if (!place)
    {
        return false;
    }
    *static_cast<uint64_t*>(place) = texture ? texture->GetHandle() : 0;
    return true;
}

bool SetFloat(Dictionary::Key key, sp::SimpleShader& shader, float value)
{
    return RunTimeStruct::Write({key, 1, RunTimeStruct::GetTypeInfo_float()}, shader.GetDataBuffer(), value);
}
}

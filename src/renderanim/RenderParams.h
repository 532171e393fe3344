#pragma once

#include "kits/core/Dictionary.h"
#include "kits/core/RunTimeStruct.h"

namespace sp
{
class SimpleShader;
class Texture;
}

/// Writers for parameter blocks of shaders. False, and nothing written, when the block has no such single
/// parameter of that type.
namespace RenderParams
{
bool SetTexture(Dictionary::Key key, RunTimeStruct::Buffer& buffer, const sp::Texture* texture);
bool SetTextureRef(const RunTimeStruct::Ref& ref, RunTimeStruct::Buffer& buffer, const sp::Texture* texture);
bool SetFloat(Dictionary::Key key, sp::SimpleShader& shader, float value);
}

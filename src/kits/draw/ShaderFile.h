#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/draw/ShaderDatabase.h"

namespace sp
{
/// The lines of each group, without their //@.
using ShaderGroups = std::map<std::string, std::vector<std::string>, std::less<>>;
ShaderGroups ReadShaderGroups(std::string_view commonCode);

/// Reads the lines that begin with //@ out of a shader file:
///
///   //@shader NAME                                    starts a shader; what follows belongs to it,
///                                                     what comes before the first one to all of the file
///   //@param [engine|instance] TYPE NAME[LENGTH] = VALUES
///            TYPE: int float bool colour vec2 vec3 vec4 mat3 mat43 mat4 texture cube shadow volume
///            values of a texture: white, black or normal (what stands in for a missing one), clamp, nearest
///   //@option NAME ...                                switches that select a program: NAME_VALUE is defined
///   //@state NAME ...                                 its own default states
///   //@vertex NUMBER ...                              the vertex components that it reads; with a ?
///                                                     behind the number a mesh may lack it
///   //@use GROUP ...                                  lines that common.glsl keeps under //@group GROUP;
///                                                     USE_GROUP is defined
///
/// Parameters are declared by these lines alone. A plain "uniform" line reads a global variable of the
/// device; a texture parameter without a texture does too.
///
/// Bad lines are traced with file and line, and the shaders that they belong to are left out.
std::vector<std::unique_ptr<ShaderSource>> ReadShaderFile(std::string_view fileName, std::string code,
                                                          const ShaderGroups&);
}

#pragma once

#include <string>

namespace ra
{
/// The alias and folder under which models and textures are looked for; "Data:" until it is set. Names with
/// an alias of their own are left alone.
void SetDataRoot(const char* root);
const std::string& GetDataRoot();
std::string AddDataRoot(const char* path);

/// The path of a texture that a model file names: below the data root, without extension, in the spelling
/// that the warehouse keeps. False, and `out` is empty, when there is no such path.
bool ResolveTexturePath(const char* path, std::string& out);
}

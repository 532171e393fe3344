#pragma once

#include <memory>
#include <string>

#include "kits/core/Inv.h"
#include "kits/draw/Texture.h"

namespace Dirt
{
/// What a piece of ground is made of: its colours and, in files of the same name with an ending, gloss and
/// bumps. Named by the path of the colours.
///
///   grass.txq           colours; alpha: how high each spot lies, which decides where two materials meet
///   grass_specular.txq  red: gloss
///   grass_normal.txq    bumps, x and y along the texture's; alpha: height, as above
class TextureMaterial : public Inv::NamedResource
{
public:
    static constexpr const char* TileFolder = "art/scenarios/textures/tiles";
    static constexpr const char* DefaultSplat = "data:art/scenarios/textures/splats/default_splat";

    std::unique_ptr<sp::Texture> diffuse;  // always there
    std::unique_ptr<sp::Texture> specular; // may be null, as the next one
    std::unique_ptr<sp::Texture> bump;
};

/// The resource type "DirtTextureMaterial". A missing material is warned about, and a default takes its
/// place.
Inv::ResourceTypeInfo& TextureMaterialSetTypeInfo();

/// Null, without a message, when it can't be loaded.
std::unique_ptr<sp::Texture> LoadOptionalTexture(const std::string& path);

// Names of the files that belong to a texture: the ending stands before the extension, if there is one.
std::string SpecularName(std::string_view texture);
std::string NormalName(std::string_view texture);
}

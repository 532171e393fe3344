#pragma once

#include <memory>
#include <string>
#include <vector>

class Chunky;

namespace ra
{
class Material;
class ObjectBag;

/// Reads the next chunk, an MTRL folder. Textures come from the bag, else from the warehouse. Throws
/// std::runtime_error when it is damaged or a value has another type than the shader's parameter.
std::unique_ptr<Material> ReadMaterial(Chunky& file, const ObjectBag& bag);

/// A material as tools state it: textures by name, and only the values that differ from the shader's.
struct MaterialDescription
{
    struct Texture
    {
        std::string parameter, textureSet;
    };

    struct Value
    {
        std::string parameter;
        std::vector<float> numbers; // 1 to 4 for a float or a vector; 9, 12 or 16 for a matrix
    };

    std::string name, shader;
    std::vector<Texture> textures;
    std::vector<Value> values;
};

void WriteMaterial(Chunky& file, const MaterialDescription& material);

/// With all its values, and its textures by their names.
void WriteMaterial(Chunky& file, const Material& material);
}

#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/RunTimeStruct.h"

namespace ra
{
/// Carries the matrices of a pose into the parameters of a draw. Members are searched once for each pair of
/// layouts; after that it is a flat list of products.
class BlendBindings
{
public:
    /// destination[destinationIndex] = offset * source[sourceIndex]
    struct Binding
    {
        Dictionary::Key source, destination;
        Math::Matrix43f offset;
        uint32_t sourceIndex, destinationIndex;
    };

    void Clear();
    void Add(const Binding& binding);

    /// Bindings whose members are missing or too short are left out.
    void Apply(const RunTimeStruct::Buffer& source, RunTimeStruct::Buffer& destination);

private:
    struct Step
    {
        Math::Matrix43f offset;
        uint32_t from, to; // bytes into the buffers
    };

    struct Program
    {
        uint32_t sourceLayout, destinationLayout;
        std::vector<Step> steps;
    };

    const Program& GetProgram(const RunTimeStruct::Layout& source, const RunTimeStruct::Layout& destination);

    std::vector<Binding> mBindings;
    std::vector<Program> mPrograms; // one for each model that shares the mesh
};
}

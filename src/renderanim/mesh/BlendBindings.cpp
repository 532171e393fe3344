#include "renderanim/mesh/BlendBindings.h"

#include "kits/calc/Vector.h"

namespace ra
{
namespace
{
using Row = float __attribute__((vector_size(16), aligned(4), may_alias));

/// out = a * b, the same bits as Math's product. A row fills a register, and the next one overwrites what it
/// has too much.
void Multiply(const Math::Matrix43f& a, const Math::Matrix43f& b, Math::Matrix43f& out)
{
    const float* from = &b.row[0].x;
    const Row x = *reinterpret_cast<const Row*>(from), y = *reinterpret_cast<const Row*>(from + 3),
              z = *reinterpret_cast<const Row*>(from + 6);
    const Row place{from[9], from[10], from[11], 0};
    float* to = &out.row[0].x;
    for (int i = 0; i < 3; ++i)
    {
        *reinterpret_cast<Row*>(to + 3 * i) = a.row[i].x * x + a.row[i].y * y + a.row[i].z * z;
    }
    const Row last = a.row[3].x * x + a.row[3].y * y + a.row[3].z * z + place;
    out.row[3] = {last[0], last[1], last[2]};
}
}

void BlendBindings::Clear()
{
    mBindings.clear();
    mPrograms.clear();
}

void BlendBindings::Add(const Binding& binding)
{
    mBindings.push_back(binding);
    mPrograms.clear();
}

const BlendBindings::Program& BlendBindings::GetProgram(const RunTimeStruct::Layout& source,
                                                        const RunTimeStruct::Layout& destination)
{
    for (const Program& program : mPrograms)
    {
        if (program.sourceLayout == source.GetLayoutID() &&
            program.destinationLayout == destination.GetLayoutID())
        {
            return program;
        }
    }

    const auto holds = [](const RunTimeStruct::Layout::Member* member, uint32_t index) {
        return member && member->type == RunTimeStruct::GetTypeInfo_Math_Matrix43f() &&
               index < uint32_t(member->count);
    };
    constexpr uint32_t matrixSize = sizeof(Math::Matrix43f);
    Program program{source.GetLayoutID(), destination.GetLayoutID(), {}};
    for (const Binding& binding : mBindings)
    {
        const RunTimeStruct::Layout::Member* from = source.FindMember(binding.source);
        const RunTimeStruct::Layout::Member* to = destination.FindMember(binding.destination);
        if (holds(from, binding.sourceIndex) && holds(to, binding.destinationIndex))
        {
            program.steps.push_back({binding.offset, from->offset + binding.sourceIndex * matrixSize,
                                     to->offset + binding.destinationIndex * matrixSize});
        }
    }
    return mPrograms.emplace_back(std::move(program));
}

void BlendBindings::Apply(const RunTimeStruct::Buffer& source, RunTimeStruct::Buffer& destination)
{
    if (mBindings.empty() || !source.IsAllocated() || !destination.IsAllocated())
    {
        return;
    }
    // the first member lies at the start of a buffer
    const auto* from = static_cast<const unsigned char*>(source.GetMemberPtr(0));
    auto* to = static_cast<unsigned char*>(destination.GetMemberPtr(0));
    for (const Step& step : GetProgram(*source.GetLayout(), *destination.GetLayout()).steps)
    {
        Multiply(step.offset, *reinterpret_cast<const Math::Matrix43f*>(from + step.from),
                 *reinterpret_cast<Math::Matrix43f*>(to + step.to));
    }
}
}

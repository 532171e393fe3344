#pragma once

#include "renderanim/mesh/Mesh.h"

namespace ra
{
class MeshGroup;

/// An instance for each sub-mesh of a group, in their order.
class MeshGroupInstance : public MeshInstance
{
public:
    struct Child
    {
        std::unique_ptr<MeshInstance> instance;
        Math::Matrix43f transform = Math::Identity43; // into the group's space
        bool isVisible = true;
    };

    /// With a source that shows another group it has no children.
    MeshGroupInstance(MeshGroup& group, uint32_t firstPart, const MeshInstance* source);

    std::vector<Child>& GetChildren() { return mChildren; }
    const std::vector<Child>& GetChildren() const { return mChildren; }

    void Invalidate() override;
    void TakeDamageOf(const MeshInstance& old) override;
    void FetchForDraw(int drawsBefore) const override;
    void Accept(MeshInstanceVisitor& visitor) override;
    void AcceptForChange(MeshInstanceVisitor& visitor) override;
    void GetMemoryStats(MemoryStats& stats) const override;

private:
    std::vector<Child> mChildren;
};
}

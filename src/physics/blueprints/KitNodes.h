#pragma once

#include "kits/core/Inv.h"
#include "kits/fault/Fault.h"
#include "physics/blueprints/Nodes.h"

class hkConstraint;
class hkReferencedObject;
class hkRigidBody;

// The nodes of blueprints whose bodies kits/physics simulates.
namespace HavokPhy
{
/// A body or a joint from which those in play are made. A hidden resource, shared by the copies of a node.
class PatternData : public Inv::NamedResource
{
public:
    ~PatternData() override;

    hkReferencedObject* object = nullptr; // belongs to the buffer if there is one, else it is referenced
    void* buffer = nullptr;
    int bufferSize = 0;
    const int memoryClass;

protected:
    explicit PatternData(int memoryClass) : memoryClass(memoryClass) {}
};

class RigidBodyNode final : public Phy::RigidBodyNode
{
public:
    struct HkRigidBodyData final : PatternData
    {
        HkRigidBodyData() : PatternData(59) {}
    };

    using Phy::RigidBodyNode::RigidBodyNode;

    /// For tools. References the pattern.
    static std::unique_ptr<RigidBodyNode> Create(Phy::GenericRBodyInfo info, hkRigidBody& pattern);

    /// Null for no node, a node of another engine, and one without data.
    static const hkRigidBody* FindPattern(const Phy::RigidBodyNode* node);

    Inv::ResourceRef data;
};

class ConstraintNode final : public Phy::ConstraintNode
{
public:
    struct HkConstraintData final : PatternData
    {
        HkConstraintData() : PatternData(60) {}
    };

    using Phy::ConstraintNode::ConstraintNode;

    static std::unique_ptr<ConstraintNode> Create(hkConstraint& pattern);

    Inv::ResourceRef data;
};

Inv::ResourceTypeInfo& HkRigidBodyDataTypeInfo();
Inv::ResourceTypeInfo& HkConstraintDataTypeInfo();

namespace BluePrintIO
{
/// Keeps each pattern as a packfile in a chunk of its own. What goes wrong is warned of and thrown.
class NodeSerializer final : public Phy::BluePrintNodeSerializer
{
public:
    static constexpr uint32_t Id = dbChannel("HVOK");
    static NodeSerializer& Get();

    void SaveNode(Chunky& out, const Phy::ConstraintNode& node) override;
    void SaveNode(Chunky& out, const Phy::RigidBodyNode& node) override;
    std::unique_ptr<Phy::ConstraintNode> LoadConstraintNode(Chunky& in) override;
    std::unique_ptr<Phy::RigidBodyNode> LoadRigidBodyNode(Chunky& in,
                                                          const Phy::GenericRBodyInfo& info) override;
    std::unique_ptr<Phy::ConstraintNode> CloneNode(const Phy::ConstraintNode& node) override;
    std::unique_ptr<Phy::RigidBodyNode> CloneNode(const Phy::RigidBodyNode& node) override;

private:
    NodeSerializer() : BluePrintNodeSerializer(Id) {}
};

/// Makes nodes without patterns, for tools that only list what a blueprint has.
class DummySerializer final : public Phy::BluePrintNodeSerializer
{
public:
    static DummySerializer& Get();

    void SaveNode(Chunky&, const Phy::ConstraintNode&) override {}
    void SaveNode(Chunky&, const Phy::RigidBodyNode&) override {}
    std::unique_ptr<Phy::ConstraintNode> LoadConstraintNode(Chunky& in) override;
    std::unique_ptr<Phy::RigidBodyNode> LoadRigidBodyNode(Chunky& in,
                                                          const Phy::GenericRBodyInfo& info) override;
    std::unique_ptr<Phy::ConstraintNode> CloneNode(const Phy::ConstraintNode& node) override;
    std::unique_ptr<Phy::RigidBodyNode> CloneNode(const Phy::RigidBodyNode& node) override;

private:
    DummySerializer() : BluePrintNodeSerializer(dbChannel("DMMY")) {}
};

/// The object stays null when the packfile is refused.
void ReadSerializable(PatternData& out, Chunky& in, uint32_t id);
void WriteSerializable(const hkReferencedObject* object, Chunky& out, uint32_t id);
}
}

#include "physics/blueprints/KitNodes.h"

#include "kits/physics/Constraint.h"
#include "kits/physics/Packfile.h"
#include "kits/vault/Chunky.h"
#include "physics/blueprints/BluePrintIO.h"

namespace HavokPhy
{
namespace
{
using Phy::BluePrintIO::ChunkVersion;
using Phy::BluePrintIO::Fail;

constexpr uint32_t BodyPatternId = dbChannel("HKRB"), JointPatternId = dbChannel("HKCT");

class PatternType final : public Inv::ResourceTypeInfo
{
public:
    explicit PatternType(const char* name) : mName(name) {}

    const char* GetTypeName() const override { return mName; }
    Inv::NamedResource* Load(const char*) override { return nullptr; }

private:
    const char* mName;
};

const hkReferencedObject* GetPattern(const Inv::ResourceRef& resource)
{
    const auto* data = resource.Data<PatternData>();
    return data ? data->object : nullptr;
}

/// The name of the chunk that comes next.
std::string PeekPattern(Chunky& in, const char* complaint)
{
    Chunky::ChunkHeader next;
    if (!in.PeekNextChunk(next))
    {
        Fail(complaint);
    }
    return next.GetName();
}

[[noreturn]] void FailToSave(const std::string& warning)
{
    Fail(warning, ("BluePrintIO::SaveNode -- " + warning).c_str());
}
}

PatternData::~PatternData()
{
    if (buffer)
    {
        // blueprints outlive the layer's own manager
        PhysKit::MemoryManager().Free(buffer, bufferSize, memoryClass);
    }
    else if (object)
    {
        object->Release();
    }
}

Inv::ResourceTypeInfo& HkRigidBodyDataTypeInfo()
{
    static auto* const type = new PatternType("HkRigidBodyData"); // outlives the warehouse's last flush
    return *type;
}

Inv::ResourceTypeInfo& HkConstraintDataTypeInfo()
{
    static auto* const type = new PatternType("HkConstraintData");
    return *type;
}

std::unique_ptr<RigidBodyNode> RigidBodyNode::Create(Phy::GenericRBodyInfo info, hkRigidBody& pattern)
{
    auto node =
        std::make_unique<RigidBodyNode>(std::move(info), PoseRefs(), BluePrintIO::NodeSerializer::Get());
    node->data = Inv::Warehouse::AddHiddenResource(new HkRigidBodyData, HkRigidBodyDataTypeInfo());
    pattern.Retain();
    node->data.Data<PatternData>()->object = &pattern;
    return node;
}

const hkRigidBody* RigidBodyNode::FindPattern(const Phy::RigidBodyNode* node)
{
    const bool isOurs = node && node->serializer->id == BluePrintIO::NodeSerializer::Id;
    return isOurs ? static_cast<const hkRigidBody*>(GetPattern(static_cast<const RigidBodyNode*>(node)->data))
                  : nullptr;
}

std::unique_ptr<ConstraintNode> ConstraintNode::Create(hkConstraint& pattern)
{
    auto node = std::make_unique<ConstraintNode>(BluePrintIO::NodeSerializer::Get());
    node->data = Inv::Warehouse::AddHiddenResource(new HkConstraintData, HkConstraintDataTypeInfo());
    pattern.Retain();
    node->data.Data<PatternData>()->object = &pattern;
    return node;
}

namespace BluePrintIO
{
void ReadSerializable(PatternData& out, Chunky& in, uint32_t id)
{
    const Chunky::ChunkHeader header = in.ReadDataChunk(id, ChunkVersion);
    if (!*header.GetName())
    {
        Fail("Unable to read serializable because type name is not included in chunky header");
    }
    Phy::BluePrintIO::CheckVersion(header.GetVersion());
    if (out.buffer)
    {
        dbFatalfAux("Fatal error: HavokPhy::BluePrintIO::ReadSerializable -- Attempting to reallocate "
                    "existing data!");
    }
    out.bufferSize = int(header.GetSize());
    out.buffer = PhysKit::MemoryManager().Allocate(out.bufferSize, out.memoryClass);
    if (!out.buffer)
    {
        dbFatalfAux(
            "Fatal error: HavokPhy::BluePrintIO::ReadSerializable -- Unable to allocate data to be loaded!");
    }
    in.ReadGenericStruct(out.buffer, header.GetSize());
    in.PopChunk();
    out.object = PhysKit::LoadPackfile(out.buffer, out.bufferSize, header.GetName());
}

void WriteSerializable(const hkReferencedObject* object, Chunky& out, uint32_t id)
{
    if (!object)
    {
        Fail("Bad pointer to hkSerializable",
             "BluePrintIO::WriteSerializable -- Bad pointer to hkSerializable");
    }
    const char* className = PhysKit::GetClassName(object);
    if (!className)
    {
        Fail("BluePrintIO::WriteSerializable -- Unable to find type of serializable being saved!!!");
    }
    std::vector<char> bytes;
    if (hkArrayStreamWriter stream(bytes); !PhysKit::WritePackfile(object, stream))
    {
        Fail("Unable to resolve serializable type to serializable name!",
             "BluePrintIO::WriteSerializable -- Unable to resolve serializable type to serializable name");
    }
    out.WriteDataChunkName(id, ChunkVersion, className);
    out.WriteGenericStruct(bytes.data(), bytes.size());
    out.PopChunk();
}

NodeSerializer& NodeSerializer::Get()
{
    static auto* const serializer = new NodeSerializer; // outlives all nodes
    return *serializer;
}

void NodeSerializer::SaveNode(Chunky& out, const Phy::ConstraintNode& node)
{
    const auto* own = dynamic_cast<const ConstraintNode*>(&node);
    if (!own || !GetPattern(own->data))
    {
        FailToSave(own ? "Given constraint node contains a NULL hkConstraint pointer"
                       : "Expected a HkConstraintNode but got some other type");
    }
    WriteSerializable(GetPattern(own->data), out, JointPatternId);
}

void NodeSerializer::SaveNode(Chunky& out, const Phy::RigidBodyNode& node)
{
    const auto* own = dynamic_cast<const RigidBodyNode*>(&node);
    if (!own || !GetPattern(own->data))
    {
        FailToSave(own ? "Given rigid body node contains a NULL hkRigidBody pointer"
                       : "Expected a HkRigidBodyNode but got some other type");
    }
    WriteSerializable(GetPattern(own->data), out, BodyPatternId);
}

std::unique_ptr<Phy::ConstraintNode> NodeSerializer::LoadConstraintNode(Chunky& in)
{
    const std::string name = PeekPattern(in, "Unable to get a chunk for loading a constraint");
    auto node = std::make_unique<ConstraintNode>(*this);
    node->data =
        Inv::Warehouse::AddHiddenResource(new ConstraintNode::HkConstraintData, HkConstraintDataTypeInfo());
    ReadSerializable(*node->data.Data<PatternData>(), in, JointPatternId);
    if (!dynamic_cast<const hkConstraint*>(GetPattern(node->data)))
    {
        Fail(Fault::Format("Unable to load constraint [%s] from file", name),
             "Unable to load constraint from file");
    }
    return node;
}

std::unique_ptr<Phy::RigidBodyNode> NodeSerializer::LoadRigidBodyNode(Chunky& in,
                                                                      const Phy::GenericRBodyInfo& info)
{
    const std::string name = PeekPattern(in, "Unable to get a chunk for loading a rigid body");
    auto node = std::make_unique<RigidBodyNode>(info, RigidBodyNode::PoseRefs(), *this);
    node->data =
        Inv::Warehouse::AddHiddenResource(new RigidBodyNode::HkRigidBodyData, HkRigidBodyDataTypeInfo());
    ReadSerializable(*node->data.Data<PatternData>(), in, BodyPatternId);
    if (!dynamic_cast<const hkRigidBody*>(GetPattern(node->data)))
    {
        Fail(Fault::Format("Unable to load rigid body [%s] from file", name),
             "Unable to load rigid body from file");
    }
    return node;
}

std::unique_ptr<Phy::ConstraintNode> NodeSerializer::CloneNode(const Phy::ConstraintNode& node)
{
    auto clone = std::make_unique<ConstraintNode>(*this);
    clone->data = static_cast<const ConstraintNode&>(node).data;
    return clone;
}

std::unique_ptr<Phy::RigidBodyNode> NodeSerializer::CloneNode(const Phy::RigidBodyNode& node)
{
    auto clone = std::make_unique<RigidBodyNode>(node.info, node.pose, *this);
    clone->data = static_cast<const RigidBodyNode&>(node).data;
    return clone;
}

DummySerializer& DummySerializer::Get()
{
    static auto* const serializer = new DummySerializer;
    return *serializer;
}

std::unique_ptr<Phy::ConstraintNode> DummySerializer::LoadConstraintNode(Chunky&)
{
    return std::make_unique<ConstraintNode>(*this);
}

std::unique_ptr<Phy::RigidBodyNode> DummySerializer::LoadRigidBodyNode(Chunky&,
                                                                       const Phy::GenericRBodyInfo& info)
{
    return std::make_unique<RigidBodyNode>(info, RigidBodyNode::PoseRefs(), *this);
}

std::unique_ptr<Phy::ConstraintNode> DummySerializer::CloneNode(const Phy::ConstraintNode&)
{
    return std::make_unique<ConstraintNode>(*this);
}

std::unique_ptr<Phy::RigidBodyNode> DummySerializer::CloneNode(const Phy::RigidBodyNode& node)
{
    return std::make_unique<RigidBodyNode>(node.info, node.pose, *this);
}
}
}

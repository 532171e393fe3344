#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kits/core/Dictionary.h"
#include "kits/core/RunTimeStruct.h"
#include "physics/blueprints/SlotContainer.h"

class Chunky;

namespace Phy
{
class BluePrintNodeSerializer;

/// The names of bodies, constraints, rigs and collision tags: a name has the same key in every blueprint.
Dictionary& GetBlueprintDictionary();

/// What ties a rigid body to a model, whatever simulates it.
struct GenericRBodyInfo
{
    static constexpr size_t MaxBoneName = 128;

    std::string boneName; // empty: it follows no bone
    std::vector<std::string> meshNames;
};

/// A rigid body of a blueprint. The engine's side derives from it and adds shape and mass.
class RigidBodyNode
{
public:
    /// Where the body's bone and the parent of that bone lie in a pose.
    struct PoseRefs
    {
        RunTimeStruct::Ref bone, parent;
    };

    RigidBodyNode(GenericRBodyInfo info, const PoseRefs& pose, BluePrintNodeSerializer& serializer)
        : info(std::move(info)), pose(pose), serializer(&serializer)
    {}
    virtual ~RigidBodyNode() = default;

    GenericRBodyInfo info;
    PoseRefs pose;
    int boneIndex = -1;         // until the blueprint is bound to a model
    SlotHandle slot;            // once it belongs to a blueprint
    const char* name = nullptr; // likewise
    BluePrintNodeSerializer* serializer;
};

/// A joint between two bodies. The engine's side derives from it.
class ConstraintNode
{
public:
    explicit ConstraintNode(BluePrintNodeSerializer& serializer) : serializer(&serializer) {}
    virtual ~ConstraintNode() = default;

    Dictionary::Key key;
    const char* name = nullptr; // once it belongs to a blueprint
    BluePrintNodeSerializer* serializer;
};

/// Makes the nodes of one engine. It outlives them.
class BluePrintNodeSerializer
{
public:
    /// Four letters that tell the engine.
    explicit BluePrintNodeSerializer(uint32_t id);

    virtual void SaveNode(Chunky& out, const ConstraintNode& node) = 0;
    virtual void SaveNode(Chunky& out, const RigidBodyNode& node) = 0;
    virtual std::unique_ptr<ConstraintNode> LoadConstraintNode(Chunky& in) = 0;
    virtual std::unique_ptr<RigidBodyNode> LoadRigidBodyNode(Chunky& in, const GenericRBodyInfo& info) = 0;
    virtual std::unique_ptr<ConstraintNode> CloneNode(const ConstraintNode& node) = 0;
    virtual std::unique_ptr<RigidBodyNode> CloneNode(const RigidBodyNode& node) = 0;
    virtual ~BluePrintNodeSerializer() = default;

    const uint32_t id;
};
}

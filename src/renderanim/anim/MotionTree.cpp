#include "renderanim/anim/MotionTree.h"

#include <algorithm>
#include <stdexcept>

#include "dca/ConditionCollection.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/anim/Anim.h"

namespace ra
{
namespace
{
constexpr uint32_t TreeFolder = dbChannel("MTRE"), NodeFolder = dbChannel("NODE"),
                   TransitionFolder = dbChannel("TRNS"), PlayChunk = dbChannel("MOTN");
constexpr size_t MotionNameSize = 260;

const char* GetNodeName(Dictionary::Key key)
{
    return Dictionary::Instance().GetString(key);
}

Dictionary::Key ReadNodeName(Chunky& chunky)
{
    char name[MotionNameSize];
    chunky.ReadString(name, sizeof name);
    return KeyOf(name);
}

float ReadMotionNumber(Chunky& chunky)
{
    const float value = chunky.ReadF32();
    if (!IsValidFloat(value, FloatCheckFinite))
    {
        throw std::runtime_error("The motion tree holds a number that is not finite.");
    }
    return value;
}

bool LacksAnim(const PlayParams& params)
{
    return !params.anim && *GetNodeName(params.name);
}

void WritePlayParams(Chunky& chunky, const PlayParams& params)
{
    const char* name = GetPlayStateAnimName(params);
    chunky.WriteDataChunk(PlayChunk, 1);
    chunky.WriteString(name ? name : "");
    if (name && *name)
    {
        chunky.WriteI32(params.mode);
        for (const float value : {params.start, params.end, params.rate, params.weight, params.floor})
        {
            chunky.WriteF32(value);
        }
        chunky.WriteI32(params.variableMode);
        if (params.variableMode != VariableNone)
        {
            dca::WriteKey(chunky, params.variable);
            chunky.WriteF32(params.offset);
            chunky.WriteF32(params.scale);
        }
    }
    chunky.PopChunk();
}

void WriteMotionNode(Chunky& chunky, const MotionTreeNode& node)
{
    chunky.WriteFolderChunkName(NodeFolder, 1, GetNodeName(node.name));
    chunky.WriteDataChunk(dbChannel("INFO"), 2);
    chunky.WriteU32(node.type);
    chunky.WriteBool(node.flag);
    chunky.WriteF32(node.value);
    chunky.PopChunk();
    if (!node.condition.terms.empty())
    {
        node.condition.Save(chunky);
    }
    WritePlayParams(chunky, node.play);
    for (const MotionTreeNode& child : node.children)
    {
        WriteMotionNode(chunky, child);
    }
    chunky.PopChunk();
}

MotionTreeTransition ReadTransition(Chunky& chunky, const ObjectBag& anims)
{
    MotionTreeTransition transition;
    chunky.ReadFolderChunk(TransitionFolder, 1);
    chunky.ReadDataChunk(DataChunkId, 1);
    transition.type = chunky.ReadU32();
    transition.from = ReadNodeName(chunky);
    transition.to = ReadNodeName(chunky);
    for (float& seconds : transition.timing)
    {
        seconds = ReadMotionNumber(chunky);
    }
    chunky.PopChunk();
    MotionTree::ReadPlayParams(chunky, anims, transition.play);
    if (LacksAnim(transition.play))
    {
        dbWarningfAux(
            ArtChannel, "Invalid transition animation [%s], for transition from Source [%s] to Dest [%s].",
            GetNodeName(transition.play.name), GetNodeName(transition.from), GetNodeName(transition.to));
    }
    transition.condition.Load(chunky);
    chunky.PopChunk();
    return transition;
}

void WriteTransition(Chunky& chunky, const MotionTreeTransition& transition)
{
    chunky.WriteFolderChunk(TransitionFolder, 1);
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.WriteU32(transition.type);
    chunky.WriteString(GetNodeName(transition.from));
    chunky.WriteString(GetNodeName(transition.to));
    chunky.WriteArray(transition.timing, std::size(transition.timing));
    chunky.PopChunk();
    WritePlayParams(chunky, transition.play);
    transition.condition.Save(chunky);
    chunky.PopChunk();
}

bool HasNode(const MotionTreeNode& node, Dictionary::Key name)
{
    return node.name == name || std::ranges::any_of(node.children, [=](const MotionTreeNode& child) {
               return HasNode(child, name);
           });
}

void MergeChildren(MotionTreeNode& target, const MotionTreeNode& added)
{
    for (const MotionTreeNode& child : added.children)
    {
        const auto known = std::ranges::find(target.children, child.name, &MotionTreeNode::name);
        if (known == target.children.end())
        {
            target.children.push_back(child);
        }
        else
        {
            MergeChildren(*known, child);
        }
    }
}
}

MotionTree::MotionTree()
{
    root.type = MotionTreeNode::All;
}

MotionTree::MotionTree(const MotionTree& other) : root(other.root), transitions(other.transitions) {}

void MotionTree::ReadPlayParams(Chunky& chunky, const ObjectBag& anims, PlayParams& params)
{
    char name[MotionNameSize];
    chunky.ReadDataChunk(PlayChunk, 1);
    chunky.ReadString(name, sizeof name);
    if (!*name)
    {
        params.anim = nullptr;
        chunky.PopChunk();
        return;
    }
    if (const Anim* anim = FindAnim(anims, name))
    {
        params.anim = anim;
        params.name = Dictionary::Key::INVALID;
    }
    else
    {
        SetPlayStateAnimKey(params, name);
    }
    params.mode = chunky.ReadI32();
    for (float* value : {&params.start, &params.end, &params.rate, &params.weight, &params.floor})
    {
        *value = ReadMotionNumber(chunky);
    }
    params.variableMode = chunky.ReadI32();
    if (params.variableMode != VariableNone)
    {
        chunky.ReadString(name, sizeof name);
        params.variable = dca::GetKey(name);
        params.offset = ReadMotionNumber(chunky);
        params.scale = ReadMotionNumber(chunky);
    }
    chunky.PopChunk();
}

void MotionTree::ReadNode(Chunky& chunky, const ObjectBag& anims, MotionTreeNode& node, int depth)
{
    if (depth >= MaxDepth)
    {
        throw std::runtime_error("The motion tree is nested too deeply.");
    }
    if (const Chunky::ChunkHeader folder = chunky.ReadFolderChunk(NodeFolder, 1); *folder.GetName())
    {
        node.name = KeyOf(folder.GetName());
    }
    const uint32_t version = chunky.ReadDataChunk(dbChannel("INFO"), 2).GetVersion();
    node.type = chunky.ReadU32();
    node.flag = chunky.ReadBool();
    node.value = version >= 2 ? ReadMotionNumber(chunky) : 1;
    chunky.PopChunk();
    if (!chunky.ScanNextChunk(Chunky::DataChunk, PlayChunk))
    {
        node.condition.Load(chunky);
    }

    node.play = {};
    ReadPlayParams(chunky, anims, node.play);
    if (node.type != MotionTreeNode::Leaf)
    {
        node.play.anim = nullptr;
        SetPlayStateAnimKey(node.play, "");
    }
    else if (LacksAnim(node.play))
    {
        dbWarningfAux(ArtChannel, "Invalid animation [%s], for Motion Tree Node [%s].",
                      GetNodeName(node.play.name), GetNodeName(node.name));
    }

    for (Chunky::ChunkHeader next; chunky.PeekNextChunk(next);)
    {
        if (next.GetID() != NodeFolder)
        {
            throw std::runtime_error("Unknown chunk encountered in recursive motion tree load!");
        }
        ReadNode(chunky, anims, node.children.emplace_back(), depth + 1);
    }
    chunky.PopChunk();
}

void MotionTree::Read(Chunky& chunky, const ObjectBag& anims)
{
    MotionTree read;
    chunky.ReadFolderChunk(TreeFolder, 3);
    for (Chunky::ChunkHeader next; chunky.PeekNextChunk(next);)
    {
        if (next.GetID() == NodeFolder)
        {
            ReadNode(chunky, anims, read.root.children.emplace_back());
        }
        else if (next.GetID() == TransitionFolder)
        {
            read.transitions.push_back(ReadTransition(chunky, anims));
        }
    }
    chunky.PopChunk();
    root = std::move(read.root);
    transitions = std::move(read.transitions);
    mPlaces.clear();
}

void MotionTree::Write(Chunky& chunky) const
{
    chunky.WriteFolderChunk(TreeFolder, 3);
    for (const MotionTreeNode& node : root.children)
    {
        WriteMotionNode(chunky, node);
    }
    for (const MotionTreeTransition& transition : transitions)
    {
        WriteTransition(chunky, transition);
    }
    chunky.PopChunk();
}

void MotionTree::Merge(const MotionTree& added)
{
    mPlaces.clear();
    MergeChildren(root, added.root);
    const size_t ownCount = transitions.size();
    for (const MotionTreeTransition& transition : added.transitions)
    {
        const auto joinsSameNodes = [&](const MotionTreeTransition& own) {
            return own.from == transition.from && own.to == transition.to;
        };
        if (std::ranges::none_of(std::span(transitions).first(ownCount), joinsSameNodes))
        {
            transitions.push_back(transition);
        }
    }
}

void MotionTree::Validate() const
{
    for (const MotionTreeTransition& transition : transitions)
    {
        if (!HasNode(root, transition.from))
        {
            dbWarningfAux(ArtChannel, "Invalid source node [%s] for transition to [%s].",
                          GetNodeName(transition.from), GetNodeName(transition.to));
        }
        if (!HasNode(root, transition.to))
        {
            dbWarningfAux(ArtChannel, "Invalid destination node [%s] for transition from [%s].",
                          GetNodeName(transition.to), GetNodeName(transition.from));
        }
    }
}

/// Answers with the highest priority that it gave.
int MotionTree::AddPlaces(const MotionTreeNode& node, int priority, float weight)
{
    const size_t index = mPlaces.size();
    weight *= node.value;
    mPlaces.push_back({&node, 0, priority, weight});
    int highest = priority;
    for (const MotionTreeNode& child : node.children)
    {
        // Children that take turns share a priority, so that the newest fades in over the others.
        const bool covers = node.type == MotionTreeNode::All && &child != &node.children.front();
        highest = std::max(highest, AddPlaces(child, covers ? highest + 1 : priority, weight));
    }
    mPlaces[index].end = uint32_t(mPlaces.size());
    return highest;
}

void MotionTree::Prepare()
{
    mPlaces.clear();
    AddPlaces(root, 0, 1);
}

void MotionTree::AddConditions(dca::ConditionCollectionBP& conditions, const dca::DataBP& definition)
{
    int owner = 0;
    const auto add = [&](const dca::ConditionBP& condition, BitArray& mask) {
        if (!condition.terms.empty())
        {
            conditions.AddCondition(condition, owner);
        }
        ++owner;
        mask.Resize(mask.GetSize() + 1, condition.EvaluateInitial(definition));
    };
    nodeMask.Reset();
    transitionMask.Reset();
    for (const Place& place : mPlaces)
    {
        add(place.node->condition, nodeMask);
    }
    for (const MotionTreeTransition& transition : transitions)
    {
        add(transition.condition, transitionMask);
    }
}

MotionTree::TransitionList MotionTree::CollectTransitions(const BitArray& enabled, Dictionary::Key from,
                                                          Dictionary::Key to) const
{
    TransitionList found;
    for (uint32_t i = 0; i < transitions.size() && found.GetSize() < found.GetCapacity(); ++i)
    {
        const MotionTreeTransition& transition = transitions[i];
        if (transition.type == MotionTreeTransition::Direct && transition.from == from &&
            transition.to == to && enabled.Get(i))
        {
            found.PushBack(i);
        }
    }
    return found;
}
}

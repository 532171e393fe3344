#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "dca/Condition.h"
#include "kits/calc/BitArray.h"
#include "kits/calc/SmallArray.h"
#include "renderanim/anim/PlayParams.h"

namespace dca
{
class ConditionCollectionBP;
}

namespace ra
{
class ObjectBag;

/// A node runs while its parent lets it and its condition holds. A condition on an event holds from the event
/// until the animations that it started have played once; the next event starts them again.
struct MotionTreeNode
{
    /// The numbers are stored in files. Nodes of other types do nothing.
    enum Type : uint32_t
    {
        Leaf = 0,  // plays its animation
        First = 1, // runs the first child whose condition holds
        All = 2    // runs every child whose condition holds; each covers those before it, channel by channel
    };

    Dictionary::Key name = KeyOf("<rootnode>");
    uint32_t type = Leaf;

    /// A looping leaf: begins anywhere in its loop, so that a crowd is not in step. A node of type First: a
    /// loop takes over at the point where the one before it stands, as running does from walking.
    bool flag = false;

    float value = 1; // multiplies the weights of all that it plays
    dca::ConditionBP condition{};
    PlayParams play{}; // of a leaf
    std::vector<MotionTreeNode> children{};
};

/// How a node of type First gets from one of its children to another.
struct MotionTreeTransition
{
    static constexpr uint32_t Direct = 1;      // the only type that is taken
    static constexpr float DefaultFade = 0.2f; // seconds, also where there is no transition

    uint32_t type = Direct;
    Dictionary::Key from, to;

    /// Seconds in which the source fades into the transition's animation, or straight into the destination
    /// when it has none; seconds in which that animation fades into the destination; two that are only kept.
    float timing[4] = {DefaultFade, DefaultFade, 0, 0};

    PlayParams play{}; // played once, whatever its mode
    dca::ConditionBP condition{};
};

/// Which animations the objects of a model play, by what they know about themselves.
class MotionTree
{
public:
    static constexpr int MaxDepth = 64;

    /// A node in the list that Prepare makes: each is followed by all that lie below it.
    struct Place
    {
        const MotionTreeNode* node;
        uint32_t end; // of those below it, and so its next sibling
        int priority; // in the play list
        float weight;
    };

    using TransitionList = SmallArray<uint32_t, 8>;

    MotionTree();

    /// A copy is not prepared.
    MotionTree(const MotionTree& other);
    MotionTree& operator=(const MotionTree&) = delete;

    bool IsEmpty() const { return root.children.empty() && transitions.empty(); }

    /// Replaces everything by an MTRE folder. Animations that the bag lacks are warned about and keep their
    /// names, since a model that this one is merged with may bring them.
    void Read(Chunky& chunky, const ObjectBag& anims);
    void Write(Chunky& chunky) const;
    static void ReadNode(Chunky& chunky, const ObjectBag& anims, MotionTreeNode& node, int depth = 0);
    static void ReadPlayParams(Chunky& chunky, const ObjectBag& anims, PlayParams& params);

    /// Adds the nodes that are unknown by name, each under the parent of the same name, and the transitions
    /// between nodes that have none.
    void Merge(const MotionTree& added);

    /// Warns about transitions with unknown nodes.
    void Validate() const;

    // After every change and in this order, before objects are made.
    void Prepare();

    /// Owner indices: the places of the nodes, then the transitions.
    void AddConditions(dca::ConditionCollectionBP& conditions, const dca::DataBP& definition);

    std::span<const Place> GetPlaces() const { return mPlaces; }

    /// The first eight that are enabled.
    TransitionList CollectTransitions(const BitArray& enabled, Dictionary::Key from,
                                      Dictionary::Key to) const;

    MotionTreeNode root; // of type All; a file holds its children
    std::vector<MotionTreeTransition> transitions;
    BitArray nodeMask, transitionMask; // whose conditions hold for a new object

private:
    int AddPlaces(const MotionTreeNode& node, int priority, float weight);

    std::vector<Place> mPlaces;
};
}

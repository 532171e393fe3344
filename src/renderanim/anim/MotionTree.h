#pragma once
#include "kits/calc/BitArray.h"
#include "kits/vault/Chunky.h"
#include "renderanim/anim/PlayList.h"
#include <cstdint>
#include <memory>
#include <vector>
namespace dca
{
class Data;
class DataBP;
class ConditionBP;
class ConditionCollectionBP;
}
namespace ra
{
class AnimSource;
struct MotionTreeNode
{
    Dictionary::Key name; /* "<rootnode>" at the start */
    uint32_t type = 0;
    bool flag = false;
    float value = 1;
    std::shared_ptr<dca::ConditionBP> condition;
    PlayParams play;
    std::vector<MotionTreeNode> children;
};
struct MotionTreeTransition
{
    uint32_t type = 0;
    Dictionary::Key from, to;
    float timing[4]{};
    PlayParams play;
    std::shared_ptr<dca::ConditionBP> condition;
};
class MotionTree
{
public:
    MotionTreeNode root;
    std::vector<MotionTreeTransition> transitions;
    BitArray nodeMask, transitionMask;
    void Read(Chunky&, AnimSource&);
    void ReadNode(Chunky&, AnimSource&,
                  MotionTreeNode&); // NODE v1: INFO (v2: + f32), conditions unless the next chunk is MOTN,
                                    // MOTN, nested NODE; other chunk throws "Unknown chunk encountered in
                                    // recursive motion tree load!"
    static void ReadPlayParams(Chunky&, AnimSource&, PlayParams&);
    void Write(Chunky&) const; // for our asset tool
    void Prepare();
    void AddConditions(dca::ConditionCollectionBP&, const dca::DataBP&); // FinishLoad, in this order
    void Merge(const MotionTree&);
    void Validate() const;
}; // adds unknown nodes and transitions; warns "Invalid source node [%s] for transition to [%s]." / "Invalid
   // destination node [%s] for transition from [%s]."
class MotionTreeInstance
{
public:
    MotionTreeInstance(const MotionTree&, dca::Data&, PlayList&);
    void Bind();
    void Unbind(); // condition collection to the data
    void Start();
    void EndNode(uint32_t node, bool immediate);
    void EndAll();
    BitArray nodeMask, transitionMask;
};
}

#pragma once

#include <cstdint>
#include <vector>

#include "kits/core/Dictionary.h"

class Chunky;

namespace dca
{
class Data;
class DataBP;

/// One term of a condition.
struct SubCondition
{
    enum Type : uint32_t
    {
        Never = 0,
        Event = 1,   // the event is being fired
        State = 2,   // the machine is in the state
        Compare = 3, // the variable compares with a constant
        Range = 4    // the variable lies between two constants, both included
    };

    /// The variable stands on the left.
    enum Comparison : uint32_t
    {
        Equal = 0,
        NotEqual = 1,
        Less = 2,
        Greater = 3,
        LessEqual = 4,
        GreaterEqual = 5,
        Always = 6 // and everything above
    };

    static SubCondition OnEvent(Key event);
    static SubCondition InState(Key machine, Key state);
    static SubCondition Compares(Key variable, uint32_t comparison, float constant);
    static SubCondition InRange(Key variable, float minimum, float maximum);

    uint32_t group = 0; // 0: the term must hold; else one of all such terms must
    uint32_t type = Never;
    Key key;   // the event, the machine or the variable
    Key state; // the wanted one
    bool negate = false;
    float value = 0; // the constant, or the lower end of the range
    float maximum = 0;
    uint32_t comparison = Always;
};

/// A formula over the data of one object. Without terms it holds always.
class ConditionBP
{
public:
    std::vector<SubCondition> terms;

    bool Evaluate(const Data& data) const;

    /// For an object as the definition makes it, with no event being fired.
    bool EvaluateInitial(const DataBP& definition) const;

    bool HasEvent() const;

    /// The same terms in any order; groups are not compared.
    bool IsSameAs(const ConditionBP& other) const;

    /// A CNBP chunk. A broken one throws and changes nothing.
    void Load(Chunky& chunky);
    void Save(Chunky& chunky) const;
};
}

#include "dca/Condition.h"

#include <algorithm>

#include "dca/Data.h"
#include "dca/KeyText.h"
#include "kits/fault/Fault.h"

namespace dca
{
namespace
{
constexpr uint32_t conditionChunk = dbChannel("CNBP"), conditionVersion = 3;

/// Where the terms take their values from: a living object, or its definition.
struct LiveValues
{
    const Data& data;
    bool IsEventFired(Key event) const { return data.IsEventFired(event); }
    Key GetState(Key machine) const { return data.GetState(machine); }
    float GetVariable(Key variable) const { return data.GetVariable(variable); }
};

struct InitialValues
{
    const DataBP& definition;
    bool IsEventFired(Key) const { return false; }
    Key GetState(Key machine) const { return definition.GetInitialState(machine); }
    float GetVariable(Key variable) const { return definition.GetVariableDefault(variable); }
};

bool CompareValues(float value, uint32_t comparison, float constant)
{
    switch (comparison)
    {
    case SubCondition::Equal:
        return value == constant;
    case SubCondition::NotEqual:
        return value != constant;
    case SubCondition::Less:
        return value < constant;
    case SubCondition::Greater:
        return value > constant;
    case SubCondition::LessEqual:
        return value <= constant;
    case SubCondition::GreaterEqual:
        return value >= constant;
    default:
        return true;
    }
}

template<class Values> bool EvaluateTerm(const SubCondition& term, const Values& values)
{
    switch (term.type)
    {
    case SubCondition::Never:
        return false;
    case SubCondition::Event:
        return values.IsEventFired(term.key);
    case SubCondition::State:
        return values.GetState(term.key) == term.state;
    case SubCondition::Compare:
        return CompareValues(values.GetVariable(term.key), term.comparison, term.value);
    case SubCondition::Range:
    {
        const float value = values.GetVariable(term.key);
        return term.value <= value && value <= term.maximum;
    }
    default:
        dbFatal(__FILE__, __LINE__, "Illegal SubCondition type [%d] for condition.", int(term.type));
    }
}

template<class Values> bool EvaluateTerms(const std::vector<SubCondition>& terms, const Values& values)
{
    bool hasChoice = false, isOneTrue = false;
    for (const SubCondition& term : terms)
    {
        const bool holds = EvaluateTerm(term, values) != term.negate;
        if (term.group != 0)
        {
            hasChoice = true;
            isOneTrue |= holds;
        }
        else if (!holds)
        {
            return false;
        }
    }
    return !hasChoice || isOneTrue;
}

bool AreSame(const SubCondition& a, const SubCondition& b)
{
    if (a.type != b.type || a.negate != b.negate)
    {
        return false;
    }
    switch (a.type)
    {
    case SubCondition::Event:
        return a.key == b.key;
    case SubCondition::State:
        return a.key == b.key && a.state == b.state;
    case SubCondition::Compare:
        return a.key == b.key && a.value == b.value && a.comparison == b.comparison;
    case SubCondition::Range:
        return a.key == b.key && a.value == b.value && a.maximum == b.maximum;
    default:
        return true;
    }
}

SubCondition ReadTerm(Chunky& chunky, uint32_t version)
{
    const uint32_t type = chunky.ReadU32();
    const bool negate = version >= 2 && chunky.ReadBool();
    SubCondition term;
    if (type >= SubCondition::Event && type <= SubCondition::Range)
    {
        term.type = type;
        term.key = ReadKey(chunky);
    }
    if (type == SubCondition::State)
    {
        term.state = ReadKey(chunky);
    }
    else if (type == SubCondition::Compare)
    {
        term.value = chunky.ReadF32();
        term.comparison = chunky.ReadU32();
    }
    else if (type == SubCondition::Range)
    {
        term.value = chunky.ReadF32();
        term.maximum = chunky.ReadF32();
    }
    term.negate = negate;
    return term;
}
}

SubCondition SubCondition::OnEvent(Key event)
{
    SubCondition term;
    term.type = Event;
    term.key = event;
    return term;
}

SubCondition SubCondition::InState(Key machine, Key state)
{
    SubCondition term;
    term.type = State;
    term.key = machine;
    term.state = state;
    return term;
}

SubCondition SubCondition::Compares(Key variable, uint32_t comparison, float constant)
{
    SubCondition term;
    term.type = Compare;
    term.key = variable;
    term.value = constant;
    term.comparison = comparison;
    return term;
}

SubCondition SubCondition::InRange(Key variable, float minimum, float maximum)
{
    SubCondition term;
    term.type = Range;
    term.key = variable;
    term.value = minimum;
    term.maximum = maximum;
    return term;
}

bool ConditionBP::Evaluate(const Data& data) const
{
    return EvaluateTerms(terms, LiveValues{data});
}

bool ConditionBP::EvaluateInitial(const DataBP& definition) const
{
    return EvaluateTerms(terms, InitialValues{definition});
}

bool ConditionBP::HasEvent() const
{
    return std::any_of(terms.begin(), terms.end(),
                       [](const auto& term) { return term.type == SubCondition::Event; });
}

bool ConditionBP::IsSameAs(const ConditionBP& other) const
{
    return terms.size() == other.terms.size() &&
           std::all_of(terms.begin(), terms.end(), [&](const SubCondition& term) {
               return std::any_of(other.terms.begin(), other.terms.end(),
                                  [&](const SubCondition& candidate) { return AreSame(term, candidate); });
           });
}

void ConditionBP::Load(Chunky& chunky)
{
    const uint32_t version = chunky.ReadDataChunk(conditionChunk, conditionVersion).GetVersion();
    std::vector<SubCondition> loaded(chunky.ReadCount(4));
    for (SubCondition& term : loaded)
    {
        term = ReadTerm(chunky, version);
    }
    for (SubCondition& term : loaded)
    {
        term.group = version >= 3 ? chunky.ReadU32() : 0;
    }
    chunky.PopChunk();
    terms = std::move(loaded);
}

void ConditionBP::Save(Chunky& chunky) const
{
    chunky.WriteDataChunk(conditionChunk, conditionVersion);
    chunky.WriteU32(uint32_t(terms.size()));
    for (const SubCondition& term : terms)
    {
        chunky.WriteU32(term.type);
        chunky.WriteBool(term.negate);
        if (term.type != SubCondition::Never)
        {
            WriteKey(chunky, term.key);
        }
        if (term.type == SubCondition::State)
        {
            WriteKey(chunky, term.state);
        }
        else if (term.type == SubCondition::Compare)
        {
            chunky.WriteF32(term.value);
            chunky.WriteU32(term.comparison);
        }
        else if (term.type == SubCondition::Range)
        {
            chunky.WriteF32(term.value);
            chunky.WriteF32(term.maximum);
        }
    }
    for (const SubCondition& term : terms)
    {
        chunky.WriteU32(term.group);
    }
    chunky.PopChunk();
}
}

#include "dca/Data.h"

#include <algorithm>
#include <array>

#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"

namespace dca
{
namespace
{
constexpr uint32_t definitionChunk = dbChannel("DTBP"), definitionVersion = 3;
constexpr uint32_t art = dbChannel("ART");

// Deeper than any sensible data goes: a change whose consequences cause it again ends here.
constexpr int maxNesting = 32;

bool IsSound(float value)
{
    return IsValidFloat(value, FloatCheckFinite | FloatCheckNormal);
}

template<class List> int FindNamed(const List& list, Key name)
{
    const auto found = std::find_if(list.begin(), list.end(), [&](const auto& e) { return e.name == name; });
    return found == list.end() ? -1 : int(found - list.begin());
}

template<class Table> void SortByName(Table& table)
{
    std::sort(table.begin(), table.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
}

/// Null when the table has no such name.
template<class Table> auto* Find(Table& table, Key name)
{
    const auto found = std::lower_bound(table.begin(), table.end(), name,
                                        [](const auto& entry, Key key) { return entry.name < key; });
    return found != table.end() && found->name == name ? &*found : nullptr;
}

void Repair(DataBP::Variable& variable)
{
    const char* name = GetString(variable.name);
    if (!IsSound(variable.minimum))
    {
        dbWarningfAux(art, "Invalid minimum value for dca::variable [%s].", name);
        variable.minimum = 0;
    }
    if (!IsSound(variable.maximum))
    {
        dbWarningfAux(art, "Invalid maximum value for dca::variable [%s].", name);
        variable.maximum = 100;
    }
    // Written so that not-a-number is repaired too.
    if (!(variable.initial >= variable.minimum && variable.initial <= variable.maximum))
    {
        dbWarningfAux(art, "Invalid default value for dca::variable [%s].", name);
        variable.initial = variable.initial > variable.minimum ? variable.initial : variable.minimum;
        variable.initial = std::min(variable.initial, variable.maximum);
    }
    if (variable.minimum == variable.maximum)
    {
        dbWarningfAux(art, "Max and Max value [%f] is the same for dca::variable [%s].", variable.minimum,
                      name);
    }
}
}

bool DataBP::AddEvent(Key name)
{
    if (FindEventIndex(name) >= 0)
    {
        return false;
    }
    mEvents.push_back(name);
    return true;
}

bool DataBP::AddState(Key machine, Key state)
{
    const int index = FindMachineIndex(machine);
    if (index < 0)
    {
        mMachines.push_back({machine, state, {state}});
        return true;
    }
    std::vector<Key>& states = mMachines[size_t(index)].states;
    if (std::find(states.begin(), states.end(), state) != states.end())
    {
        return false;
    }
    states.push_back(state);
    return true;
}

bool DataBP::AddVariable(const Variable& variable)
{
    if (FindVariableIndex(variable.name) >= 0)
    {
        return false;
    }
    mVariables.push_back(variable);
    return true;
}

bool DataBP::SetInitialState(Key machine, Key state)
{
    const int index = FindMachineIndex(machine);
    if (index >= 0)
    {
        mMachines[size_t(index)].initial = state;
    }
    return index >= 0;
}

void DataBP::Clear()
{
    *this = {};
}

int DataBP::FindEventIndex(Key name) const
{
    const auto found = std::find(mEvents.begin(), mEvents.end(), name);
    return found == mEvents.end() ? -1 : int(found - mEvents.begin());
}

int DataBP::FindMachineIndex(Key name) const
{
    return FindNamed(mMachines, name);
}

int DataBP::FindVariableIndex(Key name) const
{
    return FindNamed(mVariables, name);
}

float DataBP::GetVariableDefault(Key name) const
{
    const int index = FindVariableIndex(name);
    return index < 0 ? 0 : mVariables[size_t(index)].initial;
}

Key DataBP::GetInitialState(Key machine) const
{
    const int index = FindMachineIndex(machine);
    return index < 0 ? Key::INVALID : mMachines[size_t(index)].initial;
}

void DataBP::Load(Chunky& chunky)
{
    DataBP loaded;
    const uint32_t version = chunky.ReadDataChunk(definitionChunk, definitionVersion).GetVersion();
    for (uint32_t left = chunky.ReadCount(4); left > 0; --left)
    {
        loaded.AddEvent(ReadKey(chunky));
    }
    for (uint32_t machines = chunky.ReadCount(12); machines > 0; --machines)
    {
        const Key machine = ReadKey(chunky);
        for (uint32_t states = chunky.ReadCount(4); states > 0; --states)
        {
            loaded.AddState(machine, ReadKey(chunky));
        }
        loaded.SetInitialState(machine, ReadKey(chunky));
    }

    // A repeated name keeps its first definition, but its record has a flag byte like every other.
    std::vector<int> stored(chunky.ReadCount(version >= 2 ? 16 : 8));
    for (int& index : stored)
    {
        Variable variable;
        variable.name = ReadKey(chunky);
        variable.initial = chunky.ReadF32();
        if (version >= 2)
        {
            variable.minimum = chunky.ReadF32();
            variable.maximum = chunky.ReadF32();
        }
        Repair(variable);
        index = loaded.AddVariable(variable) ? int(loaded.mVariables.size()) - 1 : -1;
    }
    for (const int index : stored)
    {
        const bool wraps = version >= 3 && chunky.ReadBool();
        if (index >= 0)
        {
            loaded.mVariables[size_t(index)].wraps = wraps;
        }
    }
    chunky.PopChunk();
    *this = std::move(loaded);
}

void DataBP::Save(Chunky& chunky) const
{
    chunky.WriteDataChunk(definitionChunk, definitionVersion);
    chunky.WriteU32(uint32_t(mEvents.size()));
    for (const Key event : mEvents)
    {
        WriteKey(chunky, event);
    }
    chunky.WriteU32(uint32_t(mMachines.size()));
    for (const Machine& machine : mMachines)
    {
        WriteKey(chunky, machine.name);
        chunky.WriteU32(uint32_t(machine.states.size()));
        for (const Key state : machine.states)
        {
            WriteKey(chunky, state);
        }
        WriteKey(chunky, machine.initial);
    }
    chunky.WriteU32(uint32_t(mVariables.size()));
    for (const Variable& variable : mVariables)
    {
        WriteKey(chunky, variable.name);
        chunky.WriteF32(variable.initial);
        chunky.WriteF32(variable.minimum);
        chunky.WriteF32(variable.maximum);
    }
    for (const Variable& variable : mVariables)
    {
        chunky.WriteBool(variable.wraps);
    }
    chunky.PopChunk();
}

/// The callbacks that one change still has to call. Lies on the stack of that change.
class Data::Notification
{
public:
    // Not inlined: the compiler would take the link, which the destructor undoes, for a dangling one.
    [[gnu::noinline]] explicit Notification(Data& data)
        : mData(data), mOuter(data.mNotification), mDepth(mOuter ? mOuter->mDepth + 1 : 1),
          mCount(data.mCallbacks.size())
    {
        std::copy(data.mCallbacks.begin(), data.mCallbacks.end(), mCallbacks.begin());
        data.mNotification = this;
    }
    ~Notification() { mData.mNotification = mOuter; }
    Notification(const Notification&) = delete;
    Notification& operator=(const Notification&) = delete;

    int GetDepth() const { return mDepth; }

    void Call(Context* context, uint32_t entryId)
    {
        for (size_t i = 0; i < mCount; ++i)
        {
            if (mCallbacks[i])
            {
                mCallbacks[i]->OnChanged(context, mData, entryId);
            }
        }
    }

    /// Here and in all notifications around this one.
    void Forget(const DataBP::Callback* callback)
    {
        for (Notification* at = this; at; at = at->mOuter)
        {
            const auto end = at->mCallbacks.begin() + ptrdiff_t(at->mCount);
            const auto found = std::find(at->mCallbacks.begin(), end, callback);
            if (found != end)
            {
                *found = nullptr;
            }
        }
    }

private:
    Data& mData;
    Notification* mOuter;
    int mDepth;
    size_t mCount;
    std::array<DataBP::Callback*, MaxCallbacks> mCallbacks; // the first mCount are set
};

Data::Data(const DataBP& definition) : mDefinition(&definition)
{
    Reset();
}

Data::Data(const Data& other)
    : mDefinition(other.mDefinition), mEvents(other.mEvents), mStates(other.mStates),
      mVariables(other.mVariables)
{}

void Data::Reset()
{
    mEvents.clear();
    mStates.clear();
    mVariables.clear();
    uint32_t id = 0;
    for (const Key event : mDefinition->GetEvents())
    {
        mEvents.push_back({event, id++, false});
    }
    uint32_t index = 0;
    for (const DataBP::Machine& machine : mDefinition->GetMachines())
    {
        mStates.push_back({machine.name, id++, index++, machine.initial});
    }
    for (const DataBP::Variable& variable : mDefinition->GetVariables())
    {
        mVariables.push_back({variable.name, id++, variable.initial, variable.minimum, variable.maximum});
    }
    SortByName(mEvents);
    SortByName(mStates);
    SortByName(mVariables);
}

void Data::SetVariable(Key name, float value, Context* context)
{
    VariableEntry* entry = Find(mVariables, name);
    if (!entry)
    {
        return;
    }
    // Not-a-number passes both bounds.
    value = entry->minimum > value ? entry->minimum : value;
    value = value > entry->maximum ? entry->maximum : value;
    if (value == entry->value)
    {
        return;
    }
    if (!IsSound(value))
    {
        dbTracef("Invalid value for dca::Data::Variable [%s].", GetString(name));
    }
    entry->value = value;
    Notify(context, entry->id);
}

float Data::GetVariable(Key name) const
{
    float value = 0;
    GetVariable(name, value);
    return value;
}

bool Data::GetVariable(Key name, float& out) const
{
    const VariableEntry* entry = Find(mVariables, name);
    out = entry ? entry->value : 0;
    return entry;
}

void Data::SetState(Key machine, Key state, Context* context)
{
    StateEntry* entry = Find(mStates, machine);
    if (!entry || entry->current == state)
    {
        return;
    }
    const std::vector<Key>& states = mDefinition->GetMachines()[entry->machine].states;
    if (std::find(states.begin(), states.end(), state) != states.end())
    {
        entry->current = state;
        Notify(context, entry->id);
    }
}

Key Data::GetState(Key machine) const
{
    const StateEntry* entry = Find(mStates, machine);
    return entry ? entry->current : Key::INVALID;
}

void Data::SetEvent(Key name, Context* context)
{
    if (EventEntry* entry = Find(mEvents, name))
    {
        entry->isFired = true;
        Notify(context, entry->id);
        entry->isFired = false;
    }
}

bool Data::IsEventFired(Key name) const
{
    const EventEntry* entry = Find(mEvents, name);
    return entry && entry->isFired;
}

void Data::CopyValuesFrom(const Data& other, Context* context)
{
    for (size_t i = 0; i < mStates.size(); ++i)
    {
        SetState(mStates[i].name, other.GetState(mStates[i].name), context);
    }
    for (size_t i = 0; i < mVariables.size(); ++i)
    {
        SetVariable(mVariables[i].name, other.GetVariable(mVariables[i].name), context);
    }
}

void Data::AddCallback(DataBP::Callback* callback)
{
    if (mCallbacks.size() >= MaxCallbacks)
    {
        dbFatal(__FILE__, __LINE__, "Exceeding fixed callback stack size [%d].", int(MaxCallbacks));
    }
    mCallbacks.push_back(callback);
}

void Data::RemoveCallback(DataBP::Callback* callback)
{
    const auto found = std::find(mCallbacks.begin(), mCallbacks.end(), callback);
    if (found == mCallbacks.end())
    {
        return;
    }
    if (mNotification)
    {
        mNotification->Forget(callback);
    }
    *found = mCallbacks.back();
    mCallbacks.pop_back();
}

void Data::Notify(Context* context, uint32_t entryId)
{
    if (mCallbacks.empty())
    {
        return;
    }
    Notification notification(*this);
    if (notification.GetDepth() > maxNesting)
    {
        dbWarningfAux(art, "A change of dca::Data causes itself again without end.");
        return;
    }
    notification.Call(context, entryId);
}
}

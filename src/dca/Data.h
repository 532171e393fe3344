#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kits/core/Dictionary.h"

class Chunky;

namespace dca
{
class Context;
class Data;

/// What a kind of object can know about itself: events that may happen to it, state machines, and variables
/// within bounds. Filled while its owner loads, then only read; it must outlive the data made from it.
///
/// Events, machines and variables are numbered through in this order. Callbacks are told these entry ids.
class DataBP
{
public:
    struct Machine
    {
        Key name, initial;
        std::vector<Key> states;
    };

    struct Variable
    {
        Key name;
        float initial = 0, minimum = 0, maximum = 100;
        bool wraps = false; // an angle: behind the maximum comes the minimum
    };

    /// Hears of every change of a data. It must be removed before it or the data is destroyed.
    class Callback
    {
    public:
        virtual ~Callback() = default;

        /// The context is the one that the change was made with; it may be null.
        virtual void OnChanged(Context* context, Data& data, uint32_t entryId) = 0;
    };

    /// These answer false, and change nothing, for a name that is there already.
    bool AddEvent(Key name);
    bool AddState(Key machine, Key state); // the first state of a machine is its initial one
    bool AddVariable(const Variable& variable);

    /// False when there is no such machine.
    bool SetInitialState(Key machine, Key state);

    void Clear();

    std::span<const Key> GetEvents() const { return mEvents; }
    std::span<const Machine> GetMachines() const { return mMachines; }
    std::span<const Variable> GetVariables() const { return mVariables; }

    /// Positions in the lists above, -1 when there is none.
    int FindEventIndex(Key name) const;
    int FindMachineIndex(Key name) const;
    int FindVariableIndex(Key name) const;

    /// 0 and INVALID for unknown names.
    float GetVariableDefault(Key name) const;
    Key GetInitialState(Key machine) const;

    uint32_t GetEventId(int index) const { return uint32_t(index); }
    uint32_t GetMachineId(int index) const { return uint32_t(mEvents.size()) + uint32_t(index); }
    uint32_t GetVariableId(int index) const
    {
        return uint32_t(mEvents.size() + mMachines.size()) + uint32_t(index);
    }
    uint32_t GetEntryCount() const { return GetVariableId(int(mVariables.size())); }

    /// Replaces everything by a DTBP chunk. Values that make no sense are repaired with a warning; a broken
    /// chunk throws and changes nothing.
    void Load(Chunky& chunky);
    void Save(Chunky& chunky) const;

private:
    std::vector<Key> mEvents;
    std::vector<Machine> mMachines;
    std::vector<Variable> mVariables;
};

/// What one object knows about itself right now. Used by one thread at a time, the one that updates the
/// object. Unknown names are ignored everywhere.
class Data
{
public:
    /// More callbacks on one data are a fatal error.
    static constexpr size_t MaxCallbacks = 512;

    explicit Data(const DataBP& definition);

    /// Takes the values, not the callbacks.
    Data(const Data& other);
    Data& operator=(const Data&) = delete;

    const DataBP& GetDefinition() const { return *mDefinition; }

    /// Back to the definition's values, without a call to the callbacks.
    void Reset();

    /// Brings the value within the variable's bounds. Callbacks are told of real changes only.
    void SetVariable(Key name, float value, Context* context = nullptr);
    float GetVariable(Key name) const;
    bool GetVariable(Key name, float& out) const;

    /// States that the machine does not have are refused.
    void SetState(Key machine, Key state, Context* context = nullptr);
    Key GetState(Key machine) const;

    /// The event happens: it counts as fired while the callbacks run, and no longer.
    void SetEvent(Key name, Context* context = nullptr);
    bool IsEventFired(Key name) const;

    /// Sets every state and variable to that of the other data, with the usual notifications.
    void CopyValuesFrom(const Data& other, Context* context = nullptr);

    /// Callbacks may change the data, and add and remove callbacks, while they are being called. A removed
    /// one is not called any more.
    void AddCallback(DataBP::Callback* callback);
    void RemoveCallback(DataBP::Callback* callback);

private:
    struct EventEntry
    {
        Key name;
        uint32_t id;
        bool isFired;
    };

    struct StateEntry
    {
        Key name;
        uint32_t id, machine;
        Key current;
    };

    struct VariableEntry
    {
        Key name;
        uint32_t id;
        float value, minimum, maximum;
    };

    class Notification;

    void Notify(Context* context, uint32_t entryId);

    const DataBP* mDefinition;
    std::vector<EventEntry> mEvents; // all three in the order of their names
    std::vector<StateEntry> mStates;
    std::vector<VariableEntry> mVariables;
    std::vector<DataBP::Callback*> mCallbacks;
    Notification* mNotification = nullptr; // the innermost one that is going on
};
}

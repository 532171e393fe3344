#pragma once

#include <array>
#include <map>
#include <span>

#include "nis/curves/Controller.h"
#include "nis/curves/TimeFunction.h"

namespace NIS
{
struct ChannelName
{
    int keyIndex;
    const char* name;
    EventKind kind;
};
using ChannelNameTable = std::span<const ChannelName>;

/// The channels of a stream as older files have them. A loader reads it, binds it to the stream's controllers
/// and drops it. Where several entries match, the first counts.
class ChannelList
{
public:
    Channel& AddChannel(EventKind kind, int keyIndex, int component);
    Channel* Find(int keyIndex, int component) const; // may be null
    TimeFunctionList& GetFunctions(int keyIndex, int component);

private:
    struct Entry
    {
        int keyIndex, component;
        std::unique_ptr<Channel> channel;
        TimeFunctionList functions;
    };

    std::vector<Entry> mEntries;
};

// Names that the table doesn't have are passed over.
void LoadChannelList(Chunky& in, ChannelNameTable names, ChannelList& list);
void LoadFunctionList(Chunky& in, ChannelNameTable names, ChannelList& list);

// Nothing happens without such an entry, or with a null controller or one of another kind.
void BindCurveChannel(const ChannelList& list, int keyIndex, int component, Controller* controller);
void BindEventChannel(const ChannelList& list, int keyIndex, Controller* controller);
void BindVectorChannels(const ChannelList& list, int keyIndex, Controller& vector);

/// Puts the noise of key index 0 on the components of a position.
void BindNoiseFunctions(ChannelList& list, Controller& position);

/// Numbers that tools keep with a stream, under keys of GetKeyDictionary.
struct StreamContainer
{
    void Save(Chunky& out) const;
    void Load(Chunky& in);

    std::array<std::map<Dictionary::Key, std::vector<uint32_t>>, 2> maps;
};
}

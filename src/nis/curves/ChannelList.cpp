#include "nis/curves/ChannelList.h"

#include "nis/curves/ControllerTable.h"
#include "nis/curves/FloatControllers.h"
#include "nis/curves/Reading.h"

namespace NIS
{
namespace
{
constexpr uint32_t ListHead = dbChannel("HEAD"), ListVersion = 1000;
constexpr uint32_t TableFolder = dbChannel("SCON"), MapFolder = dbChannel("KMAP");
constexpr uint32_t MapEntryChunk = dbChannel("NTRY");

/// Calls back inside each entry whose name the table has, behind its head.
template<class F>
void ReadNamedEntries(Chunky& in, uint32_t listId, uint32_t entryId, ChannelNameTable names, F&& read)
{
    in.ReadFolderChunk(listId, ListVersion);
    while (in.ScanNextChunk(Chunky::FolderChunk, entryId))
    {
        in.ReadFolderChunk(entryId, ListVersion);
        in.ReadDataChunk(ListHead, ListVersion);
        const std::string name = ReadText(in);
        const int component = in.ReadI32();
        in.PopChunk();
        const auto row =
            std::ranges::find_if(names, [&](const ChannelName& known) { return name == known.name; });
        if (row != names.end())
        {
            read(*row, component);
        }
        in.PopChunk();
    }
    in.PopChunk();
}

void BindChannel(const Channel* source, Controller* controller, ControllerKind kind)
{
    if (source && controller && controller->GetKind() == kind && controller->GetChannel())
    {
        controller->GetChannel()->CopyFrom(*source, true);
    }
}
}

Channel& ChannelList::AddChannel(EventKind kind, int keyIndex, int component)
{
    std::unique_ptr<Channel> channel =
        kind == EventKind::CurveKey ? std::make_unique<CurveChannel>() : std::make_unique<Channel>(kind);
    mEntries.push_back({keyIndex, component, std::move(channel), {}});
    return *mEntries.back().channel;
}

Channel* ChannelList::Find(int keyIndex, int component) const
{
    for (const Entry& entry : mEntries)
    {
        if (entry.keyIndex == keyIndex && entry.component == component)
        {
            return entry.channel.get();
        }
    }
    return nullptr;
}

TimeFunctionList& ChannelList::GetFunctions(int keyIndex, int component)
{
    for (Entry& entry : mEntries)
    {
        if (entry.keyIndex == keyIndex && entry.component == component)
        {
            return entry.functions;
        }
    }
    mEntries.push_back({keyIndex, component, nullptr, {}});
    return mEntries.back().functions;
}

void LoadChannelList(Chunky& in, ChannelNameTable names, ChannelList& list)
{
    ReadNamedEntries(in, dbChannel("AllC"), dbChannel("Chan"), names,
                     [&](const ChannelName& row, int component) {
                         list.AddChannel(row.kind, row.keyIndex, component).Load(in);
                     });
}

void LoadFunctionList(Chunky& in, ChannelNameTable names, ChannelList& list)
{
    ReadNamedEntries(in, dbChannel("FLST"), dbChannel("SFUN"), names,
                     [&](const ChannelName& row, int component) {
                         LoadTimeFunctions(list.GetFunctions(row.keyIndex, component), in);
                     });
}

void BindCurveChannel(const ChannelList& list, int keyIndex, int component, Controller* controller)
{
    BindChannel(list.Find(keyIndex, component), controller, ControllerKind::Curve);
}

void BindEventChannel(const ChannelList& list, int keyIndex, Controller* controller)
{
    BindChannel(list.Find(keyIndex, 0), controller, ControllerKind::Event);
}

void BindVectorChannels(const ChannelList& list, int keyIndex, Controller& vector)
{
    for (int component = 0; component < 3; ++component)
    {
        BindCurveChannel(list, keyIndex, component, vector.GetChild(component));
    }
}

void BindNoiseFunctions(ChannelList& list, Controller& position)
{
    for (int component = 0; component < 3; ++component)
    {
        const TimeFunctionList& functions = list.GetFunctions(0, component);
        const auto* noise = functions.empty() ? nullptr : dynamic_cast<FunctionNoise*>(functions[0].get());
        const Controller* child = position.GetChild(component);

        // Without keys the amplitude would be its lower limit, and throw the object off the map.
        if (!noise || noise->curve.GetKeyCount() == 0 || !child || child->GetKind() != ControllerKind::Curve)
        {
            continue;
        }
        std::unique_ptr<Controller> converted =
            ControllerTable::ConvertController(*child, ControllerKind::CurveNoise);
        auto& noisy = static_cast<CurveNoiseController&>(*converted);
        noisy.seed = noise->seed;
        noisy.period = noise->period;
        noisy.GetAmplitude().GetChannel()->CopyFrom(noise->curve, true);
        position.SetChild(component, std::move(converted));
    }
}

void StreamContainer::Save(Chunky& out) const
{
    out.WriteFolderChunk(TableFolder, ListVersion);
    out.WriteDataChunk(ListHead, ListVersion);
    out.WriteU32(uint32_t(maps.size()));
    out.PopChunk();
    for (const auto& map : maps)
    {
        out.WriteFolderChunk(MapFolder, ListVersion);
        for (const auto& [key, values] : map)
        {
            out.WriteDataChunk(MapEntryChunk, ListVersion);
            out.WriteString(GetKeyDictionary().GetString(key));
            out.WriteU32(uint32_t(values.size()));
            out.WriteArray(values.data(), values.size());
            out.PopChunk();
        }
        out.PopChunk();
    }
    out.PopChunk();
}

void StreamContainer::Load(Chunky& in)
{
    in.ReadFolderChunk(TableFolder, ListVersion);
    in.ReadDataChunk(ListHead, ListVersion);
    const size_t count = std::min<size_t>(in.ReadU32(), maps.size());
    in.PopChunk();
    for (auto& map : std::span(maps).first(count))
    {
        in.ReadFolderChunk(MapFolder, ListVersion);
        while (in.ScanNextChunk(Chunky::DataChunk, MapEntryChunk))
        {
            in.ReadDataChunk(MapEntryChunk, ListVersion);
            std::vector<uint32_t>& values = map[GetKeyDictionary().GetKey(ReadText(in))];
            values.resize(in.ReadCount(sizeof(uint32_t)));
            in.ReadArray(values.data(), values.size());
            in.PopChunk();
        }
        in.PopChunk();
    }
    in.PopChunk();
}
}

// The stream form of the match setup, as replays and saved games hold it.

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/world/SaveHelpers.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"

namespace
{
constexpr uint32_t Base = dbChannel("BASE"), BaseVersion = 11;
constexpr uint32_t Slot = dbChannel("GPLY"), SlotVersion = 2;
constexpr uint32_t SlotInfo = dbChannel("INFO"), SlotInfoVersion = 6;
constexpr uint32_t SlotItems = dbChannel("FLDR"), SlotItemsVersion = 1;

constexpr size_t MaxKeyName = 256;   // with the ending zero
constexpr size_t MaxPlayerName = 64; //
constexpr size_t SmallestText = 4;   // bytes: its length
constexpr uint32_t MaxOptions = 4096;

using Key = Dictionary::Key;

void WriteKey(Chunky& out, Key key)
{
    out.WriteString(std::string_view(Dictionary::Instance().GetString(key)));
}

Key ReadKey(Chunky& in)
{
    char name[MaxKeyName];
    in.ReadString(name, sizeof name);
    return Dictionary::Instance().GetKey(name);
}

void WriteKeys(Chunky& out, const std::vector<Key>& keys)
{
    out.WriteU32(uint32_t(keys.size()));
    for (const Key key : keys)
    {
        WriteKey(out, key);
    }
}

void ReadKeys(Chunky& in, std::vector<Key>& keys)
{
    keys.resize(in.ReadCount(SmallestText));
    for (Key& key : keys)
    {
        key = ReadKey(in);
    }
}

template<class T, class F> void WriteMap(Chunky& out, const std::map<Key, T>& values, F&& writeValue)
{
    out.WriteU32(uint32_t(values.size()));
    for (const auto& [key, value] : values)
    {
        WriteKey(out, key);
        writeValue(value);
    }
}

template<class T, class F> void ReadMap(Chunky& in, std::map<Key, T>& values, F&& readValue)
{
    values.clear();
    for (uint32_t count = in.ReadCount(SmallestText + 4); count > 0; --count)
    {
        const Key key = ReadKey(in);
        values[key] = readValue();
    }
}

void WriteSlotInfo(Chunky& out, const GameInfo::PlayerSlot& slot)
{
    out.WriteString(slot.name);
    out.WriteU32(slot.type == GameInfo::Closed ? uint32_t(GameInfo::Open) : slot.type);
    out.WriteU32(slot.team);
    out.WriteString(slot.raceName);
    out.WriteU32(slot.simPlayerId);
    out.WriteU32(slot.aiDifficulty);
    out.WriteBool(slot.ready);
    out.WriteU32(slot.armyParam);
    WriteKey(out, slot.armyKey);
    out.WriteU32(uint32_t(slot.armyKeyCounts.size()));
    for (const GameInfo::ArmyKeyCount& entry : slot.armyKeyCounts)
    {
        WriteKey(out, entry.key);
        out.WriteU16(entry.count);
    }
    WriteKeys(out, slot.armyKeyListA);
    WriteKeys(out, slot.armyKeyListB);
    out.WriteU32(uint32_t(slot.armyEntries.size()));
    for (const GameInfo::ArmyEntry& entry : slot.armyEntries)
    {
        out.WriteU64(entry.id);
        WriteKey(out, entry.first);
        WriteKey(out, entry.second);
        out.WriteF32(entry.amount);
        out.WriteU32(entry.value);
    }
}

void ReadSlotInfo(Chunky& in, uint32_t version, GameInfo::PlayerSlot& slot)
{
    char16_t name[MaxPlayerName];
    in.ReadString(name, MaxPlayerName);
    slot.name = name;
    slot.type = in.ReadU32();
    slot.team = in.ReadU32();
    in.ReadString(slot.raceName);
    slot.simPlayerId = in.ReadU32();
    if (version >= 2)
    {
        slot.aiDifficulty = in.ReadU32();
    }
    if (version >= 3)
    {
        slot.ready = in.ReadBool();
    }
    if (version < 4)
    {
        return;
    }
    slot.armyParam = in.ReadU32();
    slot.armyKey = ReadKey(in);
    slot.armyKeyCounts.resize(in.ReadCount(SmallestText));
    for (GameInfo::ArmyKeyCount& entry : slot.armyKeyCounts)
    {
        entry.key = ReadKey(in);
        if (version >= 5)
        {
            entry.count = in.ReadU16();
        }
    }
    ReadKeys(in, slot.armyKeyListA);
    ReadKeys(in, slot.armyKeyListB);
    slot.armyEntries.resize(in.ReadCount(8 + 2 * SmallestText + 8));
    for (GameInfo::ArmyEntry& entry : slot.armyEntries)
    {
        entry.id = in.ReadU64();
        entry.first = ReadKey(in);
        entry.second = ReadKey(in);
        entry.amount = in.ReadF32();
        entry.value = in.ReadU32();
    }
}

void ReadSlot(Chunky& in, GameInfo::PlayerSlot& slot)
{
    in.ReadFolderChunk(Slot, SlotVersion);
    const uint32_t version = in.ReadDataChunk(SlotInfo, SlotInfoVersion).GetVersion();
    ReadSlotInfo(in, version, slot);
    in.PopChunk();
    if (version >= 6)
    {
        in.ReadFolderChunk(SlotItems, SlotItemsVersion);
        LoadPBGArray(in, slot.armyItems);
        in.PopChunk();
    }
    in.PopChunk();
}
}

void GameInfo::WriteChunk(Chunky& out) const
{
    out.WriteDataChunk(Base, BaseVersion);
    out.WriteU32(gameType);
    out.WriteU32(GetPlayerCount());
    out.WriteI32(randomSeed);
    out.WriteU32(GetOptionCount());
    for (const Option& option : options)
    {
        out.WriteU32(option.value);
        out.WriteU32(option.id);
    }
    out.WriteBool(leaveWithoutSurrender);
    out.WriteString(matchName);
    out.WriteI32(campaignDifficulty);
    out.WriteU32(uint32_t(winConditions.size()));
    for (const uint32_t condition : winConditions)
    {
        out.WriteU32(condition);
    }
    out.WriteI32(SyncLevel);
    out.WriteBool(autoTeams);
    out.WriteU32(autoTeamCount);
    out.WriteBool(freeForAll);
    out.WriteBool(teamsByRace);
    out.WriteI32(atmospherePreset);
    WriteMap(out, intValues, [&](int32_t value) { out.WriteI32(value); });
    WriteMap(out, uintValues, [&](uint32_t value) { out.WriteU32(value); });
    WriteMap(out, floatValues, [&](float value) { out.WriteF32(value); });
    WriteMap(out, stringValues, [&](Key value) { WriteKey(out, value); });
    WriteMap(out, int64Values, [&](int64_t value) { out.WriteU64(uint64_t(value)); });
    WriteMap(out, uint64Values, [&](uint64_t value) { out.WriteU64(value); });
    out.WriteBool(isAutomatch);
    out.PopChunk();

    for (const PlayerSlot& slot : players)
    {
        out.WriteFolderChunk(Slot, SlotVersion);
        out.WriteDataChunk(SlotInfo, SlotInfoVersion);
        WriteSlotInfo(out, slot);
        out.PopChunk();
        out.WriteFolderChunk(SlotItems, SlotItemsVersion);
        SavePBGArray(out, slot.armyItems);
        out.PopChunk();
        out.PopChunk();
    }
}

void GameInfo::ReadBase(Chunky& in, uint32_t& playerCount)
{
    const uint32_t version = in.ReadDataChunk(Base, BaseVersion).GetVersion();
    gameType = in.ReadU32();
    playerCount = in.ReadU32();
    randomSeed = in.ReadI32();
    uint32_t optionCount = in.ReadCount(8);
    if (playerCount > MaxPlayers || optionCount > MaxOptions)
    {
        throw Chunky::Exception("match setup with impossible counts", Chunky::Exception::BadData);
    }
    for (; optionCount > 0; --optionCount)
    {
        const uint32_t value = in.ReadU32();
        SetOption(in.ReadU32(), value);
    }
    if (version >= 2)
    {
        leaveWithoutSurrender = in.ReadBool();
    }
    if (version >= 3)
    {
        std::u16string name;
        in.ReadString(name);
        SetMatchName(name);
        campaignDifficulty = in.ReadI32();
    }
    if (version >= 4)
    {
        winConditions.resize(in.ReadCount(4));
        for (uint32_t& condition : winConditions)
        {
            condition = in.ReadU32();
        }
    }
    if (version >= 5)
    {
        SyncLevel = in.ReadI32();
    }
    if (version >= 6)
    {
        autoTeams = in.ReadBool();
        autoTeamCount = in.ReadU32();
        freeForAll = in.ReadBool();
        teamsByRace = in.ReadBool();
    }
    if (version == 7)
    {
        in.ReadU8(); // a field of that version alone
    }
    if (version >= 9)
    {
        atmospherePreset = in.ReadI32();
    }
    if (version >= 10)
    {
        ReadMap(in, intValues, [&] { return in.ReadI32(); });
        ReadMap(in, uintValues, [&] { return in.ReadU32(); });
        ReadMap(in, floatValues, [&] { return in.ReadF32(); });
        ReadMap(in, stringValues, [&] { return ReadKey(in); });
        ReadMap(in, int64Values, [&] { return int64_t(in.ReadU64()); });
        ReadMap(in, uint64Values, [&] { return in.ReadU64(); });
    }
    if (version >= 11)
    {
        isAutomatch = in.ReadBool();
    }
    in.PopChunk();
}

void GameInfo::LoadFromSaveGame(Chunky& in)
{
    ResetInfo();
    try
    {
        GameInfo loaded = *this; // a damaged stream must not leave half a record
        loaded.sessionGuid = MakeSessionGuid();
        uint32_t playerCount = 0;
        loaded.ReadBase(in, playerCount);
        loaded.SetPlayerCount(playerCount);
        for (PlayerSlot& slot : loaded.players)
        {
            ReadSlot(in, slot);
        }
        loaded.SetStringValue("GameVersion", AppServices::Get().GetBuildNumber());
        *this = std::move(loaded);
    }
    catch (const Chunky::Exception&)
    {
        loadStatus = 1;
        throw;
    }
    catch (const std::exception&)
    {
        loadStatus = 5;
        throw;
    }
}

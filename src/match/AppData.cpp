#include "match/AppData.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/SimulationController.h"
#include "match/setup/GameInfo.h"
#include "world/WorldManager.h"

namespace
{
constexpr uint32_t setupFolder = dbChannel("APPD"), infoFolder = dbChannel("GINF");
constexpr uint32_t stateFolder = dbChannel("APST"), interfaceFolder = dbChannel("MDUI");
constexpr uint32_t cinematicsFolder = dbChannel("NIS"), scriptFolder = dbChannel("VESK");
constexpr uint32_t fadeFolder = dbChannel("FADE");
constexpr uint32_t setupVersion = 2, stateVersion = 5, firstVersionWithFade = 5;

template<class Function> void WriteFolder(Chunky& out, uint32_t id, uint32_t version, Function write)
{
    out.WriteFolderChunk(id, version);
    write();
    out.PopChunk();
}

void ReadInfo(Chunky& in, GameInfo& info)
{
    in.ReadFolderChunk(setupFolder, setupVersion);
    in.ReadFolderChunk(infoFolder, setupVersion);
    info.LoadFromSaveGame(in);
    in.PopChunk();
    in.PopChunk();
}

/// The folder's content as a stream of its own.
std::unique_ptr<Chunky> KeepFolder(Chunky& in, uint32_t id)
{
    in.ReadFolderChunk(id, 1);
    const std::vector<uint8_t> content = in.ReadRest();
    in.PopChunk();
    auto stream = std::make_unique<RamStream>();
    stream->Write(content.data(), content.size());
    stream->SetPosition(0);
    return std::make_unique<Chunky>(std::move(stream));
}
}

void AppData::SaveGameInfo(Chunky& out, const GameInfo& info)
{
    WriteFolder(out, setupFolder, setupVersion,
                [&] { WriteFolder(out, infoFolder, setupVersion, [&] { info.WriteChunk(out); }); });
}

void AppData::LoadGameInfo(Chunky& in, GameInfo& info)
{
    GameInfo saved;
    ReadInfo(in, saved);
    info.gameType = saved.gameType;
    std::copy_n(saved.players.begin(), std::min(saved.players.size(), info.players.size()),
                info.players.begin());
}

void AppData::SaveAppState(Chunky& out, GameObj& match)
{
    WriteFolder(out, stateFolder, stateVersion, [&] {
        WriteFolder(out, interfaceFolder, 1, [&] {
            if (DLLGuiInterface* gui = ModInterface::i()->GuiInterface())
            {
                gui->SaveState(out);
            }
        });
        match.WriteAIChunks(out);
        WriteFolder(out, cinematicsFolder, 1, [&] { match.GetVis()->SaveCinematics(out); });
        WriteFolder(out, scriptFolder, 1, [&] { match.GetWorld()->GetSimManager().GetVesk()->Save(out); });
        WriteFolder(out, fadeFolder, 1, [&] { match.GetVis()->SaveFades(out); });
        match.GetController()->SaveOrders(out);
    });
}

void AppData::LoadAppState(Chunky& in, GameObj& match)
{
    const uint32_t version = in.ReadFolderChunk(stateFolder, stateVersion).GetVersion();
    interfaceState = KeepFolder(in, interfaceFolder);
    match.ReadAIChunks(in);
    cinematicsState = KeepFolder(in, cinematicsFolder);
    scriptState = KeepFolder(in, scriptFolder);
    if (version >= firstVersionWithFade)
    {
        in.ReadFolderChunk(fadeFolder, 1);
        match.GetVis()->LoadFades(in);
        in.PopChunk();
    }
    match.GetController()->LoadOrders(in);
    in.PopChunk();
}

AppData::LoadResult AppData::LoadScenarioRecord(const ScenarioDesc& save, GameInfo& out, Purpose purpose)
{
    const auto readInfo = [&](Chunky& in) {
        ReadInfo(in, out);
        for (GameInfo::PlayerSlot& slot : out.players)
        {
            if (slot.type != GameInfo::Open)
            {
                slot.stationId = StationId::None;
                slot.ready = true;
            }
        }
    };
    const auto takeScenario = [&](const ScenarioDesc& scenario) { out.SetScenario(scenario); };
    if (WorldManager::Get()->ReadScenarioHeader(save, readInfo, takeScenario, purpose == Purpose::Starting))
    {
        return Loaded;
    }
    return out.loadStatus != 0 ? DamagedSetup : Unreadable;
}

// The application's services for menus, HUD and scripts: replays, saved games and accounts.

#include "app/AppNetwork.h"
#include "app/GameApp.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/vault/FilePath.h"
#include "match/AppData.h"
#include "match/campaign/CampaignState.h"
#include "net/core/NetworkManager.h"
#include "world/WorldManager.h"

void GameApp::StartNetworkDuringLoad()
{
    if (!std::exchange(mData->networkStartedDuringLoad, true) &&
        AppNetwork::Get().GetService() == AppNetwork::Service::Offline)
    {
        AppNetwork::Get().Connect();
    }
}

std::optional<bool> GameApp::IsMatchHost() const
{
    return Net::NetworkManager::Get() ? std::optional(AppNetwork::Get().IsMatchHost()) : std::nullopt;
}

void GameApp::InitOnlineLogin()
{
    PlayerProfileMan::Profile* profile = PlayerProfileMan::Get()->GetCurrent();
    if (std::exchange(mData->onlineLoginAttempted, true) || !profile ||
        AppNetwork::Get().GetService() == AppNetwork::Service::Connecting ||
        !profile->config.TableExists("ostra_online_info") || !profile->config.PushTable("ostra_online_info"))
    {
        return;
    }
    std::u16string name, password;
    std::string storedPassword;
    const bool isWanted = profile->config.GetBoolean("auto_login", false) &&
                          LCGetWString(profile->config, "player_name", name) && !name.empty() &&
                          LCGetString(profile->config, "password", storedPassword) && !storedPassword.empty();
    profile->config.PopTable();
    if (isWanted && Utf8ToWide(storedPassword, password))
    {
        AppNetwork::Get().Login(name, password);
    }
}

// Editions ------------------------------------------------------------------------------------------------

int GameApp::FindEditionIndex(std::string_view name)
{
    const auto found = std::find_if(std::begin(Editions), std::end(Editions),
                                    [&](const char* edition) { return StrEqualNoCase(edition, name); });
    return int(found - std::begin(Editions));
}

int GameApp::ChooseFEBackground()
{
    Random random(4);
    random.SetSeed(uint32_t(Plat::Time::GetTimeMilliseconds()));
    mData->feBackgroundEdition = random.GetMax(int(std::size(Editions)));
    return mData->feBackgroundEdition;
}

// Replays -------------------------------------------------------------------------------------------------

bool GameApp::StartPlayback(const std::u16string& path, bool requestStart)
{
    const std::string file = ToUtf8(path);
    GameInfo info;
    if (!mData->recorder || !GameRecorder::ReadPlaybackInfo(file, info))
    {
        return false;
    }
    if (!ModInterface::i()->IsScenarioCompatible(info.scenario.modName.c_str()) ||
        WorldManager::Get()->CheckScenarioVersion(info.scenario, false) == WorldManager::Check::Missing)
    {
        dbTimeStampedTracefAux("APP -- the scenario of the replay %s is missing", path);
        return false;
    }
    const uint32_t frames = mData->recorder->OpenPlayback(file, info);
    if (frames == 0)
    {
        return false;
    }
    mData->playbackPath = path;
    info.ApplyToModSetup(); // the setup that was recorded
    ModInterface::i()->SetupGet()->SetPlaybackMode(1);
    ModInterface::i()->SetupGet()->SetPlaybackValue(frames);

    info.recordGame = false;
    info.gameRecordName = path;
    info.gameType = GameInfo::Playback;
    info.matchName.clear();
    mData->gameInfo = info;
    if (requestStart)
    {
        RequestTransition(StartGame);
    }
    return true;
}

bool GameApp::SaveReplay(std::string& path, const std::u16string& name)
{
    path.clear();
    GameRecorder* recorder = mData->recorder.get();
    if (!recorder || (recorder->IsRecording() && !recorder->WriteRecordingFile()))
    {
        return false;
    }
    const std::optional<std::string> file = GameRecorder::ReadTempInfo();
    if (!file || !GameRecorder::SaveReplay(*file, name))
    {
        return false;
    }
    path = *file;
    return true;
}

// Saved games ---------------------------------------------------------------------------------------------

bool GameApp::SaveGame(const std::u16string& title, uint32_t type, ScenarioDesc& out)
{
    out = ScenarioDesc::Null();
    GameObj* match = mData->gameObj.get();
    GEWorld* world = match ? match->GetGameWorld() : nullptr;
    if (!world)
    {
        dbTimeStampedTracefAux("APP -- there is no match to save");
        return false;
    }
    if (mData->gameInfo.gameType != GameInfo::Campaign && mData->gameInfo.gameType != GameInfo::Skirmish)
    {
        dbTimeStampedTracefAux("APP -- nobody could go on with a saved replay or networked match");
        return false;
    }
    const bool isSinglePlayer = mData->gameInfo.scenario.scenarioType == ScenarioDesc::SinglePlayer;
    return WorldManager::Get()->SaveGame(
        title, mData->gameInfo.scenario, ScenarioDesc::SaveType(type),
        isSinglePlayer ? "Campaign:" : "Save:Skirmish\\", *world,
        [this](Chunky& chunks) { AppData::SaveGameInfo(chunks, mData->gameInfo); },
        [match](Chunky& chunks, GEWorld&) { AppData::SaveAppState(chunks, *match); }, out);
}

void GameApp::SetScenarioRecord(const ScenarioDesc& save)
{
    mData->pendingScenario = std::make_unique<ScenarioDesc>(save);
    if (mData->state != GameAppData::InMatch)
    {
        RequestTransition(LoadGame);
        return;
    }
    // Restarting the same scenario doesn't go through the menus.
    GameInfo info;
    if (save.baseName == mData->gameInfo.scenario.baseName &&
        AppData::LoadScenarioRecord(save, info) == AppData::Loaded)
    {
        mData->gameInfo = info;
        RequestTransition(RestartGame);
        return;
    }
    ShowRestartingForm();
    RequestTransition(LoadGame);
}

bool GameApp::StartSavedGame(const ScenarioDesc& save)
{
    GameInfo info;
    if (AppData::LoadScenarioRecord(save, info) != AppData::Loaded)
    {
        return false;
    }
    info.ApplyToModSetup();
    mData->gameInfo = std::move(info);
    RequestTransition(StartGame);
    return true;
}

GameApp::CommandLineLoad GameApp::LoadFromCommandLine()
{
    std::string path;
    if (!std::exchange(mData->loadOptionPending, false) || !Plat::Options::Get("load", path))
    {
        return NothingToLoad;
    }
    ScenarioDesc save;
    if (!FilePath::AddAlias("load", "hd raw", 100, std::make_unique<FilePathHDRaw>()) ||
        !WorldManager::Get()->LoadSaveGameDesc("load:" + path, save))
    {
        dbTimeStampedTracefAux("GAME -- There is no saved game '%s' to load", path);
        return LoadFailed;
    }
    if (save.scenarioType == ScenarioDesc::SinglePlayer &&
        !(CampaignState::Get() && CampaignState::Get()->SetCampaignForScenario(save)))
    {
        return LoadFailed;
    }
    return StartSavedGame(save) ? LoadStarted : LoadFailed;
}

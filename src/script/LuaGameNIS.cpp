#include "script/LuaGameNIS.h"

#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/script/LuaSandbox.h"
#include "kits/vault/Path.h"
#include "kits/world/vesk/Groups.h"
#include "kits/world/vesk/LuaTraits.h"
#include "match/GameObj.h"
#include "nis/GameNIS.h"
#include "nis/clips/NISRecorder.h"
#include "script/ScriptLibrary.h"

namespace
{
void LoadCinematic(GameNIS& cinematics, const char* name)
{
    if (!cinematics.LoadNIS(name))
    {
        dbTimeStampedTracefAux("NIS file '%s' could not be loaded\n", name);
    }
}

/// Null when there is none, after reporting that.
NISRecorder* NeedRecorder(const char* complaint)
{
    NISRecorder* recorder = NISRecorder::Find();
    if (!recorder)
    {
        dbTimeStampedTracefAux("%s", complaint);
    }
    return recorder;
}

void StartClipRecording()
{
    if (NISRecorder* recorder =
            NeedRecorder("Can not start NIS recording, the recorder hasn't been registered."))
    {
        recorder->StartRecording();
    }
}

void StopClipRecording()
{
    if (NISRecorder* recorder =
            NeedRecorder("Can not stop NIS recording, the recorder hasn't been registered."))
    {
        recorder->AutoSave();
    }
}

void AddEntityToRecording(Entity* entity)
{
    if (NISRecorder* recorder =
            entity ? NeedRecorder("Can not add entity to recording, the recorder hasn't been registered.")
                   : nullptr)
    {
        recorder->AddEntities({&entity, 1});
    }
}

void AddEntitiesToRecording(EGroup* group)
{
    if (!group || group->Empty())
    {
        return;
    }
    if (NISRecorder* recorder =
            NeedRecorder("Can not add entities to recording, the recorder hasn't been registered."))
    {
        EntityGroupTemp entities;
        group->GetAllEntities(entities);
        recorder->AddEntities(entities);
    }
}

void AddSquadsToRecording(SGroup* group)
{
    if (NISRecorder* recorder =
            group ? NeedRecorder("Can not add squads to recording, the recorder hasn't been registered.")
                  : nullptr)
    {
        for (const Squad* squad : group->GetSquads())
        {
            recorder->AddEntities(squad->GetEntities());
        }
    }
}

std::string MakeClipPath(const char* name)
{
    std::string path;
    fs::MakePath(path, "log", "", name, "clip");
    return path;
}

void SaveClip(const char* name)
{
    if (const NISRecorder* recorder =
            NeedRecorder("Can't save nis clip, the recorder hasn't been registered."))
    {
        const bool isSaved = recorder->GetClip() && ClipFile::Save(MakeClipPath(name), *recorder->GetClip());
        dbTimeStampedTracefAux(isSaved ? "Clip '%s' successfully saved.\n" : "Clip '%s' save FAILED!\n",
                               name);
    }
}

void LoadClip(GameNIS& cinematics, const char* name)
{
    const bool isLoaded = cinematics.GetClipPlayer().Bind(MakeClipPath(name));
    dbTimeStampedTracefAux(isLoaded ? "Clip '%s' successfully loaded.\n" : "Clip '%s' load FAILED!\n", name);
}

void EnableHudSelection(bool isEnabled)
{
    DLLGuiInterface* hud = ModInterface::i() ? ModInterface::i()->GuiInterface() : nullptr;
    if (HudSelection* selection = hud ? hud->GetSelection() : nullptr)
    {
        selection->SetEnabled(isEnabled);
    }
}
}

bool LuaGameNISLib::RegisterFunctions(LuaConfig& state)
{
    const auto bind = [&](const char* name, auto function) {
        Bind(state, name, IfThere(GameNIS::Get, function));
    };
    const auto bindLoader = [&](const char* name, void (*load)(GameNIS&, const char*)) {
        Bind(state, name, [load](const char* file) {
            luax_spend(StepsForCinematic); // alike on machines without visuals
            if (GameNIS* cinematics = GameNIS::Get())
            {
                load(*cinematics, file);
            }
        });
    };

    BindTool(state, "nis_startrecording", &StartClipRecording);
    Bind(state, "nis_stoprecording", &StopClipRecording);
    Bind(state, "nis_addentitytorecording", &AddEntityToRecording);
    Bind(state, "nis_addentitiestorecording", &AddEntitiesToRecording);
    Bind(state, "nis_addsquadstorecording", &AddSquadsToRecording);
    bindLoader("nis_load", &LoadCinematic);
    bind("nis_play", [](GameNIS& nis, const char* name) { nis.PlayNIS(name, true); });
    bind("nis_playambient", [](GameNIS& nis, const char* name) { nis.PlayAmbient(name); });
    bind("nis_play2",
         [](GameNIS& nis, const char* first, const char* second) { nis.PlayTwo(first, second); });
    bind("nis_pause", [](GameNIS& nis) { nis.Pause(); });
    bind("nis_stop", [](GameNIS& nis) { nis.StopNIS(); });
    bind("nis_skip", [](GameNIS& nis) { nis.Skip(); });
    bind("nis_synchelp", [](GameNIS& nis) { nis.GetSyncHelp().Start(); });
    bind("nis_settime", [](GameNIS& nis, float seconds) { nis.SetTime(seconds); });
    BindTool(state, "clip_save", &SaveClip);
    bindLoader("clip_load", &LoadClip);
    bind("clip_play", [](GameNIS& nis) { nis.GetClipPlayer().Play(); });
    Bind(state, "clip_pause", [] {}); // scripts call it, but clips can't pause
    bind("clip_stop", [](GameNIS& nis) { nis.GetClipPlayer().Stop(); });
    Bind(state, "nis_enableselection", [] { EnableHudSelection(true); });
    Bind(state, "nis_disableselection", [] { EnableHudSelection(false); });
    bind("nis_usegamecamera", [](GameNIS& nis, bool isOn) { nis.useGameCamera = isOn; });
    bind("nis_debugdisplay", [](GameNIS& nis, bool isOn) { nis.GetPlayer().debugDisplay = isOn; });
    bind("nis_setintransitiontime",
         [](GameNIS& nis, float seconds) { nis.GetTransitionTimes().in = seconds; });
    bind("nis_setouttransitiontime",
         [](GameNIS& nis, float seconds) { nis.GetTransitionTimes().out = seconds; });
    bind("nis_setouttransitionnis", [](GameNIS& nis, const char* name) { nis.SetOutTransition(name); });

    // Bound to the cinematics: without them nothing would enable the simulation again. Others would wait for
    // this machine for ever.
    bind("nis_enablesimulation", [](GameNIS&, bool isOn) {
        GameObj& match = *GameObj::Get();
        match.SetSimulationEnabled(isOn || match.IsMultiplayer());
    });
    return true;
}

// What cinematics and clips do to a running match.

#include "MatchRun.h"
#include "nis/GameNIS.h"
#include "nis/streams/ActorStream.h"
#include "nis/streams/SimTriggerStream.h"
#include "simvis/Visual.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "tests/nis/streams/Stage.h"
#include "viz/Manager.h"

namespace
{
// Each test gets its own folder and running program. The destructor's body takes the alias away
// before any member goes, and run, declared last, ends before folder does.
class Cast : public testing::Test
{
protected:
    /// Two seconds in which three tanks drive to (-60, 20) and are to remain, and a line of script runs.
    void WriteArrival()
    {
        Stage stage;
        // The three differ in what becomes of them: "First" has a squad record and a usable type,
        // "lost" has no record, and "empty" has a record but a type that doesn't exist, so nobody
        // joins its squad.
        for (const auto& [squad, type] : {std::pair{"First", "tank"}, {"lost", "tank"}, {"empty", "no such"}})
        {
            NIS::ActorStreamInfo& actor = stage.Add<NIS::ActorStreamInfo>(squad);
            Stage::SetPath(actor, {{0, -80}, {2, -60}});
            actor.blueprint = "art\\models\\halvorn\\tank";
            actor.remain = actor.snap = true;
            actor.remainInfo = {std::string("ebps\\halvorn\\") + type, squad, "arrived", 0, 0};
        }
        // The actor says "First" and the record "first"; the test for missions expects them to
        // meet, so case must not matter here.
        stage.cinematic.squadRecords = {{"first", "sbps\\halvorn\\tank", "help", 1},
                                        {"empty", "sbps\\halvorn\\tank", "", 1}};
        NIS::SimTriggerStreamInfo& triggers = stage.Add<NIS::SimTriggerStreamInfo>();
        Stage::AddEvent<NIS::EventVesk>(triggers, triggers.Scripts, 1).scriptName = "isTriggered = true";

        FilePath::AddAlias("data", "cast", 100,
                           FilePathHD::Create(folder.path, StreamReadWrite, true, false));
        const std::vector<uint8_t> bytes = stage.Encode();
        FilePath::OpenStream("data:scenarios\\arrival.nis", StreamWrite)->Write(bytes.data(), bytes.size());
    }

    ~Cast() override { FilePath::RemoveAlias("data", "cast"); }

    // CreateGroup also hands out a group that is already there. A match in which nobody arrived
    // thus gives an empty list here and not a null pointer.
    static EntityGroupTemp GetArrived()
    {
        EntityGroupTemp entities;
        World::Current()
            ->GetSimManager()
            .GetVesk()
            ->GetEGroupManager()
            ->CreateGroup("arrived")
            ->GetAllEntities(entities);
        return entities;
    }

    static ptrdiff_t CountDoubles()
    {
        // Actors of a cinematic are not saved and have no animator, which tells them from the
        // visuals of real entities. The name is checked for null before a string_view is made of
        // it.
        return std::ranges::count_if(Viz::Manager::Get()->GetObjects(), [](Viz::Object* object) {
            return !object->saved && !object->GetAnimator() && object->GetName() &&
                   std::string_view(object->GetName()).ends_with("tank");
        });
    }

    TempFolder folder;
    MatchRun run;
};
}

TEST_F(Cast, ActorsThatRemainAreEntitiesOfTheirPlayerAndAreSaved)
{
    WriteArrival();
    ASSERT_TRUE(run.StartMission("m3"));
    run.Run("nis_load('arrival') nis_play('arrival')");
    // At eight frames a second this is 1.5 of the two seconds, so all three actors are still on
    // stage, even the one whose entity type doesn't exist.
    run.Play(12);
    EXPECT_EQ(CountDoubles(), 3);
    run.Run("nis_skip()");
    run.Play(30);

    EXPECT_EQ(CountDoubles(), 0);
    EXPECT_TRUE(run.GetMissionScript().GetBoolean("isTriggered", false));
    const EntityGroupTemp arrived = GetArrived();
    // "First" and "lost" became entities, in that order. The second has neither squad nor owner,
    // because the squad it names was never recorded.
    ASSERT_EQ(arrived.size(), 2u);
    EXPECT_EQ(arrived[0]->GetOwner(), World::Current()->GetPlayerManager().GetPlayerAt(0));
    EXPECT_TRUE(arrived[0]->GetSquad() && !arrived[1]->GetSquad() && !arrived[1]->GetOwner());
    const Visual& visual = *AnimatorImp::GetVisual(arrived[0]->GetAnimator());
    EXPECT_TRUE(visual.saved);
    EXPECT_NEAR(visual.GetTransform().row[3].y, World::Current()->GetTerrainHeight(-60, 20), 1.5f);
    EXPECT_TRUE(
        run->log.Contains("Entity 'lost' could not be added to squad 'lost'.  Squad does not exist."));
    EXPECT_TRUE(run->log.Contains("Squad 'empty' is empty, deleting it."));
}

TEST_F(Cast, ARecordedMatchIsLeftAlone)
{
    WriteArrival();
    ASSERT_TRUE(run.StartSkirmish());
    run.Run("nis_load('arrival') nis_play('arrival')");
    run.Play(12);
    EXPECT_EQ(CountDoubles(), 3);
    // 42 frames in all, over five seconds, take the cinematic past its end without a skip. The
    // doubles go, but neither entities nor the script's variable may reach the simulation.
    run.Play(30);
    EXPECT_EQ(CountDoubles(), 0);
    EXPECT_TRUE(GetArrived().empty());
    EXPECT_FALSE(run.GetMissionScript().GetBoolean("isTriggered", false));
}

TEST_F(Cast, AClipOfASquadIsRecordedAndPlayedByADouble)
{
    ASSERT_TRUE(run.StartMission("m3"));
    // Vesk_DoString passes the inner text from the console to the mission's own state, where the
    // group is made and recorded.
    EXPECT_EQ(run.Run("Vesk_DoString([[local group = SGroup_Create('stars') "
                      "SGroup_Add(group, Mission_SendSquad('tank', me, 'point_4', 'point_1')) "
                      "nis_addsquadstorecording(group) nis_startrecording()]])"),
              "");
    run.Play(16);
    // The order matters: the recording has to be stopped before it can be saved, and the clip is
    // loaded from what was saved.
    run.Run("nis_stoprecording() clip_save('drive') clip_load('drive') clip_play()");
    run.Play(8);
    EXPECT_TRUE(run->log.Contains("1 Objects added to recording"));
    EXPECT_TRUE(run->log.Contains("Clip 'drive' successfully loaded."));
    EXPECT_EQ(CountDoubles(), 1);

    // A load that fails still ends the clip that was playing, so its double disappears too.
    run.Run("clip_load('no such')");
    run.Play(1);
    EXPECT_TRUE(run->log.Contains("Clip 'no such' load FAILED!"));
    EXPECT_EQ(CountDoubles(), 0);
}

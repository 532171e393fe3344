#include "TestGame.h"

#include "world/WorldData.h"
#include "world/WorldIO.h"
#include "world/WorldScenery.h"

namespace
{
/// Chunks as an editor might write them.
class Writer
{
public:
    template<class F> Writer& Folder(const char* id, uint32_t version, F&& content)
    {
        mOut.WriteFolderChunk(dbChannel(id), version);
        content();
        mOut.PopChunk();
        return *this;
    }
    template<class... T> Writer& Data(const char* id, uint32_t version, const T&... values)
    {
        mOut.WriteDataChunk(dbChannel(id), version);
        (Put(values), ...);
        mOut.PopChunk();
        return *this;
    }
    Writer& Entity(uint32_t id, const Math::Matrix43f& place, uint32_t blueprint = 0)
    {
        return Folder("ENTY", 2000, [&] { Data("ENTI", 2001, id, blueprint, place); });
    }
    Writer& Squad(uint32_t id, const std::vector<uint32_t>& members, uint32_t blueprint = 0)
    {
        return Folder("SQDD", 2000, [&] {
            Data("SQDI", 2000, id, blueprint);
            Data("SQDE", 2000, uint32_t(members.size()), members);
        });
    }

    Chunky& GetChunky() { return mOut; }
    std::vector<uint8_t> bytes;

private:
    void Put(uint32_t value) { mOut.WriteU32(value); }
    void Put(const char* text) { mOut.WriteString(std::string_view(text)); }
    void Put(const Math::Matrix43f& matrix) { mOut.WriteGenericStruct(&matrix, sizeof matrix); }
    void Put(const std::vector<uint32_t>& list) { mOut.WriteArray(list.data(), list.size()); }

    RamStream mStream{bytes};
    Chunky mOut{mStream};
};

class WorldDataTest : public Game
{
protected:
    /// The population of a scenario with riflemen as blueprint 0, and two squad blueprints.
    template<class E, class S> void Load(E&& entities, S&& squads, uint32_t version = 2002)
    {
        Writer out;
        out.Folder("SMEG", version, [&] {
            out.Data("EBPT", 2000, 1u, "ebps\\halvorn\\rifleman");
            out.Folder("ENTL", 2000, [&] { entities(out); });
            out.Data("SBPT", 2000, 2u, "sbps\\halvorn\\rifles", "sbps\\gone");
            out.Folder("SQDL", 2000, [&] { squads(out); });
            out.Folder("PLLS", 2000, [] {});
            out.Folder("EALS", 2000, [] {});
        });
        Load(out.bytes);
    }

    void Load(std::vector<uint8_t> bytes)
    {
        scene = std::make_unique<GEWorld>(&StartMatch(), std::array<uint32_t, 2>{256, 256});
        RamStream stream(bytes);
        Chunky in(stream);
        WorldIO::Load(in, *scene->GetWorld(), false);
    }

    static Math::Matrix43f At(float x, float z, float scale = 1)
    {
        return {{{scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {x, 0, z}}};
    }

    std::unique_ptr<GEWorld> scene;
};
}

TEST_F(WorldDataTest, RepairsWhatAnEditorGotWrong)
{
    const Fault::TestLog log;
    Load(
        [](Writer& out) {
            out.Entity(7, At(250000, 0))
                .Entity(3, At(10, 20, 1.01f))
                .Entity(12, At(0, 0, 0))
                .Entity(5, At(1, 2));
        },
        [](Writer& out) {
            out.Squad(4, {3, 12}).Squad(5, {}).Squad(6, {5}, 1);
        });

    const World& world = *scene->GetWorld();
    EXPECT_EQ(world.FindEntity(7)->GetPosition(), (Math::Vector3f{0, 100, 0}));
    EXPECT_EQ(world.FindEntity(3)->GetTransform(), At(10, 20));
    EXPECT_EQ(world.FindEntity(12)->GetTransform(), At(0, 0));
    EXPECT_EQ(log.Count(dbChannel("ENTL")), 3);
    ASSERT_EQ(world.GetSquads().size(), 1u) << "no squad without members or blueprint";
    EXPECT_EQ(world.GetSquads()[0]->GetEntities(),
              (std::vector<Entity*>{world.FindEntity(3), world.FindEntity(12)}));
    EXPECT_EQ(log.Count(dbChannel("WdSt")), 2);
    EXPECT_EQ(SimInterfaceImp::Instance().GetEntityFactory()->GetNextID(), 13u);
    scene.reset();
}

TEST_F(WorldDataTest, RefusesWhatCannotBe)
{
    const Fault::TestLog log;
    auto none = [](Writer&) {};
    auto two = [](Writer& out) { out.Entity(1, At(0, 0)).Entity(2, At(5, 0)); };
    const std::vector<std::function<void(Writer&)>> entities = {
        [](Writer& out) { out.Entity(1, At(0, 0)).Entity(1, At(0, 0)); },
        [](Writer& out) { out.Entity(0, At(0, 0)); },
        [](Writer& out) { out.Entity(0xFFFFFFFF, At(0, 0)); },
        [](Writer& out) { out.Entity(1, At(0, 0), 1); },
        [](Writer& out) { out.Entity(1, At(0, 0), 0xFFFFFFFF); },
    };
    for (size_t i = 0; i < entities.size(); ++i)
    {
        EXPECT_THROW(Load(entities[i], none), Chunky::Exception) << "entities " << i;
        scene.reset();
    }
    const std::vector<std::function<void(Writer&)>> squads = {
        [](Writer& out) { out.Squad(1, {1}).Squad(1, {2}); },
        [](Writer& out) { out.Squad(1, {3}); },
        [](Writer& out) { out.Squad(1, {1}, 2); },
    };
    for (size_t i = 0; i < squads.size(); ++i)
    {
        EXPECT_THROW(Load(two, squads[i]), Chunky::Exception) << "squads " << i;
        scene.reset();
    }
}

TEST_F(WorldDataTest, BlueprintTablesAreSortedBackwards)
{
    World& world = StartMatch();
    GEWorld populated(&world, {256, 256});
    for (const char* name : {"house", "tank", "rock", "house"})
    {
        world.SpawnEntity(Group((std::string("ebps\\halvorn\\") + name).c_str()), nullptr, {0, 0});
    }
    Writer out;
    WorldIO::Save(out.GetChunky(), world, false);
    RamStream stream(out.bytes);
    Chunky in(stream);
    in.ReadFolderChunk(dbChannel("SMEG"), 2002);
    in.ReadDataChunk(dbChannel("EBPT"), 2000);
    ASSERT_EQ(in.ReadU32(), 3u);
    for (const char* name : {"ebps\\halvorn\\tank", "ebps\\halvorn\\rock", "ebps\\halvorn\\house"})
    {
        std::string stored;
        in.ReadString(stored);
        EXPECT_EQ(stored, name);
    }
    in.PopChunk();
    for (const char* id : {"ENTL", "SBPT", "SQDL", "PLLS", "WRLD", "EALS"})
    {
        Chunky::ChunkHeader next;
        ASSERT_TRUE(in.PeekNextChunk(next));
        EXPECT_EQ(dbDecode4Letters(next.GetID()), id) << "a scenario has no states of single objects";
        in.SkipNextChunk();
    }
}

TEST_F(WorldDataTest, ReadsOldScenes)
{
    // A layer above that remembers what it was asked for.
    struct Scenery : BareScenery
    {
        std::string calls;
        void LoadObjects(Chunky&, GEWorld&) override { calls += "objects "; }
        void SuspendOrphans() override { calls += "suspend "; }
        void ResumeOrphans() override { calls += "resume "; }
        std::unique_ptr<WallSplineInterface> LoadWallSplines(Chunky&, GEWorld&) override
        {
            calls += "walls ";
            return nullptr;
        }
    } scenery;
    WorldScenery::Install(&scenery);

    const struct
    {
        uint32_t version, folder;
        bool savedGame, hasModState, hasWaypoints, hasCamera;
        const char* calls;
    } cases[] = {{2002, 0, false, true, false, false, "objects "},
                 {2003, 2000, false, true, true, false, "objects walls "},
                 {2005, 2000, false, true, true, true, "objects walls "},
                 {2006, 2006, false, false, true, true, "suspend objects resume walls "}};
    for (const auto& c : cases)
    {
        Writer out;
        auto content = [&] {
            out.Folder("TERR", 1, [] {}); // ground that nobody here can read
            if (c.hasModState)
            {
                out.Folder("WSTC", 2001, [] {});
            }
            World& world = StartMatch();
            GEWorld empty(&world, {256, 256});
            WorldIO::Save(out.GetChunky(), world, false);
            Vesk& scripts = *world.GetSimManager().GetVesk();
            scripts.GetEGroupManager()->Save(out.GetChunky());
            scripts.GetSGroupManager()->Save(out.GetChunky());
            scripts.GetMarkerManager()->AddMarker("start_1", {1, 2, 3}, 4);
            scripts.GetMarkerManager()->SaveMarkers(out.GetChunky());
            WaypointManager waypoints;
            for (const char* name : {"river", "bridge", "river", ""})
            {
                if (const int32_t id = waypoints.AddPathWithNextId(name); id > 0)
                {
                    waypoints.GetPath(uint32_t(id))->push_back({float(id), 0});
                }
            }
            out.Folder("WALS", 0, [] {});
            waypoints.Save(out.GetChunky());
            CameraDefaults camera;
            camera.distance = 50;
            camera.Save(out.GetChunky());
        };
        c.folder ? (void)out.Folder("GEWD", c.folder, content) : content();

        scenery.calls.clear();
        GEWorld loaded(&StartMatch(), {256, 128});
        RamStream stream(out.bytes);
        Chunky in(stream);
        WorldData::Load(in, loaded, c.savedGame, c.version);
        EXPECT_EQ(scenery.calls, c.calls) << c.version;
        EXPECT_EQ(loaded.GetTerrain()->GetWorldSizeZ(), 128);
        EXPECT_FALSE(loaded.GetWorld()->IsLoading());
        EXPECT_TRUE(loaded.GetWorld()->GetSimManager().GetVesk()->GetMarkerManager()->FindMarker("start_1"));
        EXPECT_EQ(loaded.cameraDefaults.distance, c.hasCamera ? 50 : 35);
        ASSERT_EQ(loaded.GetWaypoints() != nullptr, c.hasWaypoints) << c.version;
        if (const WaypointManager* waypoints = loaded.GetWaypoints())
        {
            ASSERT_EQ(waypoints->GetCount(), 2u);
            EXPECT_STREQ(waypoints->GetName(1), "bridge") << "numbered by their names";
            EXPECT_EQ(waypoints->GetPath(2)->front().x, 1);
            EXPECT_EQ(waypoints->GetIdAt(2), -1);
            EXPECT_EQ(waypoints->FindId("lake"), -1);
        }
    }
    WorldScenery::Install(nullptr);
}

TEST_F(WorldDataTest, OldGroundStaysUntilAllKnowTheNewOne)
{
    struct Ground : FlatGround
    {
        explicit Ground(int& count) : FlatGround(64, 64), living(count) { ++living; }
        ~Ground() override { --living; }
        int& living;
    };
    struct : BareScenery
    {
        void* OnTerrainSet(GEWorld&) override
        {
            seen.push_back(living);
            return nullptr;
        }
        int living = 0;
        std::vector<int> seen;
    } scenery;
    WorldScenery::Install(&scenery);
    {
        GEWorld match(&StartMatch(), {64, 64});
        match.SetTerrain(std::make_unique<Ground>(scenery.living));
        match.SetTerrain(std::make_unique<Ground>(scenery.living));
        EXPECT_EQ(scenery.seen, (std::vector{1, 2}));
        EXPECT_EQ(scenery.living, 1);
    }
    WorldScenery::Install(nullptr);
}

TEST(FlatGround, IsFoundByRaysWithinTheirReachOrWithoutALimit)
{
    const FlatGround ground(64, 64);
    for (const auto& [reachSquared, type] : {std::pair(0.0f, 1u), {99.0f, 0u}, {101.0f, 1u}})
    {
        EXPECT_EQ(ground.TraceRayResult({0, 10, 0}, {0, -1, 0}, false, reachSquared).type, type);
    }
}

TEST_F(WorldDataTest, FactoriesKeepIdsApart)
{
    World& world = StartMatch();
    GEWorld match(&world, {256, 256});
    EntityFactoryImp& factory = *SimInterfaceImp::Instance().GetEntityFactory();
    PropertyBagGroup* tank = Group("ebps\\halvorn\\tank");
    PropertyBagGroup* house = Group("ebps\\halvorn\\house");
    Entity* seven = factory.CreateWithId(tank, At(0, 0), 7, 0);
    factory.CreateWithId(tank, At(5, 0), 3, 0);
    EXPECT_EQ(factory.Create(tank, At(9, 0), 0)->GetID(), 8u);
    EXPECT_EQ(factory.FindById(Entity::Invalid_Entity), nullptr);
    EXPECT_EQ(EntityFactoryImp::ModelPathFor(*tank), "art\\models\\halvorn/tank");

    struct : IEntityObserver
    {
        int count = 0;
        void OnEntityDestroyed(Entity*) override {}
        void OnControllerRecreated(Entity*) override { ++count; }
    } observer;
    seven->Attach(&observer);
    const EntityAnimator* animator = seven->GetAnimator();
    ASSERT_TRUE(animator);
    factory.SetBlueprint(seven, house, false, false);
    EXPECT_EQ(seven->GetBlueprint(), tank);
    factory.SetBlueprint(seven, house, true, true);
    EXPECT_EQ(seven->GetBlueprint(), house);
    EXPECT_EQ(observer.count, 1);
    EXPECT_STREQ(seven->GetAnimator()->GetVisualName(), "art\\models\\halvorn/house");
    EXPECT_TRUE(factory.ReloadBlueprint(seven));

    const Fault::TestLog log;
    EXPECT_THROW(factory.CreateWithId(tank, At(0, 0), 7, 0), dbFatalError);
    EXPECT_THROW(factory.CreateWithId(nullptr, At(0, 0), 9, 0), dbFatalError);
    EXPECT_THROW(factory.Destroy(nullptr), dbFatalError);
    factory.Destroy(seven);
    EXPECT_EQ(factory.FindById(7), nullptr);

    SquadFactoryImp& squads = *SimInterfaceImp::Instance().GetSquadFactory();
    Squad* empty = squads.Create(Group("sbps\\halvorn\\tank"));
    std::vector<Squad*> list;
    squads.GetAll(list);
    EXPECT_TRUE(list.empty());
    EXPECT_EQ(squads.FindById(empty->GetID()), empty);
    EXPECT_THROW(squads.CreateWithId(empty->GetBlueprint(), empty->GetID()), dbFatalError);
}

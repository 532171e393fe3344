/*
 * Saves soldiers to files, loads them back and checks what arrives: complete models, chunks in
 * free order, damaged and changed files, borrowed animations and mutated bytes. Models are fetched
 * from the warehouse by name or loaded directly with RMLoad. Where a file changes under a living
 * instance, the test saves it again and waits with AwaitLog until the reload has been logged. The
 * same instance is then examined without being spawned again, since the reload has to reach it by
 * itself.
 */
#include <thread>

#include "ModelTest.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/anim/MatrixAnim.h"
#include "renderanim/model/XRefAnim.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureSet.h"
#include "tests/support/Mutator.h"

namespace
{
using namespace ra;

class ModelFiles : public ModelTest
{
protected:
    /// Something of every kind that a file can hold.
    ModelFileExtras AddOneOfEach()
    {
        // The name is 6 characters longer than the 64 that are expected back.
        soldier->AddCamera({std::string(70, 'c')});
        LightInfo lamp;
        lamp.name = KeyOf("lamp");
        lamp.type = LightInfo::Point;
        lamp.attenuationEnd = 7;
        lamp.coneAngles[1] = 0.5f;
        soldier->AddLight(lamp);
        soldier->GetMarkerGroups()[KeyOf("ends")] = {KeyOf("muzzle"), KeyOf("foot")};
        soldier->GetStrings() = {dca::GetKey("steps")};
        soldier->GetCustomAttributes().SetName("material", "flesh");
        soldier->GetBehaviours().AddBehaviour({"rest", WhenIn("Posture", "idle"), dca::GetKey("steps"), {}});
        soldier->GetBag().anims.Add(
            std::make_unique<MatrixAnim>("turn", MatrixAnim::Drive{KeyOf("bone:hip"), dca::GetKey("Speed")}));
        soldier->GetMotionTree().root.children.push_back(MakeLeaf("turn"));
        soldier->GetMotionTree().transitions = {
            {.from = KeyOf("idle"), .to = KeyOf("walk"), .play = {.name = KeyOf("aim")}}};
        // The fixture owns the texture, because the extras carry a bare pointer to it. They must
        // be used before the fixture ends or this method is called again.
        mTexture.reset(TextureBuilder::CreateTexture({4, 4}));
        return {{{"skin", "", mTexture.get()}},
                {{"cloth", "model", {{"diffuseTex", "skin"}}, {}}},
                {{"half", "body", 0.5f}}};
    }

    template<class Fill> void WriteFreeLayout(const char* path, const Fill& fill)
    {
        Chunky file(FilePath::OpenStream(path, StreamWrite));
        file.WriteFolderChunkName(dbChannel("MODL"), 1, "free");
        // The callback writes inside the open MODL folder and must close each chunk it opens, or
        // the PopChunk below closes the wrong one.
        fill(file);
        file.PopChunk();
    }

    static Inv::ResourceRef Fetch(const char* name)
    {
        return Inv::Warehouse::GetResource(name, RenderModelTypeInfo());
    }

    /// Until the watcher has told of a change.
    void AwaitLog(const char* text)
    {
        // The wait is bounded at 6000 pauses of 10 ms, about a minute. FlushNotifications is
        // called on this thread between the pauses. Text that is already in the log ends the wait
        // at once.
        for (int i = 0; i < 6000 && !log.Contains(text); ++i)
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            FilePath::FlushNotifications();
        }
        ASSERT_TRUE(log.Contains(text));
    }

private:
    std::unique_ptr<sp::Texture> mTexture;
};

TEST_F(ModelFiles, EverythingComesBackFromOneFileAndFromThree)
{
    const ModelFileExtras extras = AddOneOfEach();
    for (const ModelFileSplit split : {ModelFileSplit::ThreeFiles, ModelFileSplit::OneFile})
    {
        SaveModel("art/man", *soldier, extras, split);
        // The name differs from the saved one in case and slash and must still find the file.
        const std::unique_ptr<RenderModel> model = RMLoad("Art\\Man");
        ASSERT_TRUE(model);
        EXPECT_STREQ(model->GetName(), "soldier");
        // The three files are written first, so MainFile in the second pass shows that walk is no
        // longer taken from the separate animation file.
        EXPECT_EQ(model->GetBag().anims.Find("walk")->fileKind,
                  split == ModelFileSplit::OneFile ? MainFile : AnimationFile);
        EXPECT_EQ(model->GetRootMesh()->GetPartCount(), 4u);
        EXPECT_EQ(model->GetAutoLod().size(), 1u);
        EXPECT_EQ(model->GetCamera(0).name, std::string(64, 'c'));
        EXPECT_EQ(model->GetLight(0), soldier->GetLight(0));
        EXPECT_EQ(model->GetMarkerGroups(), soldier->GetMarkerGroups());
        EXPECT_EQ(model->GetStrings(), soldier->GetStrings());
        EXPECT_EQ(model->GetCustomAttributes(), soldier->GetCustomAttributes());
        EXPECT_EQ(model->GetBehaviours().GetBehaviourCount(), 1u);
        EXPECT_EQ(model->GetAnimEvents().GetAnimEventCount(), 2u);

        Material& cloth = *model->GetBag().materials.Find("cloth");
        uint32_t channel = 0;
        Inv::ResourceRef skin;
        ASSERT_TRUE(cloth.FindTextureChannel(KeyOf("diffuseTex"), channel) &&
                    cloth.GetChannelTexture(channel, skin) && skin);
        EXPECT_EQ(skin.Data<TextureSet>()->GetTexture()->GetWidth(), 4);
    }
}

TEST_F(ModelFiles, ChunksMayComeInAnyOrder)
{
    WriteFreeLayout("data:free.mdq", [](Chunky& file) {
        // Of two materials with one name the first is kept, so the shader found later is model.
        for (const char* shader : {"model", "model_alpha"})
        {
            WriteMaterial(file, MaterialDescription{"twice", shader, {}, {}});
        }
        // A chunk of unknown kind must be passed over, and the level after it, for a mesh that
        // does not exist, must do no harm either.
        file.WriteDataChunk(dbChannel("WHAT"), 9);
        file.PopChunk();
        const AutoLodLevel level{"half", "of nothing"};
        WriteAutoLodLevels(file, {&level, 1});
        // The marker names its bone before the skeleton has been read, so the name can be resolved
        // only after that later chunk.
        file.WriteFolderChunkName(dbChannel("MRKR"), 1, "toe");
        file.WriteDataChunk(DataChunkId, 1);
        file.WriteString("foot");
        file.WriteGenericStruct(&Math::Identity43, sizeof Math::Identity43);
        file.PopChunk();
        file.PopChunk();
        WriteSkeleton(file, *MakeSoldierSkeleton());
        AnimLoaders::Save(KeyFramedAnim("twice", 1), file);
        MotionTree tree;
        tree.root.children = {MakeLeaf("twice")};
        tree.Write(file);
    });
    // An animation of the same name in the animation file replaces the one in the main file, so 2
    // seconds are expected instead of 1.
    WriteFreeLayout("data:free.anq",
                    [](Chunky& file) { AnimLoaders::Save(KeyFramedAnim("twice", 2), file); });
    WriteFreeLayout("data:free.obq", [](Chunky&) {});

    const auto instance = Spawn(Fetch("free"));
    const RenderModel& model = instance->GetModel();
    ASSERT_EQ(model.GetBag().materials.GetCount(), 1u);
    EXPECT_STREQ(model.GetBag().materials.Get(0)->GetShader().GetName(), "model");
    EXPECT_EQ(model.GetBag().anims.GetCount(), 1u);
    EXPECT_EQ(instance->GetPlayList().GetState(0).anim->GetDuration(), 2)
        << "also for a tree that was read before";
    EXPECT_TRUE(IsClose(Locate(*instance, "toe"), {-1, 0, 0}));
    EXPECT_EQ(model.GetBoundVolume().GetOBB().half, (Math::Vector3f{1, 1, 1}));
    instance->Render();
}

TEST_F(ModelFiles, WhatIsMissingOrDamagedShowsThePlaceholderUntilItIsMended)
{
    // No placeholder has been saved at this point, so a failed fetch gives nothing; once one is
    // saved, it gives the placeholder.
    EXPECT_FALSE(Fetch("nothing"));
    EXPECT_EQ(log.Lines(ArtChannel),
              std::vector<std::string>{"Using default RenderModel (mdq/obq) for nothing"});
    SaveModel(PlaceholderModelName, RenderModel());
    SaveModel("man", *soldier, {}, ModelFileSplit::ThreeFiles);
    std::string bytes = services.folder.Read("man.obq");
    // Four characters replace four, so sizes and offsets in the file stay right and just the name
    // of the chunk is wrong.
    services.folder.Write("man.obq", bytes.replace(bytes.find("MTRE"), 4, "XXXX"));

    const auto man = Spawn(Fetch("Data:man"));
    EXPECT_TRUE(man->GetModel().IsPlaceholder());
    EXPECT_TRUE(log.Contains("RENDER ANIM -- data:man: A chunk MTRE is missing. (in the .obq file)"));

    SaveModel("man", *soldier, {}, ModelFileSplit::ThreeFiles);
    AwaitLog("Model [Data:man] reloaded.");
    EXPECT_FALSE(man->GetModel().IsPlaceholder());
    EXPECT_EQ(ListShownParts(*man), "body ");
}

TEST_F(ModelFiles, AChangedFileReachesInstancesThatKeepTheirValues)
{
    const auto man = Spawn(), other = Spawn();
    const DCAContext* context = &man->GetContext();
    SetPosture(*man, "aim");
    Set(*man, "steps", 7);
    soldier->GetData().AddVariable({dca::GetKey("new"), 3});
    soldier->SetMarker(0, {KeyOf("muzzle"), KeyOf("Man_MetaRig_Hand"), Matrix43::FromTranslation({0, 0, 5})});
    SaveModel("soldier", *soldier);
    AwaitLog("Model [soldier] reloaded.");

    EXPECT_EQ(man->GetModelResource(), Fetch("soldier"));
    EXPECT_EQ(other->GetModelResource(), Fetch("soldier"));
    EXPECT_EQ(Inv::Warehouse::GetResourcesCount("Render Model"), 1u) << "the old one has gone";
    // The context must remain the same object, so that pointers to it survive the reload.
    EXPECT_EQ(&man->GetContext(), context);
    EXPECT_EQ(Get(*man, "steps"), 7);
    EXPECT_EQ(Get(*man, "new"), 3);
    // The hand of the aiming pose is at (1, 3, 0) and the new offset adds 5 along z, so the
    // posture was carried over too.
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {1, 3, 5}));

    // A file that cannot be read must leave the instance with the model it has.
    services.folder.Write("soldier.mdq", "half saved");
    AwaitLog("RENDER ANIM -- soldier: ");
    EXPECT_EQ(ListShownParts(*man), "body ");
}

TEST_F(ModelFiles, AnAnimationIsBorrowedFromAnotherFileAndFollowsItsChanges)
{
    RenderModel library;
    library.SetSkeleton(MakeSoldierSkeleton());
    AddTurning<KeyFramedAnim>(library, "moves\\kick", {Hip}, [](float) { return Math::HalfPi; });
    library.GetMotionTree().root.children = {MakeLeaf("lost")};
    SaveModel("library", library);
    soldier->GetBag().anims.Add(std::make_unique<XRefAnim>("itself", "soldier", "walk"));
    // The backslash in the library's animation name is matched by an underscore here.
    soldier->GetBag().anims.Add(std::make_unique<XRefAnim>("kick", "library", "moves_kick"));
    soldier->GetMotionTree().root.children = {MakeLeaf("kick"), MakeLeaf("itself")};
    const auto man = Spawn(SaveAndFetch("data:soldier", *soldier));
    // The foot rests at (-1, 0, 0) and turns about the hip at (0, 1, 0). A quarter turn takes its
    // offset (-1, -1) to (1, -1), which gives (1, 0, 0). The half turn saved further down takes it
    // to (1, 1), which gives (1, 2, 0).
    EXPECT_TRUE(IsClose(Locate(*man, "foot"), {1, 0, 0}));
    EXPECT_EQ(log.Lines(ArtChannel),
              (std::vector<std::string>{
                  "Animation [itself] refers to [walk] of model [soldier], which has none of that name.",
                  "=== File(s) [data:soldier] generated the preceeding warnings.",
                  "Invalid animation [lost], for Motion Tree Node [lost].",
                  "=== File(s) [data:library] generated the preceeding warnings."}));

    soldier->GetBag().TakeAnim(soldier->GetBag().anims.Find("itself"));
    SaveModel("soldier", *soldier);
    AwaitLog("Model [data:soldier] reloaded.");
    // The same line is awaited again below. Left in the log, it would end that wait before the
    // changed library had reached the soldier.
    log.Clear();
    library.GetBag().TakeAnim(library.GetBag().anims.Get(0));
    AddTurning<KeyFramedAnim>(library, "moves\\kick", {Hip}, [](float) { return Math::Pi; });
    SaveModel("library", library);
    AwaitLog("Model [data:soldier] reloaded.");
    EXPECT_TRUE(IsClose(Locate(*man, "foot"), {1, 2, 0}));
}

TEST_F(ModelFiles, AMutatedFileIsRefusedWithItsNameOrCanBeUsed)
{
    SaveModel("good", *soldier, AddOneOfEach());
    const std::string good = services.folder.Read("good.mdq");
    // Most bytes are keys and vertices; half of the changes go into what follows them.
    const size_t tail = good.find("MTRX");
    Mutator mutator;
    int refused = 0, used = 0;
    for (int round = 0; round < Mutator::Rounds(1500); ++round)
    {
        services.folder.Write("bad.mdq", mutator.Mutate(good, round % 2 ? tail : 0));
        log.Clear();
        std::unique_ptr<RenderModel> model = RMLoad("bad");
        if (!model)
        {
            ASSERT_TRUE(log.Contains("RENDER ANIM -- bad: ")) << round;
            ++refused;
            continue;
        }
        // A file that loads must also bear full use: playing, level of detail from 0 to 19,
        // picking, camera, lights and drawing. The warehouse takes over the released model.
        const auto man = Spawn(Inv::Warehouse::AddHiddenResource(model.release(), RenderModelTypeInfo()));
        Set(*man, "Speed", 2);
        man->SetLODValue(float(round % 20));
        Play(*man, 3, 8);
        Math::Vector3f hit;
        MathPrim::Camera camera;
        man->IntersectRay({{0, 1, -5}, {0, 0, 1}}, hit);
        man->EvaluateCamera(0, camera);
        man->UpdateModelLights(Math::Identity43);
        LightManager::Instance()->ProcessPendingLights();
        man->UpdateLitObject(Math::Identity43, false);
        man->Render();
        Locate(*man, "ends");
        ++used;
    }
    // Both outcomes have to be frequent. If nearly all files were refused, or nearly none, one of
    // the two paths would hardly be tested.
    EXPECT_GT(refused, 300);
    EXPECT_GT(used, 300);
}

TEST_F(ModelFiles, AListenerThatIsRemovedMeanwhileIsNeitherToldNorPassedOn)
{
    struct Ear final : RenderModel::Listener
    {
        void OnModelReplaced(const Inv::ResourceRef&) override
        {
            ++calls;
            // The first call takes the rival off the list while the listeners are being told.
            // Clearing the pointer makes this happen once.
            model ? std::exchange(model, nullptr)->RemoveListener(rival) : void();
        }
        int calls = 0;
        RenderModel* model = nullptr;
        Ear* rival = nullptr;
    };
    const Inv::ResourceRef old = SaveAndFetch("soldier", *soldier);
    Ear first, second;
    first.model = old.Data<RenderModel>();
    first.rival = &second;
    // One listener is added twice but must be told once per reload, so two reloads give 2 calls
    // and not 4.
    for (Ear* ear : {&first, &first, &second})
    {
        old.Data<RenderModel>()->AddListener(ear);
    }
    Inv::Warehouse::Reload(old, RenderModelTypeInfo());
    // Fetch returns the replacement, to which the first listener must have been passed on without
    // being added again.
    Inv::Warehouse::Reload(Fetch("soldier"), RenderModelTypeInfo());
    EXPECT_EQ(first.calls, 2);
    EXPECT_EQ(second.calls, 0);
}
}

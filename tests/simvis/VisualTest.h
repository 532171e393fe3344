#pragma once

#include <gtest/gtest.h>

#include "kits/core/SystemConfig.h"
#include "kits/fault/TestLog.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/SimVis.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorFactoryImp.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "tests/renderanim/mesh/TestMeshes.h"
#include "tests/renderanim/model/TestModels.h"
#include "viz/Manager.h"
#include "viz/View.h"

/// The visuals without a match: the test plays the simulation. The view looks along +z from the origin.
class VisualTest : public testing::Test
{
protected:
    static constexpr const char* Soldier = "art\\models\\soldier";
    static constexpr float Frame = 0.125f;

    VisualTest()
    {
        EXPECT_TRUE(SimVis_Setup(false));
        view.emplace();
        soldier->GetData().AddVariable({dca::GetKey("Velocity")});
        soldier->GetData().AddVariable({dca::GetKey("Health"), 1, 0, 1});
        soldier->GetData().AddVariable({dca::GetKey("Angle"), 0, -180, 180, true});
    }

    ~VisualTest() override
    {
        view.reset();
        for (EntityAnimator* animator : animators)
        {
            Factory().DestroyAnimator(animator);
        }
        SimVis_Shutdown();
    }

    static AnimatorFactoryImp& Factory() { return *AnimatorFactoryImp::Get(); }
    static Math::Matrix43f At(const Math::Vector3f& place) { return Matrix43::FromTranslation(place); }

    /// Until the first one is made, the test may change the model.
    EntityAnimator* Make(const Math::Vector3f& place = {0, 0, 20})
    {
        SaveSoldier();
        EntityAnimator* animator = animators.emplace_back(Factory().CreateAnimator(Soldier, At(place), 0));
        animator->SetMotionScale(1 / Frame);
        return animator;
    }

    /// One that no entity stands behind.
    AnimatorVisual& MakeScenery(const Math::Vector3f& place)
    {
        SaveSoldier();
        return dynamic_cast<AnimatorVisual&>(*Viz::Manager::Get()->CreateObject(Soldier, At(place)));
    }

    void Destroy(EntityAnimator* animator)
    {
        std::erase(animators, animator);
        Factory().DestroyAnimator(animator);
    }

    void AddAction(const char* name, std::vector<dca::Command> commands)
    {
        soldier->GetActions().AddAction({dca::GetKey(name), std::move(commands)});
    }

    static int Start(EntityAnimator* animator, const char* action)
    {
        return animator->StartAction(dca::GetKey(action), 1, 0, nullptr, false);
    }

    static void Move(EntityAnimator* animator, const Math::Vector3f& place, float duration = 1)
    {
        const Math::Matrix43f transform = At(place);
        animator->SetTransform(&transform, true, duration);
    }

    static void Commit() { Factory().GetUpdateContext().CommitPending(); }

    /// A drawn frame, so far between two of the simulation.
    static void Show(float fraction = 1, float seconds = 0.01f)
    {
        Factory().GetUpdateContext().fraction = fraction;
        Viz::Manager::Get()->Traverse(seconds);
    }

    static AnimatorVisual& Of(const EntityAnimator* animator)
    {
        return dynamic_cast<AnimatorVisual&>(*AnimatorImp::GetVisual(animator));
    }
    static Math::Vector3f Place(const EntityAnimator* animator) { return Of(animator).GetTransform().row[3]; }
    static float Get(const EntityAnimator* animator, const char* variable)
    {
        return Of(animator).GetData().GetVariable(dca::GetKey(variable));
    }

    struct Settings // scars ask for theirs when they start
    {
        Settings() { SystemConfig::Initialize(); }
        ~Settings() { SystemConfig::Shutdown(); }
    };

    Fault::TestLog log;
    Settings settings;
    ModelServices services;
    std::unique_ptr<ra::RenderModel> soldier = MakeSoldier();
    std::optional<Viz::View> view;
    std::vector<EntityAnimator*> animators;

private:
    void SaveSoldier()
    {
        if (!std::exchange(mIsSaved, true))
        {
            std::filesystem::create_directories(services.folder.Path("art/models"));
            ra::SaveModel("data:art\\models\\soldier", *soldier);
        }
    }

    bool mIsSaved = false;
};

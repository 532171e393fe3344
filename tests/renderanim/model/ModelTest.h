/*
 * Starts the model services for a test and turns the soldier into a running instance by way of a
 * written and reloaded file. A test changes the soldier first, since Spawn() works from what was
 * saved at that moment. The static helpers then step the instance through frames and read back its
 * variables, markers and visible parts.
 */
#pragma once

#include <gtest/gtest.h>

#include "TestModels.h"
#include "kits/fault/TestLog.h"
#include "tests/renderanim/mesh/TestMeshes.h"

/// A soldier that the test may change before it spawns one.
class ModelTest : public testing::Test
{
protected:
    using Instance = ra::RenderModelInstance;

    explicit ModelTest(bool draws = false) : services(draws) {}

    std::unique_ptr<Instance> Spawn() { return Spawn(SaveAndFetch("soldier", *soldier)); }

    static std::unique_ptr<Instance> Spawn(const Inv::ResourceRef& model)
    {
        auto instance = std::make_unique<Instance>(model);
        instance->Reset();
        // One frame of zero seconds, so that the instance has been posed once before a test looks
        // at it.
        Play(*instance, 0);
        return instance;
    }

    // Splits the time evenly: 1 second over 4 frames makes four steps of 0.25.
    static void Play(Instance& instance, float seconds, int frames = 1)
    {
        for (int i = 0; i < frames; ++i)
        {
            instance.Update(seconds / float(frames));
            instance.UpdatePose();
            instance.GetContext().Update(seconds / float(frames));
        }
    }

    static void Set(Instance& instance, const char* variable, float value)
    {
        instance.GetData().SetVariable(dca::GetKey(variable), value, &instance.GetContext());
    }

    static float Get(const Instance& instance, const char* variable)
    {
        return instance.GetData().GetVariable(dca::GetKey(variable));
    }

    static void SetPosture(Instance& instance, const char* state)
    {
        instance.GetData().SetState(dca::GetKey("Posture"), dca::GetKey(state), &instance.GetContext());
    }

    static Math::Vector3f Locate(const Instance& instance, const char* marker)
    {
        Math::Matrix43f transform;
        instance.GetMarkerTransform(instance.GetMarkerIndex(marker), transform);
        return transform.row[3];
    }

    static std::string ListShownParts(const Instance& instance)
    {
        std::string names;
        for (uint32_t i = 0; i < instance.GetVisibleParts().GetSize(); ++i)
        {
            names += instance.GetVisibleParts().Get(i)
                         ? instance.GetModel().GetRootMesh()->GetPartName(i) + std::string(" ")
                         : "";
        }
        return names;
    }

    Fault::TestLog log;
    ModelServices services;
    // Has to stay below services: MakeSoldier() looks up commands in the database that they start.
    std::unique_ptr<ra::RenderModel> soldier = MakeSoldier();
};

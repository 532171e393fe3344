#pragma once

#include <array>

#include "kits/host/Thread.h"
#include "kits/physics/World.h"

namespace HavokPhy
{
/// Has a world stepped by workers, which are parked in between. Used by the thread that owns the world.
class MultithreadedStepper
{
public:
    static constexpr int MaxWorkers = 6;

    /// References the world.
    MultithreadedStepper(hkWorld& world, int workerCount, int stackBytes);
    ~MultithreadedStepper();

    /// Between steps. At most one for a world that is not multithreaded. Without workers a step does nothing.
    void SetNumThreads(int count);

    // 0: done; 1: there is no room for another, or none left.
    int AddWorker();
    int RemoveWorker();

    void StartStep(float frameTime, float physicsStep);

    /// Waits for the step in flight, if there is one.
    void FinishStep();
    void Step(float frameTime, float physicsStep);
    void StopAll();

private:
    struct Worker
    {
        Plat::Thread thread;
        bool quit = false;
        Plat::Semaphore go{0, 1};
    };

    bool StartWorker();
    void Work(Worker& worker);

    const PhysKit::Ref<hkWorld> mWorld;
    float mPhysicsStep = 1.0f / 60, mFrameTime = 0;
    Plat::Semaphore mDone{0, MaxWorkers};
    bool mIsStepInFlight = false;
    std::array<Worker, MaxWorkers> mWorkers;
    int mRunning = 0; // the first so many
    const int mStackBytes;
};
}

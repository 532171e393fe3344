#include "physics/world/MultithreadedStepper.h"

#include "physics/world/KitSystem.h"

namespace HavokPhy
{
MultithreadedStepper::MultithreadedStepper(hkWorld& world, int workerCount, int stackBytes)
    : mWorld(&world), mStackBytes(stackBytes)
{
    while (mRunning < std::min(workerCount, MaxWorkers) && StartWorker())
    {
    }
}

MultithreadedStepper::~MultithreadedStepper()
{
    StopAll();
}

void MultithreadedStepper::SetNumThreads(int count)
{
    while (mRunning < count && AddWorker() == 0)
    {
    }
    while (mRunning > count && RemoveWorker() == 0)
    {
    }
}

bool MultithreadedStepper::StartWorker()
{
    Worker& worker = mWorkers[size_t(mRunning)];
    worker.quit = false;
    const bool isStarted = worker.thread.Start([this, &worker] { Work(worker); }, "physics");
    mRunning += isStarted;
    return isStarted;
}

int MultithreadedStepper::AddWorker()
{
    const int most =
        mWorld->GetSimulationType() == hkWorldCinfo::SIMULATION_TYPE_MULTITHREADED ? MaxWorkers : 1;
    return mRunning < most && StartWorker() ? 0 : 1;
}

int MultithreadedStepper::RemoveWorker()
{
    if (mRunning == 0)
    {
        return 1;
    }
    Worker& worker = mWorkers[size_t(--mRunning)];
    worker.quit = true;
    worker.go.Release();
    worker.thread.Join();
    return 0;
}

void MultithreadedStepper::StartStep(float frameTime, float physicsStep)
{
    mIsStepInFlight = true;
    mFrameTime = frameTime;
    mPhysicsStep = physicsStep;
    for (int i = mRunning - 1; i >= 0; --i)
    {
        mWorkers[size_t(i)].go.Release();
    }
}

void MultithreadedStepper::FinishStep()
{
    for (int i = 0; mIsStepInFlight && i < mRunning; ++i)
    {
        mDone.Wait();
    }
    mIsStepInFlight = false;
}

void MultithreadedStepper::Step(float frameTime, float physicsStep)
{
    StartStep(frameTime, physicsStep);
    FinishStep();
}

void MultithreadedStepper::StopAll()
{
    FinishStep();
    SetNumThreads(0);
}

void MultithreadedStepper::Work(Worker& worker)
{
    const StackArea stack(mStackBytes);
    for (worker.go.Wait(); !worker.quit; worker.go.Wait())
    {
        mWorld->ShareStep(mFrameTime, mPhysicsStep);
        mDone.Release();
    }
}
}

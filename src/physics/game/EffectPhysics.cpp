#include "physics/game/EffectPhysics.h"

#include <atomic>
#include <mutex>
#include <unordered_set>

#include "fx/FXManager.h"
#include "fx/data/FXObject.h"
#include "fx/data/FXSampling.h"
#include "fx/types/FXComboType.h"
#include "fx/types/FXMeshType.h"
#include "fx/types/FXPhyWorldEnv.h"
#include "kits/calc/Vector.h"
#include "kits/host/Thread.h"
#include "kits/vault/Path.h"
#include "physics/blueprints/BluePrintIO.h"
#include "physics/blueprints/BluePrintResource.h"
#include "physics/game/GameWorld.h"
#include "physics/game/SystemSpecManager.h"
#include "physics/world/World.h"

namespace GamePhy
{
namespace
{
/// The type itself, or the first mesh of a combo. Empty for anything else.
std::string GetBlueprintPathOf(const FXBase& type)
{
    const auto* mesh = dynamic_cast<const FXMeshType*>(&type);
    const auto* combo = dynamic_cast<const FXComboType*>(&type);
    for (int slot = 0; combo && !mesh && slot < combo->GetChildCount(); ++slot)
    {
        mesh = dynamic_cast<const FXMeshType*>(combo->GetChild(slot));
    }
    std::string path = mesh ? fx::MakePath(mesh->mesh) : "";
    fs::Canonicalize(path);
    return mesh && fs::SetExtension(path, Phy::BluePrintIO::Extension) ? path : "";
}

class RequestQueue;

struct FXMeshAnimator final : FXEnvironmentState
{
    std::weak_ptr<RequestQueue> queue; // effects may outlive it
    std::string blueprintPath;
    bool isCreated = false;
    std::unique_ptr<Phy::AnimatorData> bodies; // null until then, and when that failed
};

struct CreationRequest
{
    FXMeshAnimator* animator;
    Math::Matrix43f transform;
    Math::Vector3f velocity, spin;
};

std::unique_ptr<Phy::AnimatorData> CreateRigidBodies(Phy::World& world, const CreationRequest& request)
{
    const Inv::ResourceRef resource =
        Inv::Warehouse::GetResource(request.animator->blueprintPath.c_str(), Phy::BluePrintTypeInfo());
    const auto* blueprint = resource.Data<Phy::BluePrint>();
    if (!blueprint || !blueprint->FindRigKey())
    {
        return nullptr;
    }
    auto bodies = std::make_unique<Phy::AnimatorData>(resource);
    const size_t count = world.AddRig(resource, blueprint->FindRigKey(), request.transform, *bodies).after;
    if (count != 1 || !bodies->GetConstraints().empty())
    {
        dbWarningfAux(Phy::WarningChannel,
                      count == 0
                          ? "*** WARNING: FX object failed in creating rigid bodies from blueprint [%s] ***"
                          : "*** WARNING: FX object should create only ONE rigid body without ANY "
                            "constraints! Blueprint [%s] ***",
                      bodies->GetBlueprintName());
        world.RemoveAnimatorData(*bodies);
        return nullptr;
    }
    Phy::Entity& body = **bodies->GetEntities().begin();
    body.ApplyLinearImpulse((request.velocity - body.GetLinearVelocity()) * body.GetMass());
    body.ApplyAngularImpulse(request.spin * body.GetMass());
    return bodies;
}

/// Effects ask on any thread; bodies come and go once a frame on the main one.
class RequestQueue final : public SystemSpecObserver
{
public:
    explicit RequestQueue(Phy::World& world) : mWorld(world)
    {
        OnSystemSpecChanged(SystemSpecManager::Get().GetSystemSpec());
    }

    ~RequestQueue() override
    {
        ProcessDeletions();
        for (FXMeshAnimator* animator : mWithBodies)
        {
            mWorld.RemoveAnimatorData(*std::exchange(animator->bodies, nullptr));
        }
    }

    void OnSystemSpecChanged(uint32_t spec) override
    {
        maximum = mWorld.GetGlobals().specs[spec].numAllowedPhyFX;
    }

    bool TakePlace()
    {
        int32_t count = live;
        while (count < maximum && !live.compare_exchange_weak(count, count + 1))
        {
        }
        return count < maximum;
    }

    void QueueCreation(const CreationRequest& request) { mCreations.Push(request); }

    void QueueDeletion(FXMeshAnimator* animator)
    {
        --live;
        mDeletions.Push(animator);
    }

    /// Whether a piece with this blueprint has got no body. The others then don't ask for one.
    bool HasFailed(const std::string& blueprintPath)
    {
        const std::scoped_lock lock(mFailedLock);
        return mFailed.contains(blueprintPath);
    }

    /// Creations first: one may be for an animator that is to go.
    void Process()
    {
        for (CreationRequest request; mCreations.Pop(request);)
        {
            FXMeshAnimator& animator = *request.animator;
            if (std::exchange(animator.isCreated, true))
            {
                continue;
            }
            animator.bodies = CreateRigidBodies(mWorld, request);
            if (animator.bodies)
            {
                mWithBodies.insert(&animator);
            }
            else
            {
                const std::scoped_lock lock(mFailedLock);
                mFailed.insert(animator.blueprintPath);
            }
        }
        ProcessDeletions();
    }

    std::atomic<int32_t> maximum = 100, live = 0;

private:
    void ProcessDeletions()
    {
        for (FXMeshAnimator* animator; mDeletions.Pop(animator); delete animator)
        {
            if (mWithBodies.erase(animator) > 0)
            {
                mWorld.RemoveAnimatorData(*animator->bodies);
            }
        }
    }

    Phy::World& mWorld;
    Plat::InterlockedList<CreationRequest> mCreations;
    Plat::InterlockedList<FXMeshAnimator*> mDeletions;
    std::unordered_set<FXMeshAnimator*> mWithBodies;
    std::mutex mFailedLock;
    std::unordered_set<std::string> mFailed; // paths of blueprints
};

struct Integration
{
    std::shared_ptr<RequestQueue> queue; // null while it is idle
};

Integration* integration = nullptr;

RequestQueue* FindQueue()
{
    return integration ? integration->queue.get() : nullptr;
}

/// Stands in for the effects' own class of that name. What it does not serve goes to the fallback.
class FXPhyWorldEnv final : public FXClass<FXPhyWorldEnv, ::FXPhyWorldEnv>
{
public:
    using Plain = ::FXPhyWorldEnv;
    using Class = FXClass<FXPhyWorldEnv, Plain>;

    static void Describe(Class::Members&) {}

    explicit FXPhyWorldEnv(Dictionary::Key name = {}, FXBase* parent = nullptr) : Class(name, parent) {}

    void AttachState(FXObject& object) override
    {
        std::string path = FindQueue() ? GetBlueprintPathOf(object.GetType()) : "";
        if (path.empty() || FindQueue()->HasFailed(path) || !FindQueue()->TakePlace())
        {
            Plain::AttachState(object);
            return;
        }
        auto* animator = new FXMeshAnimator;
        animator->environment = this;
        animator->queue = integration->queue;
        animator->blueprintPath = std::move(path);
        object.environmentState = animator;
    }

    void PlaceObject(FXObject& object, const Math::Matrix43f& emitter, const Math::Matrix43f& spawn,
                     const Math::Vector3f& velocity) override
    {
        FXMeshAnimator* animator = FindAnimator(object);
        if (!animator)
        {
            Plain::PlaceObject(object, emitter, spawn, velocity);
            return;
        }
        object.SetTransform(spawn); // it is drawn before it has its body
        object.SetVelocity(velocity);
        if (const std::shared_ptr<RequestQueue> queue = animator->queue.lock())
        {
            queue->QueueCreation({animator, spawn, velocity, DrawSpin()});
        }
    }

    void DetachState(FXObject& object) override
    {
        FXMeshAnimator* animator = FindAnimator(object);
        if (!animator)
        {
            Plain::DetachState(object);
            return;
        }
        object.environmentState = nullptr;
        const std::shared_ptr<RequestQueue> queue = animator->queue.lock();
        if (queue)
        {
            queue->QueueDeletion(animator);
        }
        else
        {
            delete animator;
        }
    }

    bool Step(FXObject& object, float seconds, const Math::Matrix43f& parent) override
    {
        constexpr float longestStep = 0.5f;
        const FXMeshAnimator* animator = FindAnimator(object);
        if (!object.environmentState || seconds > longestStep)
        {
            return true;
        }
        if (!animator)
        {
            Plain::Step(object, seconds, parent);
        }
        else if (animator->bodies)
        {
            const Phy::Entity& body = **animator->bodies->GetEntities().begin();
            object.SetTransform(body.GetTransform());
            object.SetVelocity(body.GetLinearVelocity());
        }
        else if (animator->isCreated)
        {
            dbWarningfAux(Phy::WarningChannel,
                          "ERROR -- Unable to create physics animator for FX Object (spawning multiple rigid "
                          "bodies for a single FX object?) [Handle: %u, Id: %u]",
                          unsigned(object.index), object.GetType().GetNameKey().value);
            DetachState(object);
            Plain::AttachState(object); // it falls on like all pieces without a body
            Plain::PlaceObject(object, parent, object.GetTransform(), object.GetVelocity());
        }
        return false;
    }

private:
    FXMeshAnimator* FindAnimator(const FXObject& object) const
    {
        FXEnvironmentState* state = object.environmentState;
        return state && state->environment == this ? static_cast<FXMeshAnimator*>(state) : nullptr;
    }

    /// Radians a second.
    Math::Vector3f DrawSpin() const
    {
        const auto draw = [this](float degrees, float spread) {
            const float chance = spread * FXRandomUnit();
            return (isSpinRandom ? chance * FastestSpin : (1 + chance) * degrees) * Math::TwoPi / 360;
        };
        const float z = draw(spinZ, spinEpsilonZ), y = draw(spinY, spinEpsilonY);
        return {draw(spinX, spinEpsilonX), y, z};
    }
};
}

namespace FXSystemToPhyIntegration
{
void Create()
{
    if (!integration)
    {
        integration = new Integration;
    }
}

bool Init()
{
    FXManager* effects = FXManager::Instance();
    Phy::World* world = GetWorld();
    if (!integration || !effects || !world)
    {
        return false;
    }
    FXPhyWorldEnv::Register();
    integration->queue = std::make_shared<RequestQueue>(*world);
    SystemSpecManager::Get().Attach(FindQueue());
    effects->AddPhyWorldEnv([] { FindQueue()->Process(); });
    effects->SetResetHooks([world] { return world->IsImmediate(); },
                           [world](bool isOn) {
                               if (isOn)
                               {
                                   world->BeginImmediate();
                               }
                               else
                               {
                                   world->EndImmediate();
                               }
                           });
    return true;
}

void Shutdown()
{
    if (FXManager* effects = FindQueue() ? FXManager::Instance() : nullptr)
    {
        effects->RemovePhyWorldEnv();
        effects->SetResetHooks(nullptr, nullptr);
        ::FXPhyWorldEnv::Register();
    }
    delete std::exchange(integration, nullptr);
}

int32_t GetMaxMeshAnimators()
{
    return FindQueue() ? FindQueue()->maximum.load() : 0;
}

int32_t GetLiveMeshAnimators()
{
    return FindQueue() ? FindQueue()->live.load() : 0;
}
}
}

void FXPhysicsObjectManager::OnTypeLoaded(FXBase& type)
{
    if (const std::string path = GamePhy::GetWorld() ? GamePhy::GetBlueprintPathOf(type) : ""; !path.empty())
    {
        Inv::Warehouse::GetResource(path.c_str(), Phy::BluePrintTypeInfo());
    }
}

#include "physics/game/OrphanManager.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "physics/game/Animator.h"
#include "physics/game/PhysicsVisual.h"
#include "renderanim/model/RenderModelInstance.h"
#include "viz/Manager.h"

namespace GamePhy
{
namespace
{
using Phy::WarningChannel;
using Selectors = ra::MeshSelectorInstance;

void DestroyVisual(PhysicsVisual& visual)
{
    Viz::Manager::Get()->DestroyObject(&visual.GetVizObject());
}

void SetPartModes(PhysicsVisual& visual, const std::vector<std::string>& meshes, Selectors::PartMode mode)
{
    ra::RenderModelInstance& instance = visual.GetInstance();
    for (const std::string& mesh : meshes)
    {
        instance.GetMeshSelectors().SetPartMode(mesh.c_str(), mode);
    }
    instance.ApplyMeshSelectors();
}

bool ShowsAny(ra::RenderModelInstance& instance, const std::vector<std::string>& meshes)
{
    instance.ApplyMeshSelectors();
    return std::ranges::any_of(meshes, [&instance](const std::string& mesh) {
        return instance.GetVisibleParts().Get(
            uint32_t(ra::FindSubMeshByName(instance.GetModel().GetRootMesh(), mesh.c_str())));
    });
}

/// holder: only of the bodies that it has in play.
std::vector<std::string> GetMeshesOf(const Phy::RigNode& rig, const Animator* holder)
{
    std::vector<std::string> meshes;
    for (const Phy::RigNode::Body& body : rig.bodies)
    {
        if (body.node && (!holder || holder->GetBodies().GetEntityOfNode(body.node)))
        {
            std::ranges::copy(body.node->info.meshNames, std::back_inserter(meshes));
        }
    }
    return meshes;
}

/// The higher, the sooner it goes.
float ScoreOrphan(PhysicsVisual& visual, float age)
{
    constexpr float worthless = 1000, smallRadius = 0.25f, perConstraint = 10;
    const Animator& animator = *visual.GetPhysicsAnimator();
    const MathPrim::BoundingBox& box = visual.GetVizObject().box;
    const float radius = Math::Length(box.max - box.min) / 2;
    return (animator.IsPhysicsEnabled() ? 0 : worthless) +
           (radius >= smallRadius ? age / radius : worthless) +
           perConstraint * float(animator.GetBodies().GetConstraints().size());
}

/// From now on the part shows them instead of the source. Without meshes of its own it is the whole model.
void MoveMeshes(PhysicsVisual& source, PhysicsVisual& part, const std::vector<std::string>& meshes)
{
    // Of a mesh that has levels of detail, the part goes on showing the one that fits rather than all at
    // once.
    const Selectors::PartMode shown =
        ShowsAny(source.GetInstance(), meshes) ? Selectors::FollowSelectors : Selectors::ForceShown;
    (meshes.empty() ? source : part).GetInstance().GetMeshSelectors().HideAllParts();
    SetPartModes(source, meshes, Selectors::ForceHidden);
    SetPartModes(part, meshes, shown);
}
}

OrphanManager& OrphanManager::GetGeneral()
{
    static OrphanManager manager(0.2f, 0.1f, -1);
    return manager;
}

OrphanManager& OrphanManager::GetAlternate()
{
    static OrphanManager manager(0.33f, 0.4f, 16);
    return manager;
}

OrphanManager& OrphanManager::GetFor(const Phy::BluePrint& blueprint)
{
    return blueprint.flags & Phy::BluePrint::AlternateOrphans ? GetAlternate() : GetGeneral();
}

OrphanManager::OrphanManager(float overshoot, float perFrame, float lifetime)
    : mOvershoot(std::max(overshoot, 0.0f)), mPerFrame(std::clamp(perFrame, 0.0f, 1.0f)), mLifetime(lifetime)
{}

void OrphanManager::SetMaxOrphans(uint32_t count)
{
    if (count > MostOrphans)
    {
        dbWarningfAux(WarningChannel,
                      "OrphanManager: number of allowed orphans that has been set in the globals file "
                      "exceeds maximum tolerence! [%u > max: %u]",
                      count, MostOrphans);
    }
    mMax = std::min(count, MostOrphans);
}

void OrphanManager::SetEnabled(bool isEnabled)
{
    mIsEnabled = isEnabled;
    if (!isEnabled)
    {
        Clear();
    }
}

void OrphanManager::Clear()
{
    for (const Record& orphan : std::exchange(mOrphans, {}))
    {
        DestroyVisual(*orphan.visual);
    }
    mMadeThisFrame = 0;
    mSecondsSinceCull = 0;
}

void OrphanManager::Remove(const PhysicsVisual& visual)
{
    std::erase_if(mOrphans, [&visual](const Record& orphan) { return orphan.visual == &visual; });
    for (Record& orphan : mOrphans)
    {
        if (orphan.source == &visual)
        {
            orphan.source = nullptr;
        }
    }
}

void OrphanManager::Sink(const PhysicsVisual& source, float seconds)
{
    for (Record& orphan : mOrphans)
    {
        if (orphan.source == &source && orphan.sinkingSpeed == 0 && seconds > 0)
        {
            const MathPrim::BoundingBox& box = orphan.visual->GetVizObject().box;
            orphan.visual->GetPhysicsAnimator()->ReleaseBodies();
            orphan.sinkingSpeed = (box.max.y - box.min.y) / seconds;
            orphan.lifetime = orphan.age + seconds;
        }
    }
}

bool OrphanManager::HasRoom() const
{
    const auto most = float(mMax);
    return mIsEnabled && float(mOrphans.size() + 1) <= most + mOvershoot * most &&
           mMadeThisFrame < uint32_t(mPerFrame * most);
}

PhysicsVisual* OrphanManager::CloneWithoutBodies(PhysicsVisual& source, Animator& animator,
                                                 const char* rigName)
{
    Viz::Object& object = source.GetVizObject();
    const bool copiedRigs = std::exchange(animator.copiesRigs, false),
               allowedCommands = std::exchange(animator.allowsRigCommands, false);
    Viz::Object* clone = Viz::Manager::Get()->CloneObject(&object, ra::RenderModelInstance::Frozen);
    animator.copiesRigs = copiedRigs;
    animator.allowsRigCommands = allowedCommands;

    auto* visual = dynamic_cast<PhysicsVisual*>(clone);
    if (!clone)
    {
        dbWarningfAux(WarningChannel, "Unable to clone model [%s] while orphaning off rig [%s].",
                      object.GetName(), rigName);
    }
    else if (!visual)
    {
        dbWarningfAux(WarningChannel, "Couldn't spawn AnimatorVisual [%s] while orphaning off rig [%s].",
                      object.GetName(), rigName);
        Viz::Manager::Get()->DestroyObject(clone);
    }
    else
    {
        clone->saved = false; // it would come back as the whole model
        visual->TakeMaterialOf(source);
    }
    return visual;
}

bool OrphanManager::Orphan(PhysicsVisual& source, Animator& animator, const char* rigName, bool addsRig,
                           dca::Key event)
{
    if (animator.IsOrphan())
    {
        return true;
    }
    const char* name = source.GetVizObject().GetName();
    const auto* blueprint = source.GetPhysicsBlueprint().Data<Phy::BluePrint>();
    if (!name || !blueprint)
    {
        if (name)
        {
            dbWarningfAux(WarningChannel, "Physics blue print unavailable for orphaning -- [%s]", name);
        }
        else
        {
            dbWarningfAux(WarningChannel, "AnimatorBlueprint unavailable for Orphaning");
        }
        return false;
    }
    const Dictionary::Key rigKey = blueprint->FindRigKey(rigName);
    const Phy::RigNode* rig = blueprint->FindRig(rigKey);
    if (!rig)
    {
        dbWarningfAux(WarningChannel, "Can't find rig [%s] for orphaning in [%s]!", rigName, name);
        return false;
    }
    if (!HasRoom() || !source.IsPhysicsEnabled())
    {
        SetPartModes(source, GetMeshesOf(*rig, nullptr), Selectors::ForceHidden);
        return true;
    }

    // Asked before any body has left the source, which would lose it.
    const std::vector<std::string> meshes = GetMeshesOf(*rig, addsRig ? nullptr : &animator);
    if (meshes.empty() && !(blueprint->flags & Phy::BluePrint::OrphansWithoutMeshes))
    {
        dbWarningfAux(WarningChannel, "Couldn't orphan off [%s | %s] because orphan had no assigned meshes.",
                      rigName, name);
        return false;
    }
    PhysicsVisual* part = CloneWithoutBodies(source, animator, rigName);
    if (!part)
    {
        return false;
    }
    Animator* own = part->GetPhysicsAnimator();
    const Math::Matrix43f transform = part->GetVizObject().GetTransform();
    if (!own || !own->StealAndTransition(&animator, rigKey, transform))
    {
        DestroyVisual(*part);
        return false;
    }
    own->copiesRigs = own->allowsRigCommands = true;
    if (addsRig)
    {
        own->RigAdd(rigKey, transform, false);
    }

    MoveMeshes(source, *part, meshes);
    mOrphans.push_back({part, 0, 0, ((mRandom.GetUnitInclusive() - 0.5f) * 0.5f + 1) * mLifetime, &source});
    ++mMadeThisFrame;
    if (event != dca::Key::INVALID)
    {
        part->GetInstance().TriggerEvent(nullptr, event, false, 0);
    }
    part->UpdateActionReasons();
    return true;
}

void OrphanManager::Update(float seconds)
{
    constexpr float cullSeconds = 2.999999f;
    mMadeThisFrame = 0;
    if (mOrphans.empty())
    {
        return;
    }
    mSecondsSinceCull += seconds;
    if (mSecondsSinceCull >= cullSeconds && mOrphans.size() > mMax)
    {
        Cull();
    }
    else
    {
        Age(seconds);
    }
}

void OrphanManager::Cull()
{
    mSecondsSinceCull = 0;
    for (Record& orphan : mOrphans)
    {
        orphan.score = ScoreOrphan(*orphan.visual, orphan.age);
    }
    const auto candidates = std::ranges::stable_partition(mOrphans, [](const Record& orphan) {
        return orphan.visual->GetPhysicsAnimator()->GetMotionSummary() == Animator::HasFixed;
    });
    std::ranges::stable_sort(candidates, {}, &Record::score);
    for (size_t count = candidates.size(); count > mMax; --count)
    {
        DestroyVisual(*mOrphans.back().visual);
        mOrphans.pop_back();
    }
}

void OrphanManager::Age(float seconds)
{
    for (Record& orphan : mOrphans)
    {
        orphan.age += seconds;
        if (orphan.sinkingSpeed > 0)
        {
            Viz::Object& object = orphan.visual->GetVizObject();
            Math::Matrix43f sunk = object.GetTransform();
            sunk.row[3].y -= orphan.sinkingSpeed * seconds;
            object.SetTransform(sunk);
        }
    }
    std::erase_if(mOrphans, [](const Record& orphan) {
        const bool isOver = orphan.lifetime > 1e-6f && orphan.lifetime <= orphan.age;
        if (isOver)
        {
            DestroyVisual(*orphan.visual);
        }
        return isOver;
    });
}
}

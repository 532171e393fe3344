#include "simvis/dispatch/AnimatorFactoryImp.h"

#include <memory>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Path.h"
#include "simvis/Visual.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "viz/Manager.h"

namespace
{
std::unique_ptr<AnimatorFactoryImp> theAnimatorFactory;

bool IsSameVisualName(std::string wanted, const char* visualName)
{
    std::string present = visualName ? visualName : "";
    fs::Canonicalize(wanted);
    fs::Canonicalize(present);
    return wanted == present;
}
}

bool AnimatorFactoryImp::Create()
{
    if (theAnimatorFactory)
    {
        return false;
    }
    theAnimatorFactory.reset(new AnimatorFactoryImp);
    return true;
}

AnimatorFactoryImp* AnimatorFactoryImp::Get()
{
    return theAnimatorFactory.get();
}

void AnimatorFactoryImp::Destroy()
{
    theAnimatorFactory.reset();
}

EntityAnimator* AnimatorFactoryImp::CreateAnimatorForVisual(VisualId id)
{
    AssertMainThread();
    return id ? new AnimatorImp(id, mContext) : nullptr;
}

EntityAnimator* AnimatorFactoryImp::CreateAnimator(const char* name, const Math::Matrix43f& transform,
                                                   int flag)
{
    Viz::Object* object = Viz::Manager::Get()->CreateObject(name, transform, flag);
    return object ? CreateAnimatorForVisual(AnimatorDispatch::Get()->AddVisual(object, name)) : nullptr;
}

EntityAnimator* AnimatorFactoryImp::CloneAnimator(EntityAnimator* source)
{
    return CreateAnimatorForVisual(AnimatorDispatch::Get()->CloneVisual(AnimatorImp::GetVisualId(source)));
}

EntityAnimator* AnimatorFactoryImp::LoadAnimator(Chunky& in, const char* name,
                                                 const Math::Matrix43f* transform)
{
    AnimatorDispatch& dispatch = *AnimatorDispatch::Get();
    if (const VisualId id = dispatch.LoadVisual(in))
    {
        if (!name || !*name || IsSameVisualName(name, dispatch.GetVisualName(id)))
        {
            return CreateAnimatorForVisual(id);
        }
        dispatch.DestroyVisual(id);
    }
    if (!name || !transform)
    {
        return nullptr;
    }
    dbWarningfAux(
        dbChannel("ART"),
        "@(%f,%f) Visual '%s' not loaded, creating. This will cause previously invisible entities to "
        "become visible!",
        transform->row[3].x, transform->row[3].z, name);
    return CreateAnimator(name, *transform, 0);
}

bool AnimatorFactoryImp::SkipAnimator(Chunky& in)
{
    AnimatorDispatch& dispatch = *AnimatorDispatch::Get();
    return dispatch.DestroyVisual(dispatch.LoadVisual(in));
}

void AnimatorFactoryImp::SaveAnimator(Chunky& out, EntityAnimator* animator)
{
    if (const Visual* visual = AnimatorImp::GetVisual(animator))
    {
        Viz::WriteResourceRef(visual, out);
    }
}

/// Answers with the visual that is left.
Visual* AnimatorFactoryImp::DeleteAnimator(EntityAnimator* animator)
{
    if (!animator)
    {
        return nullptr;
    }
    Assert(dynamic_cast<AnimatorImp*>(animator));
    const std::unique_ptr<AnimatorImp> own(static_cast<AnimatorImp*>(animator));
    Visual* visual = own->ReleaseVisual();
    own->Notify(&IEntityAnimatorObserver::OnAnimatorGone, animator);
    return visual;
}

void AnimatorFactoryImp::DestroyAnimator(EntityAnimator* animator)
{
    AssertMainThread();
    if (Visual* visual = DeleteAnimator(animator))
    {
        Viz::Manager::Get()->DestroyObject(visual);
    }
}

void AnimatorFactoryImp::ReleaseAnimator(EntityAnimator* animator)
{
    DeleteAnimator(animator);
}

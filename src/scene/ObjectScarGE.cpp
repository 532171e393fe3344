#include "scene/ObjectScarGE.h"

#include <memory>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/scars/ScarManager.h"
#include "viz/Manager.h"

namespace
{
std::unique_ptr<ObjectScarGE> objectScarGE;
}

bool ObjectScarGE::Initialize()
{
    objectScarGE.reset(new ObjectScarGE);
    return true;
}

void ObjectScarGE::Destroy()
{
    objectScarGE.reset();
}

ObjectScarGE* ObjectScarGE::Get()
{
    return objectScarGE.get();
}

ObjectScarGE::ObjectScarGE()
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->AddObserver(this);
    }
}

void ObjectScarGE::Update(float seconds)
{
    if (ra::ObjectScar::Manager* scars = ra::ObjectScar::Manager::Instance())
    {
        scars->Update(seconds);
    }
}

void ObjectScarGE::Draw(Viz::Object& object)
{
    ra::RenderModelInstance* instance = object.GetModelInstance();
    sp::Device* device = sp::Device::Instance();
    if (!device || !instance || !instance->HasScars())
    {
        return;
    }
    const sp::TransformScope place(*device, sp::WorldTransform, Matrix4::FromMatrix43(object.GetTransform()));
    instance->UpdateScars();
}

#include "world/EntityFactoryImp.h"

#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/Entity.h"

namespace
{
DLLSimInterface& Mod()
{
    return *ModInterface::i()->SimInterface();
}

void CreateActor(Entity& entity, int actorFlag)
{
    EntityActor* actor = Mod().CreateEntityActor(&entity, actorFlag);
    entity.SetActor(actor);
    actor->SetTransform(entity.GetTransform(), false, 1);
}

void DestroyActor(Entity& entity)
{
    EntityActor* actor = entity.GetActor();
    entity.SetActor(nullptr);
    delete actor;
}

void DestroyController(Entity& entity)
{
    EntityController* controller = entity.GetController();
    if (!controller)
    {
        return;
    }
    // abilities that end now must not reach the visuals
    EntityActor* actor = entity.GetActor();
    entity.SetActor(nullptr);
    entity.SetController(nullptr);
    controller->DestroyExtensionsAndStates();
    controller->SetEntity(nullptr);
    delete controller;
    entity.SetActor(actor);
}

template<class List> void CopyAll(const std::map<uint32_t, Entity*>& entities, List& out)
{
    out.clear();
    out.reserve(entities.size());
    for (const auto& [id, entity] : entities)
    {
        out.push_back(entity);
    }
}
}

Entity* EntityFactoryImp::Create(PropertyBagGroup* blueprint, const Math::Matrix43f& transform, int actorFlag)
{
    return CreateWithId(blueprint, transform, mNextId, actorFlag);
}

Entity* EntityFactoryImp::CreateWithId(PropertyBagGroup* blueprint, const Math::Matrix43f& transform,
                                       uint32_t id, int actorFlag)
{
    if (!blueprint || id == Entity::Invalid_Entity)
    {
        dbFatal(__FILE__, __LINE__,
                "GAME -- EntityFactory failed to create entity due to invalid parameters");
    }
    if (FindById(id))
    {
        dbFatal(__FILE__, __LINE__, "GAME -- EntityFactory failed to create entity due to colliding id");
    }
    mNextId = std::max(mNextId, id + 1);
    Entity* entity = Mod().CreateEntity(id, blueprint);
    if (!entity)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- EntityFactory failed to create entity due to MOD failure");
    }
    mEntities.emplace(id, entity);
    entity->SetTransform(transform, false, 1);
    CreateActor(*entity, actorFlag);
    entity->SetController(Mod().CreateEntityController(entity));
    if (DLLGuiInterface* gui = ModInterface::i()->GuiInterface())
    {
        gui->OnEntityCreated(entity);
    }
    return entity;
}

bool EntityFactoryImp::ReloadBlueprint(Entity* entity)
{
    PropertyBagGroupManager::Instance()->ReloadGroup(entity->GetBlueprintName());
    entity->SetScale(GetPropertyBagGroup(entity)->QueryBag<EntityExtInfo>().scale);
    DestroyActor(*entity);
    CreateActor(*entity, 0);
    return entity->GetActor()->Refresh();
}

Entity* EntityFactoryImp::FindById(uint32_t id)
{
    auto found = mEntities.find(id);
    return found == mEntities.end() ? nullptr : found->second;
}

const Entity* EntityFactoryImp::FindById(uint32_t id) const
{
    return const_cast<EntityFactoryImp*>(this)->FindById(id);
}

void EntityFactoryImp::GetAll(std::vector<Entity*>& out)
{
    CopyAll(mEntities, out);
}

void EntityFactoryImp::GetAll(std::vector<const Entity*>& out) const
{
    CopyAll(mEntities, out);
}

void EntityFactoryImp::SetBlueprint(Entity* entity, PropertyBagGroup* blueprint, bool recreateActor,
                                    bool recreateController)
{
    if (recreateActor)
    {
        DestroyActor(*entity);
        entity->SetBlueprint(blueprint);
        CreateActor(*entity, 0);
    }
    if (recreateController)
    {
        entity->Notify(&IEntityObserver::OnControllerRecreated, entity);
        DestroyController(*entity);
        entity->SetBlueprint(blueprint);
        entity->SetController(Mod().CreateEntityController(entity));
    }
}

void EntityFactoryImp::Destroy(Entity* entity)
{
    if (!entity)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- EntityFactory asked to destroy an invalid entity");
    }
    auto found = mEntities.find(entity->GetID());
    if (found == mEntities.end() || found->second != entity)
    {
        dbTracef("ID: %d PBG: %s", entity->GetID(), entity->GetBlueprintName());
        dbFatal(__FILE__, __LINE__, "GAME -- EntityFactory asked to destroy an inexisting entity");
    }
    mEntities.erase(found);
    DestroyController(*entity);
    DestroyActor(*entity);
    delete entity;
}

void EntityFactoryImp::SetNextID(uint32_t id)
{
    mNextId = std::max(id, mEntities.empty() ? Entity::Base_EntityID : mEntities.rbegin()->first + 1);
}

std::string EntityFactoryImp::ModelPathFor(const PropertyBagGroup& blueprint)
{
    const std::string& model = blueprint.QueryBag<EntityExtInfo>().modelName;
    if (model.empty())
    {
        return {};
    }
    std::string path = "art\\models\\" + model;
    Crt::StrLower(path);
    return path;
}

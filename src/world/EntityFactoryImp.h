#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "kits/world/Factories.h"

/// Owns every entity of a match. The mod supplies the classes, ids are handed out here.
///
/// Asking for something impossible (a foreign entity, an id twice) is fatal: the simulations of the players
/// would drift apart.
class EntityFactoryImp : public EntityFactory
{
public:
    Entity* Create(PropertyBagGroup* blueprint, const Math::Matrix43f& transform, int actorFlag) override;

    /// For entities whose ids are stored. What is created later gets higher ids.
    Entity* CreateWithId(PropertyBagGroup* blueprint, const Math::Matrix43f& transform, uint32_t id,
                         int actorFlag);

    /// Reads the blueprint's file again and makes a new actor. True when its visual could be made.
    bool ReloadBlueprint(Entity* entity) override;

    Entity* FindById(uint32_t id) override;
    const Entity* FindById(uint32_t id) const override;
    void GetAll(std::vector<Entity*>& out) override;
    void GetAll(std::vector<const Entity*>& out) const override;

    /// With neither flag nothing changes, not even the blueprint.
    void SetBlueprint(Entity* entity, PropertyBagGroup* blueprint, bool recreateActor,
                      bool recreateController) override;
    void Destroy(Entity* entity) override;

    uint32_t GetNextID() const override { return mNextId; }
    void SetNextID(uint32_t id) override;

    /// "art\models\..." in lower case; empty for a blueprint without a model.
    static std::string ModelPathFor(const PropertyBagGroup& blueprint);

private:
    std::map<uint32_t, Entity*> mEntities;
    uint32_t mNextId = 1;
};

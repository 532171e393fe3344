#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "kits/world/Factories.h"

/// Owns every squad of a match, as EntityFactoryImp does the entities.
class SquadFactoryImp : public SquadFactory
{
public:
    Squad* Create(PropertyBagGroup* blueprint) override;
    Squad* CreateWithId(PropertyBagGroup* blueprint, uint32_t id);

    Squad* FindById(uint32_t id) override;
    const Squad* FindById(uint32_t id) const override;

    /// In ascending order of id, without the empty ones.
    void GetAll(std::vector<Squad*>& out) const;
    void Destroy(Squad* squad) override;

    uint32_t GetNextID() const override { return mNextId; }
    void SetNextID(uint32_t id) override;

private:
    std::map<uint32_t, Squad*> mSquads;
    uint32_t mNextId = 1;
};

#include "world/SquadFactoryImp.h"

#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/Squad.h"

Squad* SquadFactoryImp::Create(PropertyBagGroup* blueprint)
{
    return CreateWithId(blueprint, mNextId);
}

Squad* SquadFactoryImp::CreateWithId(PropertyBagGroup* blueprint, uint32_t id)
{
    if (!blueprint || id == Squad::Invalid_Squad)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- SquadFactory failed to create squad due to invalid parameters");
    }
    if (FindById(id))
    {
        dbFatal(__FILE__, __LINE__, "GAME -- SquadFactory failed to create squad due to colliding id");
    }
    mNextId = std::max(mNextId, id + 1);
    DLLSimInterface& mod = *ModInterface::i()->SimInterface();
    Squad* squad = mod.CreateSquad(id, blueprint);
    if (!squad)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- SquadFactory failed to create squad due to MOD failure");
    }
    mSquads.emplace(id, squad);
    squad->SetController(mod.CreateSquadController(squad));
    if (DLLGuiInterface* gui = ModInterface::i()->GuiInterface())
    {
        gui->OnSquadCreated(squad);
    }
    return squad;
}

Squad* SquadFactoryImp::FindById(uint32_t id)
{
    auto found = mSquads.find(id);
    return found == mSquads.end() ? nullptr : found->second;
}

const Squad* SquadFactoryImp::FindById(uint32_t id) const
{
    return const_cast<SquadFactoryImp*>(this)->FindById(id);
}

void SquadFactoryImp::GetAll(std::vector<Squad*>& out) const
{
    out.clear();
    out.reserve(mSquads.size());
    for (const auto& [id, squad] : mSquads)
    {
        if (!squad->Empty())
        {
            out.push_back(squad);
        }
    }
}

void SquadFactoryImp::Destroy(Squad* squad)
{
    if (!squad)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- SquadFactory asked to destroy an invalid squad");
    }
    auto found = mSquads.find(squad->GetID());
    if (found == mSquads.end() || found->second != squad)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- SquadFactory asked to destroy an inexisting squad");
    }
    mSquads.erase(found);
    if (SquadController* controller = squad->GetController())
    {
        squad->SetController(nullptr);
        controller->DestroyExtensionsAndStates();
        delete controller;
    }
    delete squad;
}

void SquadFactoryImp::SetNextID(uint32_t id)
{
    mNextId = std::max(id, mSquads.empty() ? Squad::Base_SquadID : mSquads.rbegin()->first + 1);
}

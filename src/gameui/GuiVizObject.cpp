#include "gameui/GuiVizObject.h"

#include "viz/Manager.h"

void GuiVizFactory::Install(const MathPrim::BoundingBox& ground)
{
    Viz::Manager* manager = Viz::Manager::Get();
    if (!manager)
    {
        return;
    }
    auto* factory = new GuiVizFactory;
    auto* object = new GuiVizObject(-1);
    object->box = ground;
    manager->RegisterFactory(factory, "@@@ Invalid Path @@@");
    object->SetIndex(manager->AllocObjectSlot());
    manager->AddObject(factory, object->index, object);
}

void GuiVizFactory::DestroyObject(Viz::Object* object)
{
    delete dynamic_cast<GuiVizObject*>(object);
}

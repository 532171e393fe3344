#include "viz/View.h"

#include "kits/calc/Prefetch.h"
#include "viz/Manager.h"
#include "viz/Object.h"

namespace Viz
{
View::View(int classification) : mClassification(classification)
{
    if (Manager* manager = Manager::Get())
    {
        manager->AddView(this);
    }
}

View::~View()
{
    if (Manager* manager = Manager::Get())
    {
        manager->RemoveView(this);
    }
}

const MathPrim::Camera& View::GetCamera() const
{
    return mCamera;
}

const MathPrim::Frustum& View::GetFrustum() const
{
    return mCamera.frustum;
}

int View::GetViewClassification() const
{
    return mClassification;
}

void View::FetchAhead(std::span<Object* const> objects, size_t drawn)
{
    if (const size_t next = drawn + Object::FetchSteps + 1; next < objects.size())
    {
        Prefetch(objects[next], Object::FetchedBytes);
    }
    for (size_t i = Object::FetchSteps; i > 0; --i)
    {
        if (drawn + i < objects.size())
        {
            objects[drawn + i]->FetchForDraw(int(i));
        }
    }
}
}

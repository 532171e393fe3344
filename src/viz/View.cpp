#include "viz/View.h"

#include "viz/Manager.h"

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
}

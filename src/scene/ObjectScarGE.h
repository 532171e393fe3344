#pragma once

#include "viz/Observer.h"

/// Joins the scars of models to a match: has them drawn, and gives their memory its clock.
class ObjectScarGE : public Viz::Observer
{
public:
    static bool Initialize(); // always true
    static void Destroy();
    static ObjectScarGE* Get(); // null before Initialize and after Destroy

    /// Right after the object was drawn into the frame.
    void Draw(Viz::Object& object);

private:
    ObjectScarGE();
    void OnObjectAdded(Viz::Object&) override {}
    void OnObjectRemoved(Viz::Object&) override {}
    void Update(float seconds) override;
};

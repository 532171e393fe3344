#pragma once

#include "viz/Factory.h"
#include "viz/Observer.h"

/// Makes animator visuals from the blueprints of their names, and keeps them in saved games by name and
/// place.
class AnimatorVisualFactory final : public Viz::Factory, private Viz::Observer
{
public:
    static constexpr const char* Folder = "Art\\Models";

    /// Needs the view manager.
    AnimatorVisualFactory();

    /// Null when there is no model, not even the placeholder.
    Viz::Object* CreateObject(const char* name, int index, int flag,
                              const Math::Matrix43f& transform) override;

    /// For a part that breaks off; the value is the mode of its instance.
    Viz::Object* CloneObject(Viz::Object& source, int index, int value) override;
    Viz::Object* CloneObject(Viz::Object& source, int index) override;
    void DestroyObject(Viz::Object* object) override;

    uint32_t GetChunkId() const override;
    Viz::Object* LoadObject(Chunky& in, int index) override;
    void SaveObject(Chunky& out, Viz::Object& object) override;
    bool IsSaved() const override { return true; }
    void Preload(const char* name) override;
    bool GetBlueprintName(Viz::Object& object, std::string& out) const override;

private:
    void OnObjectAdded(Viz::Object& object) override;
    void OnObjectRemoved(Viz::Object&) override {}
    void Update(float) override {}
};

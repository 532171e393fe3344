#pragma once

#include <memory>
#include <set>

#include "fx/data/FXObjectManagerInterface.h"
#include "kits/core/Dictionary.h"
#include "viz/Factory.h"

class FXVizObject;

/// Keeps the live effects of a match, by making each an object of Viz::Manager, which must outlive it.
class FXVizObjectManager : public FXObjectManagerInterface
{
public:
    FXVizObjectManager();
    ~FXVizObjectManager() override;

    int Register(FXObject& object, FXEnvironment* environment) override;
    void Start(FXObject& object) override;
    void Refresh(FXObject& object) override;
    void AddToEveryView(FXObject& object) override;
    void StepObject(FXObject& object, float seconds) override;
    void SetVisible(FXObject& object, bool isOn) override;
    void Kill(FXObject& object) override;
    void Destroy(FXObject& object) override; // at the next flush
    void DestroyAll() override;
    int Count() const override;

    // The views do both.
    void Update(float) override {}
    void Render(const MathPrim::Frustum&, const MathPrim::Camera&) override {}

    void SetSpawnFilter(std::unique_ptr<SpawnFilterInterface> filter) override
    {
        mFilter = std::move(filter);
    }
    SpawnFilterInterface* GetSpawnFilter() const override { return mFilter.get(); }

    /// An effect was over as it began. Once for each type.
    void WarnOfStillbirth(const FXType& type);

private:
    /// Deletes the objects; it makes none by name.
    class FXFactory : public Viz::Factory
    {
        Viz::Object* CreateObject(const char*, int, int, const Math::Matrix43f&) override { return nullptr; }
        void DestroyObject(Viz::Object* object) override;
    };

    FXVizObject* Find(const FXObject& object) const; // null while it is being deleted

    FXFactory mFactory;
    std::unique_ptr<SpawnFilterInterface> mFilter;
    std::set<Dictionary::Key> mStillborn;
};

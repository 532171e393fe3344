#pragma once

#include <memory>
#include <vector>

#include "fx/data/FXEnvironment.h"
#include "fx/data/FXHandle.h"
#include "fx/data/FXObjectManagerInterface.h"

/// Moves an effect on by its environment, if it has one, and lets go of one that is done with it.
void FXStepEnvironment(FXPtr<FXEnvironment>& environment, FXObject& object, float seconds);

/// Keeps the live effects while there is no match. Long frames become steps of a tenth of a second; what is
/// hidden or out of view moves on once a second.
class FXDefaultObjectManager : public FXObjectManagerInterface
{
public:
    static std::unique_ptr<FXObjectManagerInterface> Create();
    ~FXDefaultObjectManager() override;

    int Register(FXObject& object, FXEnvironment* environment) override;
    void Start(FXObject& object) override;
    void Refresh(FXObject& object) override;
    void AddToEveryView(FXObject&) override {}
    void Update(float seconds) override;
    void StepObject(FXObject& object, float seconds) override;
    void Render(const MathPrim::Frustum& frustum, const MathPrim::Camera& camera) override;
    void SetVisible(FXObject&, bool) override {}
    void Kill(FXObject&) override {}
    void Destroy(FXObject& object) override;
    void DestroyAll() override;
    int Count() const override { return int(mEntries.size()); }

    // It filters nothing.
    void SetSpawnFilter(std::unique_ptr<SpawnFilterInterface>) override {}
    SpawnFilterInterface* GetSpawnFilter() const override { return nullptr; }

private:
    struct Entry
    {
        FXObject* object; // owned
        FXPtr<FXEnvironment> environment;
        float waiting = 0; // seconds since it was moved on
        MathPrim::BoundingBox bounds = MathPrim::BoundingBox::Empty();
        bool isVisible = true, isInView = true;
    };

    Entry& GetEntry(const FXObject& object);
    void Advance(FXObject& object, float seconds, bool isCatchUp);
    void Note(FXObject& object);

    std::vector<Entry> mEntries; // an effect knows its place here
    std::vector<FXObject*> mDue;
};

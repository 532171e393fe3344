#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace ra
{
/// Changes the model's materials, or the device, for the draw of one instance.
class DisplayOverride
{
public:
    virtual ~DisplayOverride() = default;

    /// True when it has changed values that the mesh instance copies.
    virtual bool Apply() = 0;
    virtual void Restore() = 0;

    /// True for one that only changes values that mesh instances copy: while they have them, it is not
    /// applied. HasNewValues tells when they are to copy them again.
    virtual bool IsForMeshesAlone() const { return false; }
    virtual bool HasNewValues() const { return false; }

    /// The instance has another model now, with other materials.
    virtual void OnModelReplaced() {}
};

/// The display overrides of one model instance, in the order of their ids.
///
/// Its mesh instance copies values of the materials when it is filled, and keeps them. So overrides that only
/// change such values are applied only when a copy is due, which is hardly ever. Whoever fills the mesh
/// instance while they are not applied, or exchanges what it shows, calls RequestCopy.
class OverrideStack
{
public:
    /// Replaces the one with that id.
    void Add(int32_t id, std::unique_ptr<DisplayOverride> override);
    void Remove(int32_t id);
    DisplayOverride* Find(int32_t id) const; // null when there is none

    void RequestCopy() { mIsCopyDue = true; }

    /// For the draw that follows; then Restore. True when the mesh instance must be filled before it.
    bool Apply();
    void Restore();

    /// Called for each filling. True when the mesh instance must copy the materials' values this time.
    bool BeginFilling();

    void OnModelReplaced();

    /// Asks for the memory that Apply reads: with 4, then 3.
    void FetchForDraw(int drawsBefore) const;

private:
    size_t FindPlace(int32_t id) const;
    void Apply(bool isCopyDue);

    std::vector<std::pair<int32_t, std::unique_ptr<DisplayOverride>>> mOverrides; // by id
    bool mHasAppliedAll = false; // also those for meshes alone, until they are restored
    bool mIsCopyDue = true;
};
}

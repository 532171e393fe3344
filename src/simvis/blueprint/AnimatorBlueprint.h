#pragma once

#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Attributes.h"
#include "kits/core/Inv.h"

/// What one kind of simulated object looks like: one model, one physics blueprint, and the attributes that
/// tune its visual. Both are merged from its parts, and merged anew when the file of a part changes. A
/// resource of AnimatorBlueprintTypeInfo. Main thread.
class AnimatorBlueprint final : public Inv::NamedResource
{
public:
    AnimatorBlueprint();
    ~AnimatorBlueprint() override;

    /// Either may be empty.
    void AddModel(Inv::ResourceRef model, Inv::ResourceRef physics);

    /// All that another blueprint has, but its attributes.
    void AddAnimatorBlueprint(Inv::ResourceRef base);

    /// Without parts and attributes.
    void Clear();

    /// Does nothing unless the parts have changed. The warehouse calls it after loading.
    void Merge();

    /// With the attribute "Intermediate_Model" a merged model serves only as a part of others, and is left
    /// unfinished. This finishes it, for showing it all the same.
    void FinishModel();

    /// Empty when not even the placeholder could be loaded.
    const Inv::ResourceRef& GetModel() const { return mModel; }

    /// Empty for objects without bodies. It is bound to the model's skeleton.
    const Inv::ResourceRef& GetPhysicsBlueprint() const { return mPhysics; }
    const MathPrim::OBBf& GetBounds() const { return mBounds; }
    KeyValueContainer& GetAttributes() { return mAttributes; }
    const KeyValueContainer& GetAttributes() const { return mAttributes; }

private:
    class Part;

    Inv::ResourceRef MergeModels();
    void MergePhysics();
    bool BindPhysics(const Inv::ResourceRef& physics) const;
    void OnModelReload();
    void OnPhysicsBlueprintReload();

    std::vector<std::unique_ptr<Part>> mParts;
    Inv::ResourceRef mModel, mPhysics;
    bool mIsModelACopy = false; // else it is that of a part
    bool mIsModelFinished = true;
    MathPrim::OBBf mBounds{};
    KeyValueContainer mAttributes;
    bool mNeedsMerge = true;
};

/// The resource type "Animator Blueprint". Names have no extension: "art\models\halvorn\tank".
Inv::ResourceTypeInfo& AnimatorBlueprintTypeInfo();

/// Finds or loads. A blueprint that stands in is there for any name.
Inv::ResourceRef FetchAnimatorBlueprint(const char* name);

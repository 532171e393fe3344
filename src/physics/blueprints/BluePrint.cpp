#include "physics/blueprints/BluePrint.h"

#include <algorithm>

#include "physics/blueprints/RigVisitor.h"

namespace Phy
{
namespace
{
/// INVALID for null and for unknown names.
Dictionary::Key FindName(const char* name)
{
    Dictionary::Key key;
    if (name)
    {
        GetBlueprintDictionary().FindKey(name, key);
    }
    return key;
}

template<class T> T* FindNode(const SortedPtrMap<T>& map, Dictionary::Key key)
{
    const auto found = map.find(key);
    return found == map.end() ? nullptr : found->second.get();
}
}

BluePrint::BluePrint()
{
    RebuildSlotLayout();
}

BluePrint::~BluePrint() = default;

bool BluePrint::AddRigidBody(const char* name, std::unique_ptr<RigidBodyNode> node)
{
    const Dictionary::Key key = GetBlueprintDictionary().GetKey(name);
    node->name = GetBlueprintDictionary().GetString(key);
    if (!mBodies.try_emplace(key, std::move(node)).second)
    {
        return false;
    }
    RebuildSlotLayout();
    return true;
}

void BluePrint::RebuildSlotLayout()
{
    mLayout = std::make_unique<SlotLayout>(int(mBodies.size()));
    int slot = 0;
    for (const auto& [key, body] : mBodies)
    {
        body->slot = {slot++, mLayout.get()};
    }
    dependencies.LayOut(*mLayout, Dependency());
}

bool BluePrint::AddConstraint(const char* name, std::unique_ptr<ConstraintNode> node)
{
    const Dictionary::Key key = GetBlueprintDictionary().GetKey(name);
    node->key = key;
    node->name = GetBlueprintDictionary().GetString(key);
    return mConstraints.try_emplace(key, std::move(node)).second;
}

bool BluePrint::AddRig(const char* name, const Rig& rig)
{
    const Dictionary::Key key = name ? GetBlueprintDictionary().GetKey(name) : Dictionary::Key::INVALID;
    if (!key || !mRigs.try_emplace(key, std::make_unique<RigNode>(RigNode{rig, {}, {}})).second)
    {
        return false;
    }
    CreateRigInstance(key);
    return true;
}

void BluePrint::CreateRigInstance(Dictionary::Key key)
{
    const char* blueprintName = GetName() ? GetName() : "unknown blueprint";
    const char* rigName = GetRigName(key) ? GetRigName(key) : "<invalid rig name>";
    SelectedRBodyVisitor bodies(key, *this);
    ConstrInfoVisitor constraints(key, *this);
    if (!bodies.IsValid() || !constraints.IsValid())
    {
        dbWarningfAux(WarningChannel,
                      "INTERNAL ERROR: Can't find rig [%s] in Blueprint [%s] when performing an AddRig",
                      rigName, blueprintName);
        return;
    }
    RigNode& node = *FindNode(mRigs, key);
    node.bodies.clear();
    node.constraints.clear();
    for (; !bodies.IsAtEnd(); bodies.Next())
    {
        node.bodies.push_back({bodies.GetNode(), bodies.GetCollisionTag(), bodies.GetEntry().motion});
    }
    for (; !constraints.IsAtEnd(); constraints.Next())
    {
        RigidBodyNode* a = FindRigidBody(constraints.GetEntry().bodyA);
        RigidBodyNode* b = FindRigidBody(constraints.GetEntry().bodyB);
        if (a && b)
        {
            node.constraints.push_back({constraints.GetNode(), a, b});
            continue;
        }
        dbWarningfAux(WarningChannel,
                      "INTERNAL ERROR -- can't create constraint [%s] in rig [%s] in blueprint [%s] because "
                      "designated bodies weren't found.",
                      GetBlueprintDictionary().GetString(constraints.GetConstraintKey()), rigName,
                      blueprintName);
    }
}

bool BluePrint::SetDefaultRig(const char* name)
{
    if (!name || !*name || !FindRig(name))
    {
        return false;
    }
    mDefaultRig = FindName(name);
    return true;
}

Dictionary::Key BluePrint::FindRigKey(const char* name) const
{
    return name ? FindName(name) : mDefaultRig;
}

const char* BluePrint::GetRigName(Dictionary::Key key) const
{
    return FindRig(key) ? GetBlueprintDictionary().GetString(key) : nullptr;
}

RigidBodyNode* BluePrint::FindRigidBody(Dictionary::Key key) const
{
    return FindNode(mBodies, key);
}

RigidBodyNode* BluePrint::FindRigidBody(const char* name) const
{
    return FindNode(mBodies, FindName(name));
}

ConstraintNode* BluePrint::FindConstraint(Dictionary::Key key) const
{
    return FindNode(mConstraints, key);
}

ConstraintNode* BluePrint::FindConstraint(const char* name) const
{
    return FindNode(mConstraints, FindName(name));
}

const RigNode* BluePrint::FindRig(Dictionary::Key key) const
{
    return FindNode(mRigs, key);
}

const RigNode* BluePrint::FindRig(const char* name) const
{
    return FindNode(mRigs, FindName(name));
}

bool BluePrint::HasBodyOfBone(int bone) const
{
    return bone != -1 && std::ranges::any_of(
                             mBodies, [bone](const auto& entry) { return entry.second->boneIndex == bone; });
}

void BluePrint::CollectBodiesOfBone(int bone, std::vector<RigidBodyNode*>& out) const
{
    for (const auto& [key, body] : mBodies)
    {
        if (bone != -1 && body->boneIndex == bone)
        {
            out.push_back(body.get());
        }
    }
}

void BluePrint::AddReloadListener(void* context, ReloadCallback callback)
{
    mListeners.push_back({context, callback});
}

void BluePrint::RemoveReloadListener(void* context, ReloadCallback callback)
{
    std::erase(mListeners, ReloadListener{context, callback});
}

void BluePrint::NotifyReload(const Inv::ResourceRef& replacement)
{
    for (const ReloadListener& listener : std::vector(mListeners))
    {
        // an earlier listener may have removed it
        if (std::ranges::find(mListeners, listener) != mListeners.end())
        {
            listener.callback(listener.context, replacement);
        }
    }
    BluePrint* next = replacement.Data<BluePrint>();
    if (next && next != this)
    {
        next->mListeners.insert(next->mListeners.end(), mListeners.begin(), mListeners.end());
        mListeners.clear();
    }
}

bool BluePrint::Merge(const BluePrint& source)
{
    for (const auto& [key, body] : source.mBodies)
    {
        if (!AddRigidBody(body->name, body->serializer->CloneNode(*body)))
        {
            return false;
        }
    }
    for (const auto& [key, constraint] : source.mConstraints)
    {
        if (!AddConstraint(constraint->name, constraint->serializer->CloneNode(*constraint)))
        {
            return false;
        }
    }
    for (const auto& [key, node] : source.mRigs)
    {
        const std::optional<Rig> rig =
            node->rig.Translate(GetBlueprintDictionary(), GetBlueprintDictionary());
        if (!rig || !MergeRig(source.GetRigName(key), *rig))
        {
            return false;
        }
    }
    for (const auto& [key, node] : mRigs)
    {
        CreateRigInstance(key);
    }
    flags = source.flags;
    return true;
}

bool BluePrint::MergeRig(const char* name, const Rig& incoming)
{
    RigNode* own = FindNode(mRigs, FindName(name));
    if (!own)
    {
        return AddRig(name, incoming);
    }
    if (ShareBone(own->rig, incoming))
    {
        return false;
    }
    own->rig.Append(incoming);
    return true;
}

/// Two bodies of one rig would pull at the same bone.
bool BluePrint::ShareBone(const Rig& a, const Rig& b) const
{
    const auto getBone = [this](const Rig::SelRBodyNode& selected) {
        const RigidBodyNode* body = FindRigidBody(selected.body);
        return body ? std::string_view(body->info.boneName).substr(0, GenericRBodyInfo::MaxBoneName)
                    : std::string_view();
    };
    for (const Rig::SelRBodyNode& first : a.GetSelectedBodies())
    {
        for (const Rig::SelRBodyNode& second : b.GetSelectedBodies())
        {
            if (!getBone(first).empty() && getBone(first) == getBone(second))
            {
                return true;
            }
        }
    }
    return false;
}

bool BluePrint::CopyFrom(const BluePrint& source)
{
    if (source.GetName())
    {
        SetName(source.GetName());
    }
    return Merge(source) && (!source.mDefaultRig || SetDefaultRig(source.GetRigName(source.mDefaultRig)));
}
}

#include "renderanim/scars/ScarManager.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/core/DataFile.h"
#include "kits/core/DebugRender.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/script/LuaConfig.h"
#include "renderanim/RenderParams.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/mesh/TrianglePicking.h"
#include "renderanim/mesh/VertexView.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureSet.h"

namespace ra::ObjectScar
{
namespace
{
using Math::Vector3f;

constexpr const char* ScarSetting = "objectScarring";
constexpr const char* ScarFolder = "Art/ObjectScars/";
constexpr const char* ScarTextureParameter = "os_diffuse";
constexpr MathPrim::PackedColour MissingScarColour = 0xFFFFFF00;
constexpr uint32_t MaxScarTypes = 1024;

/// Of the summed normals, squared. Less surface than that doesn't decide the direction.
constexpr float SmallestDecidingSurface = 0.025f;

std::unique_ptr<Manager> scarManager;

std::string MakeScarPath(const char* file)
{
    return Fault::Format("%s%s%s", GetDataRoot(), ScarFolder, file);
}

/// At least one.
std::vector<uint32_t> ReadSliceIndices(LuaConfig& list)
{
    std::vector<uint32_t> slices;
    if (list.TableExists("sliceIndices") && list.PushTable("sliceIndices"))
    {
        for (uint32_t slice = 0; LCGetULong(list, std::to_string(slices.size() + 1), slice);)
        {
            slices.push_back(slice);
        }
        list.PopTable();
    }
    return slices.empty() ? std::vector<uint32_t>{0} : slices;
}

/// The vertices of the triangles that the scar falls on. Adds the normals, by area, of those that decide its
/// direction.
BitArray MarkVertices(const ScarTarget& target, const ScarHit& hit, Vector3f& normalSum)
{
    const Projection& projection = hit.kind->projection;
    const Vector3f origin = hit.placement.marker.row[3];
    BitArray marks(uint32_t(target.vertices->GetVertexCount()));
    const TriangleView view(*target.indices);
    const std::span<const uint16_t> indices = view.GetIndices();
    for (size_t i = 0; i < indices.size(); i += 3)
    {
        const Vector3f &a = target.positions[indices[i]], &b = target.positions[indices[i + 1]],
                       &c = target.positions[indices[i + 2]];
        const float distanceSq = Math::LengthSquared(ClosestPointOnTriangle(origin, a, b, c) - origin);
        const Vector3f normal = Math::Cross(b - a, c - a);
        if (!(distanceSq <= hit.placement.scale * hit.placement.scale) ||
            Math::LengthSquared(normal) <= FLT_EPSILON)
        {
            continue;
        }
        const float facing =
            Math::Dot(normal, hit.placement.direction) * Math::FastInvSqrt(Math::LengthSquared(normal));
        if (facing < projection.projectionBackfaceThreshold &&
            distanceSq <= projection.radius * projection.radius)
        {
            normalSum += normal;
        }
        for (size_t k = 0; k < 3 && facing < projection.backfaceThreshold; ++k)
        {
            marks.Set(indices[i + k], true);
        }
    }
    return marks;
}

/// From the image, which reaches from -1 to 1 in x and y, to the model.
Math::Matrix43f MakeProjector(const Placement& placement, const Vector3f& direction)
{
    const Vector3f helper = std::abs(direction.y) > 0.99f ? Vector3f{1, 0, 0} : Vector3f{0, 1, 0};
    const Vector3f right = Math::Normalize(Math::Cross(direction, helper));
    const Vector3f up = Math::Normalize(Math::Cross(right, direction));
    const Math::Matrix3f turn = Matrix3::FromAxisAngle(direction, placement.rotation);
    const float scale = placement.scale;
    return {{right * turn * (placement.uFlip ? -scale : scale),
             up * turn * (placement.vFlip ? -scale : scale), direction * scale, placement.marker.row[3]}};
}
}

bool Manager::Create()
{
    if (scarManager)
    {
        return false;
    }
    scarManager.reset(new Manager);
    return true;
}

void Manager::Destroy()
{
    scarManager.reset();
}

Manager* Manager::Instance()
{
    return scarManager.get();
}

Manager::Manager() : mIsDebugging(Plat::Options::Exist("ObjectScarDebug"))
{
    mCallbackId = SystemConfig::RegisterCallback(&mCallback, {KeyOf(ScarSetting)});
    ReadSetting();
}

Manager::~Manager()
{
    SystemConfig::UnregisterCallback(mCallbackId);
    for (Record* record : mRecords)
    {
        record->mManager = nullptr;
        record->mMeshes.clear();
        record->Clear();
    }
}

void Manager::ReadSetting()
{
    const uint32_t value = SystemConfig::GetSetting(ScarSetting);
    mIsEnabled = SystemConfig::IsInitialized() && (value == 1 || value == SystemConfig::NoValue);
}

// Records ---------------------------------------------------------------------------------------------------

std::unique_ptr<Record> Manager::CreateRecord(Owner& owner, const KeyValueContainer* attributes)
{
    std::unique_ptr<Record> record(new Record(*this, owner, attributes));
    owner.GetScarredMesh().CreateScarData(owner.GetPoseContext(), *owner.GetMeshInstance(), *record);
    const std::lock_guard lock(mRecordMutex);
    mRecords.push_back(record.get());
    return record;
}

void Manager::RemoveRecord(Record& record)
{
    const std::lock_guard lock(mRecordMutex);
    std::erase(mRecords, &record);
}

void Manager::ClearRecord(Record& record)
{
    record.Clear();
}

// Types and texture -----------------------------------------------------------------------------------------

bool Manager::LoadTypes()
{
    DataFile list(MakeScarPath("ObjectScars.lua"));
    uint32_t count = 0;
    if (!list.IsLoaded() || !list.TableExists("scars") || !list.PushTable("scars") ||
        !LCGetULong(list, "count", count))
    {
        dbTracef("OBJECTSCAR -- Initialization failed - could not load scar type BP list.");
        return false;
    }
    for (uint32_t i = 0; i < std::min(count, MaxScarTypes); ++i)
    {
        const std::string table = Fault::Format("BP%02d", i);
        if (!list.TableExists(table) || !list.PushTable(table))
        {
            continue;
        }
        if (std::string name; LCGetString(list, "name", name))
        {
            mTypes.push_back({name, ReadSliceIndices(list)});
        }
        list.PopTable();
    }
    list.PopTable();
    list.TellUnread();
    return true;
}

void Manager::LoadTexture()
{
    std::string name;
    ResolveTexturePath(MakeScarPath("ObjectScars.txq").c_str(), name);
    if (!LoadTextureSet(name.c_str(), mTexture))
    {
        auto texel = std::make_unique<sp::Texture>();
        texel->Create({.width = 1, .height = 1, .volume = true});
        texel->Upload({}, &MissingScarColour, sizeof MissingScarColour);
        TextureSet* set = TextureSet::Create(texel.release());
        set->SetName(name.c_str());
        mTexture = Inv::Warehouse::AddResource(set, TextureSetTypeInfo());
    }
    RunTimeStruct::Layout layout;
    layout.AddMember(KeyOf(ScarTextureParameter), RunTimeStruct::GetTypeInfo_sp_Texture());
    mParameters.Setup(layout);
    mCopier.AddLayout(layout);
    RenderParams::SetTexture(KeyOf(ScarTextureParameter), mParameters,
                             mTexture.Data<TextureSet>()->GetTexture());
}

const Type* Manager::FindScarType(std::string_view name) const
{
    const auto found =
        std::ranges::find_if(mTypes, [&](const Type& type) { return StrEqualNoCase(type.name, name); });
    if (found == mTypes.end())
    {
        dbTracef("OBJECTSCAR -- Scar '%s' not found.", name);
        return nullptr;
    }
    return &*found;
}

const Kind& Manager::InternKind(const Kind& kind)
{
    const auto found = std::ranges::find(mKinds, kind);
    return found != mKinds.end() ? *found : mKinds.emplace_back(kind);
}

// Applying --------------------------------------------------------------------------------------------------

void Manager::CollectTargets(std::vector<ScarTarget>& targets, Owner& owner)
{
    targets.clear();
    owner.GetScarredMesh().CollectScarTargets(owner.GetPoseContext(), *owner.GetMeshInstance(), targets);
}

void Manager::Precache()
{
    if (mIsEnabled && !mIsReady && LoadTypes())
    {
        LoadTexture();
        mIsReady = true;
    }
}

void Manager::AddScar(std::vector<ScarTarget>& targets, Record& record, const Request& request,
                      bool isReapplying)
{
    if (!mIsEnabled || record.mManager != this)
    {
        return;
    }
    Precache();
    if (!mIsReady || AreScarsRefused(record.mAttributes) || !(isReapplying || record.mIsActive) ||
        !(request.placement.scale > 0))
    {
        return;
    }
    if (record.NeedsRebuild())
    {
        Rebuild(record, targets);
    }
    const bool isFull = record.mScars.size() >= MaxScars || record.mHits.size() >= MaxScars;
    if (isFull && !isReapplying)
    {
        return;
    }
    const Type* type = FindScarType(request.name);
    type = type ? type : FindScarType("default_scar");
    if (!type)
    {
        return;
    }

    const auto pick = uint32_t(mRandom.GetMax(int(type->slices.size())));
    auto hit = std::make_unique<ScarHit>(request.placement, &InternKind({type, pick, request.projection}));
    const size_t scarsBefore = record.mScars.size();
    if (!isFull)
    {
        Project(targets, record, *hit);
    }

    // an old hit that has no place on this level of detail will find the next again
    if (isReapplying || record.mScars.size() > scarsBefore)
    {
        hit->pose = record.mOwner.GetPoseContext().pose;
        record.mHits.push_back(std::move(hit));
    }
}

void Manager::Project(const std::vector<ScarTarget>& targets, Record& record, ScarHit& hit)
{
    Placement& placement = hit.placement;
    const Projection& projection = hit.kind->projection;

    Vector3f normalSum{};
    std::vector<BitArray> marks;
    for (const ScarTarget& target : targets)
    {
        marks.push_back(MarkVertices(target, hit, normalSum));
    }
    const Vector3f direction = Math::Normalize(
        Math::LengthSquared(normalSum) > SmallestDecidingSurface ? -normalSum : placement.direction);
    if (!(Math::LengthSquared(direction) > 0))
    {
        return;
    }

    placement.uFlip = projection.randomUFlip ? mRandom.GetMax(2) == 1 : placement.uFlip;
    placement.vFlip = projection.randomVFlip ? mRandom.GetMax(2) == 1 : placement.vFlip;
    placement.rotation =
        projection.randomRotation ? mRandom.GetUnitInclusive() * Math::TwoPi : placement.rotation;
    const Math::Matrix43f projector = MakeProjector(placement, direction);
    const Math::Matrix43f toImage = Matrix43::InvertAffine(projector);
    const TextureSet* texture = mTexture.Data<TextureSet>();
    const float slice = (float(hit.kind->type->slices[hit.kind->pick]) + 0.5f) /
                        float(texture ? texture->GetTexture()->GetDescription().depth : 1);

    for (size_t i = 0; i < targets.size(); ++i)
    {
        const ScarTarget& target = targets[i];
        const auto number = float(record.mScars.size() + 1);
        const auto project = [&](uint32_t vertex) {
            const Vector3f onImage = MathPrim::TransformPoint(target.positions[vertex], toImage);
            return Math::Vector4f{onImage.x / 2 + 0.5f, onImage.y / 2 + 0.5f, slice, number};
        };
        MeshScarData* data = record.FindMeshData(target.instance);
        if (data && marks[i].Any() && data->Apply(marks[i], project))
        {
            target.mesh->CreateScarInstance(record, hit, target);
        }
    }
    if (mIsDebugging)
    {
        DrawDebugShapes(placement, projector);
    }
}

/// Each scar falls on the owner as it stood then, so that one on a turret stays there when that has turned.
void Manager::Rebuild(Record& record, std::vector<ScarTarget>& targets)
{
    Owner& owner = record.mOwner;
    owner.UpdateForScars();
    const MeshPoseContext now = owner.GetPoseContext();
    const std::vector<std::unique_ptr<ScarHit>> hits = std::move(record.mHits);
    record.Clear();
    for (const std::unique_ptr<ScarHit>& hit : hits)
    {
        Request request{hit->kind->type->name, hit->placement, hit->kind->projection};
        request.projection.randomRotation = request.projection.randomUFlip = request.projection.randomVFlip =
            false;
        targets.clear();
        owner.GetScarredMesh().CollectScarTargets({now.layout, hit->pose, now.visibleParts},
                                                  *owner.GetMeshInstance(), targets);
        const size_t before = record.mHits.size();
        AddScar(targets, record, request, true);
        if (record.mHits.size() > before)
        {
            record.mHits.back()->pose = hit->pose;
        }
    }
    if (!hits.empty())
    {
        owner.UpdateForScars(); // its meshes have taken over material values and morphs of those poses
    }
    CollectTargets(targets, owner);
}

// Drawing ---------------------------------------------------------------------------------------------------

void Manager::DrawScars(Record& record)
{
    static const Dictionary::Key scarring = KeyOf("scarring"), on = KeyOf("on");
    sp::Device* device = sp::Device::Instance();
    if (!mIsEnabled || !ViewSwitches::Get().scars || !device || record.mHits.empty())
    {
        return;
    }
    if (record.NeedsRebuild())
    {
        std::vector<ScarTarget> targets;
        Rebuild(record, targets);
    }

    LightManager* lights = LightManager::Instance();
    if (lights)
    {
        lights->SetCurrentLitObject(record.mOwner.GetLitObject());
    }
    device->SetOption(scarring, on);
    const MeshPoseContext context = record.mOwner.GetPoseContext();
    for (const MeshScarData& data : record.mMeshes)
    {
        if (data.HasScars() && data.GetInstance().IsVisible(context))
        {
            const sp::TransformScope place(*device, sp::WorldTransform);
            device->MulTransform(sp::WorldTransform,
                                 Matrix4::FromMatrix43(data.GetInstance().GetPlacement()));
            data.GetMesh().RenderScar(context, data.GetInstance(), {*data.GetStream(), mParameters, mCopier});
        }
    }
    device->ClearOption(scarring);
    if (lights)
    {
        lights->ClearCurrentLitObject();
    }
}

void Manager::DrawDebugShapes(const Placement& placement, const Math::Matrix43f& projector)
{
    constexpr MathPrim::PackedColour colours[] = {0x40FF0000, 0x4000FF00, 0x400000FF,
                                                  0x40FF00FF, 0x4000FFFF, 0x40FFFF00};
    const Math::Matrix43f world = projector * placement.object;
    DebugRender::SetAutoClear(DebugSpheres, false);
    DebugRender::SetAutoClear(DebugLines, false);
    DebugRender::Draw(
        DebugRender::Sphere{world.row[3], placement.scale, colours[mDebugShapeCount++ % std::size(colours)]},
        DebugSpheres);
    for (int axis = 0; axis < 3; ++axis)
    {
        DebugRender::Draw(
            DebugRender::Line{world.row[3], world.row[3] + world.row[axis], colours[axis] | 0xFF000000},
            DebugLines);
    }
}

// Memory ----------------------------------------------------------------------------------------------------

void Manager::Update(float seconds)
{
    mCollectionTimer += seconds;
    if (mCollectionTimer >= CollectionInterval)
    {
        Collect();
        mCollectionTimer = 0;
    }
}

void Manager::Collect()
{
    if (!ViewSwitches::Get().scarCollection)
    {
        return;
    }
    const std::lock_guard lock(mRecordMutex);
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    std::vector<std::pair<float, Record*>> unseen; // with its age
    uint64_t total = 0;
    for (Record* record : mRecords)
    {
        if (!record->mIsActive && record->GetMemory() > 0)
        {
            unseen.emplace_back(float(now - record->mLastSeen) * record->mPriorityScale, record);
            total += record->GetMemory();
        }
    }
    std::ranges::stable_sort(unseen, std::greater(), &std::pair<float, Record*>::first);

    const uint64_t before = total;
    size_t emptied = 0;
    for (; emptied < unseen.size() && total > MemoryBudget; ++emptied)
    {
        Record& record = *unseen[emptied].second;
        total -= record.GetMemory();
        std::ranges::for_each(record.mMeshes, &MeshScarData::DeleteStream);
        record.Clear();
    }
    if (ViewSwitches::Get().scarCollectionReports)
    {
        constexpr double megabyte = 1 << 20;
        dbTracef("OBJECTSCAR -- GC: %0.3fmb->%0.3fmb -- %0.3fmb recovered from %d objects.",
                 double(before) / megabyte, double(total) / megabyte, double(before - total) / megabyte,
                 emptied);
    }
}
}

#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "kits/draw/gl/Renderer.h"

namespace sp
{
namespace
{
// As common.glsl reads them.
constexpr int TexelsPerBone = 3;
constexpr int TexelsPerCopy = 4;
}

/// Whether the order among such draws makes no difference: the nearest surface wins.
bool Renderer::IsOrderFree(const FixedState& state)
{
    const bool leavesOrder = state.stencil == FixedState::NoStencil ||
                             state.stencil == FixedState::MarkUnit || state.stencil == FixedState::MarkCover;
    return state.blend == FixedState::Replace && state.depthTest && state.depthWrite && state.colourWrite &&
           !state.decal && leavesOrder;
}

uint32_t Renderer::PlacePose(const Program::Places& places, const DrawCall& call)
{
    const auto* bones = places.bones < 0
                            ? &Math::Identity43
                            : reinterpret_cast<const Math::Matrix43f*>(call.GetValues() + places.bones);
    const int count = places.boneCount;
    const bool isAtRest = count == 1 && std::memcmp(bones, &Math::Identity43, sizeof(*bones)) == 0;
    DrawMemory* memory = isAtRest ? &mRestPose : call.memory;
    if (memory && memory->poseGeneration == mMatrices.GetGeneration())
    {
        return memory->pose;
    }
    const uint32_t place = mMatrices.GetPlace();
    const size_t texels = TexelsPerBone * size_t(count);
    std::memcpy(mMatrices.Write(texels), bones, texels * MatrixBuffer::BytesPerTexel);
    if (memory)
    {
        memory->pose = place;
        memory->poseGeneration = mMatrices.GetGeneration();
    }
    return place;
}

uint32_t Renderer::PlaceLights(const Program::Places& places, const DrawCall& call)
{
    DrawMemory* memory = call.memory && call.memory->lights ? call.memory : nullptr;
    if (!places.takesLights || (memory && memory->lightGeneration == mMatrices.GetGeneration()))
    {
        return memory ? memory->lightPlace : 0;
    }
    const uint32_t place = mMatrices.GetPlace();
    const size_t texels = size_t(call.shader.lightTexelCount);
    auto* sent = static_cast<uint8_t*>(mMatrices.Write(texels));
    std::memset(sent, 0, texels * MatrixBuffer::BytesPerTexel); // where the parameters lack one
    for (const Program::Places::Part& part : places.lights)
    {
        std::memcpy(sent + part.to, call.GetValues() + part.from, size_t(part.size));
    }
    if (memory)
    {
        memory->lightPlace = place;
        memory->lightGeneration = mMatrices.GetGeneration();
    }
    return place;
}

/// For one more copy, so that its places hold.
void Renderer::MakeRoom(const Program::Places& places, const ShaderSource& shader)
{
    if (!mMatrices.HasRoomFor(TexelsPerBone * size_t(places.boneCount) + size_t(shader.lightTexelCount) +
                              TexelsPerCopy * (mCopies.size() + 1)))
    {
        FlushQueuedDraws();
        mMatrices.StartAnew();
    }
}

void Renderer::FillCopy(Copy& copy, const Program::Places& places, const DrawCall& call)
{
    const Math::Matrix4f& toWorld = mState.GetTransform(WorldTransform);
    for (int i = 0; i < 4; ++i)
    {
        copy.toWorld.row[i] = {toWorld.row[i].x, toWorld.row[i].y, toWorld.row[i].z};
    }
    copy.pose = float(PlacePose(places, call));
    copy.singleBone = mSingleBone ? 1.0f : 0.0f;
    copy.lights = float(PlaceLights(places, call));
}

/// For a posed draw that doesn't wait. Instances of a stream all have the same matrix.
void Renderer::ApplyCopy(Program& program, const Program::Places& places, const DrawCall& call)
{
    MakeRoom(places, call.shader);
    program.SetMatrixPlace(int(mMatrices.GetPlace()), 0);
    FillCopy(*static_cast<Copy*>(mMatrices.Write(TexelsPerCopy)), places, call);
    mMatrices.Send();
}

void Renderer::AddToBatch(const DrawCall& call, const Look& look, VertexSet& vertices, IndexSet& indices)
{
    const bool isOrderFree = IsOrderFree(look.state);
    const FixedState* last = mBatches.empty() ? nullptr : &mBatches.back().key.look.state;
    const bool hasToFollow = last && isOrderFree && !IsOrderFree(*last);
    // Also before a draw with another stencil: what covers units is marked when they are there.
    if (mRun.shader || hasToFollow || (last && last->stencil != look.state.stencil))
    {
        FlushQueuedDraws();
    }
    UseVertices(vertices);
    UseIndices(indices);
    const Program::Places& places = look.program->FindPlaces(call.shader, call.GetParameters());
    MakeRoom(places, call.shader);
    BatchKey key{vertices.mGpu.Get(), indices.mGpu.Get(), 0, 0, call.primitive, &call.shader, &places, look};
    indices.GetRange(key.firstIndex, key.indexCount);
    const uint8_t* values = call.GetValues();
    const int index = isOrderFree ? FindBatch(key, values) : FindLastBatch(key, values);
    Batch& batch = mBatches[size_t(index)];
    if (batch.copies++ == 0)
    {
        batch.array = FindArray(call.shader, vertices, &indices, nullptr, nullptr);
    }
    Copy& copy = mCopies.emplace_back();
    FillCopy(copy, places, call);
    copy.batch = uint32_t(index);
}

int& Renderer::GetBucket(const BatchKey& key)
{
    size_t hash = reinterpret_cast<size_t>(key.places);
    for (const uint32_t part : {key.vertices, key.indices, uint32_t(key.firstIndex), key.look.stencil.value})
    {
        hash = (hash ^ part) * 0x9E3779B97F4A7C15u;
    }
    return mBatchBuckets[(hash ^ hash >> 32) % std::size(mBatchBuckets)];
}

int Renderer::FindBatch(const BatchKey& key, const uint8_t* values)
{
    constexpr int mostTries = 8; // what differs from so many is mostly unlike all others
    int& last = GetBucket(key);
    for (int i = last, tries = 0; i >= 0 && tries < mostTries; i = mBatches[size_t(i)].next)
    {
        const Batch& batch = mBatches[size_t(i)];
        if (batch.key == key)
        {
            if (key.places->AreEqual(values, mBatchValues.data() + batch.values))
            {
                return i;
            }
            ++tries;
        }
    }
    const int added = AddBatch(key, values);
    mBatches.back().next = std::exchange(last, added);
    return added;
}

/// For draws whose order shows.
int Renderer::FindLastBatch(const BatchKey& key, const uint8_t* values)
{
    const bool isLike = !mBatches.empty() && mBatches.back().key == key &&
                        key.places->AreEqual(values, mBatchValues.data() + mBatches.back().values);
    return isLike ? int(mBatches.size() - 1) : AddBatch(key, values);
}

int Renderer::AddBatch(const BatchKey& key, const uint8_t* values)
{
    mBatches.push_back({key, {}, mBatchValues.size()});
    mBatchValues.insert(mBatchValues.end(), values, values + key.places->end);
    return int(mBatches.size() - 1);
}

bool Renderer::Joins(const DrawCall& call, const Look& look, const VertexSet& vertices, int indexCount) const
{
    constexpr size_t mostVertices = 1 << 16; // that indices can name
    return mRun.shader == &call.shader && mRun.look == look && mRun.primitive == call.primitive &&
           call.primitive != DrawLineStrip && mRun.vertexLayout == vertices.mLayoutNumber &&
           mRun.vertexCount + size_t(vertices.mUsed) <= mostVertices &&
           mVertices.HasRoomFor(mRun.stride * size_t(vertices.mUsed)) &&
           mIndices.HasRoomFor(sizeof(uint16_t) * size_t(indexCount)) &&
           std::memcmp(&mRun.toWorld, &mState.GetTransform(WorldTransform), sizeof(mRun.toWorld)) == 0 &&
           mRun.places == &look.program->FindPlaces(call.shader, call.GetParameters()) &&
           mRun.places->AreEqual(call.GetValues(), mRun.values.data());
}

void Renderer::AddToRun(const DrawCall& call, const Choice& choice, VertexSet& vertices,
                        const IndexSet& indices)
{
    const Look look = GetLook(choice);
    int first = 0, count = 0;
    indices.GetRange(first, count);
    if (!Joins(call, look, vertices, count))
    {
        FlushQueuedDraws();
        BeginRun(call, look, vertices, count);
    }
    const size_t vertexBytes = mRun.stride * size_t(vertices.mUsed);
    std::memcpy(mVertices.Write(vertexBytes), vertices.mBytes.data(), vertexBytes);
    const auto added = indices.mIndices.begin() + first;
    std::transform(added, added + count,
                   static_cast<uint16_t*>(mIndices.Write(sizeof(uint16_t) * size_t(count))),
                   [base = mRun.vertexCount](uint16_t index) { return uint16_t(index + base); });
    mRun.vertexCount += size_t(vertices.mUsed);
    mRun.indexCount += count;
}

void Renderer::BeginRun(const DrawCall& call, const Look& look, const VertexSet& vertices, int indexCount)
{
    mRun.array = FindStreamedArray(call.shader, vertices);
    mRun.shader = &call.shader;
    mRun.look = look;
    mRun.toWorld = mState.GetTransform(WorldTransform);
    mRun.primitive = call.primitive;
    mRun.vertexLayout = vertices.mLayoutNumber;
    mRun.stride = size_t(vertices.mStride);
    mRun.places = &look.program->FindPlaces(call.shader, call.GetParameters());
    mRun.values.assign(call.GetValues(), call.GetValues() + mRun.places->end);
    mRun.firstVertex = mVertices.Begin(mRun.stride * size_t(vertices.mUsed), mRun.stride) / mRun.stride;
    mRun.firstIndex =
        mIndices.Begin(sizeof(uint16_t) * size_t(indexCount), sizeof(uint16_t)) / sizeof(uint16_t);
    mRun.vertexCount = 0;
    mRun.indexCount = 0;
}

void Renderer::DrawRun()
{
    const ShaderSource& shader = *std::exchange(mRun.shader, nullptr);
    mVertices.Finish();
    mIndices.Finish();
    Prepare(mRun.look, mRun.toWorld);
    ApplyUniforms(*mRun.look.program, shader, *mRun.places, mRun.values.data());
    BindArray(mRun.array.name);
    SetMissingAttributes(shader, mRun.array.present);
    DrawElements(mRun.primitive, int(mRun.firstIndex), mRun.indexCount, 1, int(mRun.firstVertex));
}

void Renderer::FlushQueuedDraws()
{
    if (mRun.shader)
    {
        return DrawRun(); // never beside batches
    }
    if (mBatches.empty())
    {
        return;
    }
    SendCopies();
    for (const Batch& batch : mBatches)
    {
        DrawBatch(batch);
        GetBucket(batch.key) = -1;
    }
    mBatches.clear();
    mBatchValues.clear();
    mCopies.clear();
}

/// Those of a batch side by side.
void Renderer::SendCopies()
{
    const uint32_t place = mMatrices.GetPlace();
    auto* sent = static_cast<Copy*>(mMatrices.Write(TexelsPerCopy * mCopies.size()));
    uint32_t first = 0;
    for (Batch& batch : mBatches)
    {
        batch.place = place + TexelsPerCopy * first;
        batch.nextCopy = std::exchange(first, first + batch.copies);
    }
    for (const Copy& copy : mCopies)
    {
        sent[mBatches[copy.batch].nextCopy++] = copy;
    }
    mMatrices.Send();
}

void Renderer::DrawBatch(const Batch& batch)
{
    const BatchKey& key = batch.key;
    Prepare(key.look, Math::Identity4);
    ApplyUniforms(*key.look.program, *key.shader, *key.places, mBatchValues.data() + batch.values);
    key.look.program->SetMatrixPlace(int(batch.place), TexelsPerCopy);
    BindArray(batch.array.name);
    SetMissingAttributes(*key.shader, batch.array.present);
    DrawElements(key.primitive, key.firstIndex, key.indexCount, GLsizei(batch.copies));
}
}

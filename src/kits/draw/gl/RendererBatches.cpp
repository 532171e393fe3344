#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "kits/draw/gl/Renderer.h"

namespace sp
{
namespace
{
constexpr int MaxBones = 256; // a vertex names them by bytes
// As common.glsl reads them.
constexpr int TexelsPerBone = 3;
constexpr int TexelsPerCopy = 4;

const RunTimeStruct::Buffer& GetParameters(const Renderer::DrawCall& call)
{
    return call.parameters ? *call.parameters : call.shader.defaultBuffer;
}

const uint8_t* GetBytes(const RunTimeStruct::Buffer& parameters)
{
    return static_cast<const uint8_t*>(parameters.GetMemberPtr(0)); // the first member lies at the start
}

Math::Matrix43f WithoutLastColumn(const Math::Matrix4f& matrix)
{
    Math::Matrix43f result;
    for (int i = 0; i < 4; ++i)
    {
        result.row[i] = {matrix.row[i].x, matrix.row[i].y, matrix.row[i].z};
    }
    return result;
}
}

size_t Renderer::BatchKeyHash::operator()(const BatchKey& key) const
{
    size_t hash = reinterpret_cast<size_t>(key.program);
    for (const uint32_t part : {key.vertices, key.indices, uint32_t(key.firstIndex), key.stencil.value})
    {
        hash = (hash ^ part) * 0x9E3779B97F4A7C15u;
    }
    return hash ^ hash >> 32;
}

/// Whether the order among such draws makes no difference: the nearest surface wins.
bool Renderer::MayWait(const FixedState& state)
{
    const bool leavesOrder = state.stencil == FixedState::NoStencil ||
                             state.stencil == FixedState::MarkUnit || state.stencil == FixedState::MarkCover;
    return state.blend == FixedState::Replace && state.depthTest && state.depthWrite && state.colourWrite &&
           !state.decal && leavesOrder;
}

uint32_t Renderer::PlacePose(Program& program, const DrawCall& call)
{
    const RunTimeStruct::Buffer& parameters = GetParameters(call);
    const Program::Places& places = program.FindPlaces(call.shader, parameters);
    const auto* bones = places.bones < 0
                            ? &Math::Identity43
                            : reinterpret_cast<const Math::Matrix43f*>(GetBytes(parameters) + places.bones);
    const int count = std::clamp(places.boneCount, 1, MaxBones);
    const bool isAtRest = count == 1 && std::memcmp(bones, &Math::Identity43, sizeof(*bones)) == 0;
    DrawMemory* memory = isAtRest ? &mRestPose : call.memory;
    const auto isThere = [&] { return memory && memory->poseGeneration == mMatrices.GetGeneration(); };
    const size_t texels = TexelsPerBone * size_t(count);
    if (!mMatrices.HasRoomFor((isThere() ? 0 : texels) + TexelsPerCopy * (mWaitingCopies + 1)))
    {
        FlushQueuedDraws();
        mMatrices.StartAnew();
    }
    if (isThere())
    {
        return memory->pose;
    }
    const uint32_t place = mMatrices.Add(bones, texels);
    if (memory)
    {
        memory->pose = place;
        memory->poseGeneration = mMatrices.GetGeneration();
    }
    return place;
}

Renderer::Copy Renderer::MakeCopy(Program& program, const DrawCall& call)
{
    const float pose = float(PlacePose(program, call));
    return {
        WithoutLastColumn(mState.GetTransform(PipelineState::World)), pose, mSingleBone ? 1.0f : 0.0f, {}};
}

/// For a posed draw that doesn't wait. Instances of a stream all have the same matrix.
void Renderer::ApplyCopy(Program& program, const DrawCall& call)
{
    const Copy copy = MakeCopy(program, call);
    program.SetMatrixPlace(int(mMatrices.Add(&copy, TexelsPerCopy)), 0);
    mMatrices.Send();
}

void Renderer::AddToBatch(const DrawCall& call, const Choice& choice, VertexSet& vertices, IndexSet& indices)
{
    if (HasQueuedDraws() && mBatches[mBatchCount - 1].state.stencil != choice.state.stencil)
    {
        FlushQueuedDraws(); // what covers units is marked when they are there
    }
    const VertexArray& array = FindArray(call.shader, vertices, nullptr, nullptr);
    UseIndices(indices);
    const Copy copy = MakeCopy(*choice.program, call);
    BatchKey key{choice.program,
                 &call.shader,
                 vertices.mGpu.Get(),
                 indices.mGpu.Get(),
                 0,
                 0,
                 call.primitive,
                 GetParameters(call).GetLayoutID(),
                 mUnitStencil,
                 choice.state.cull && IsMirrored()};
    indices.GetRange(key.firstIndex, key.indexCount);
    Batch& batch = FindBatch(key, call);
    if (batch.copies.empty())
    {
        batch.state = choice.state;
        batch.array = array;
    }
    batch.copies.push_back(copy);
    ++mWaitingCopies;
}

Renderer::Batch& Renderer::FindBatch(const BatchKey& key, const DrawCall& call)
{
    constexpr int mostTries = 8; // objects that differ in their lights are mostly unlike all others
    const RunTimeStruct::Buffer& parameters = GetParameters(call);
    const Program::Places& places = key.program->FindPlaces(call.shader, parameters);
    const uint8_t* values = GetBytes(parameters);
    int& last = mBatchTable.try_emplace(key, -1).first->second;
    for (int i = last, tries = 0; i >= 0 && tries < mostTries; i = mBatches[size_t(i)].next, ++tries)
    {
        const uint8_t* held = GetBytes(mBatches[size_t(i)].parameters);
        if (std::ranges::all_of(places.values, [&](const std::pair<int, int>& part) {
                return std::memcmp(values + part.first, held + part.first, size_t(part.second)) == 0;
            }))
        {
            return mBatches[size_t(i)];
        }
    }
    if (mBatchCount == mBatches.size())
    {
        mBatches.emplace_back();
    }
    Batch& batch = mBatches[mBatchCount];
    batch.key = key;
    batch.parameters = parameters;
    batch.copies.clear();
    batch.next = std::exchange(last, int(mBatchCount++));
    return batch;
}

void Renderer::FlushQueuedDraws()
{
    const size_t count = std::exchange(mBatchCount, 0);
    if (count == 0)
    {
        return;
    }
    mWaitingCopies = 0;
    mBatchTable.clear();
    for (size_t i = 0; i < count; ++i)
    {
        Batch& batch = mBatches[i];
        batch.place = mMatrices.Add(batch.copies.data(), TexelsPerCopy * batch.copies.size());
    }
    mMatrices.Send();
    for (size_t i = 0; i < count; ++i)
    {
        DrawBatch(mBatches[i]);
    }
}

void Renderer::DrawBatch(const Batch& batch)
{
    const BatchKey& key = batch.key;
    Prepare({*key.shader, &batch.parameters, nullptr, key.primitive}, *key.program, batch.state, key.stencil,
            key.isMirrored);
    key.program->SetMatrixPlace(int(batch.place), TexelsPerCopy);
    BindArray(batch.array.name);
    SetMissingAttributes(*key.shader, batch.array.present);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, key.indices);
    DrawElements(key.primitive, key.firstIndex, key.indexCount, GLsizei(batch.copies.size()));
}
}

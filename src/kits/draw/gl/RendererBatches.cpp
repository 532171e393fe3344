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

/// Whether a program takes the same values from both, which have the same layout.
bool AreEqual(const Program::Places& places, const RunTimeStruct::Buffer& a, const RunTimeStruct::Buffer& b)
{
    const uint8_t *first = GetBytes(a), *second = GetBytes(b);
    return std::ranges::all_of(places.values, [&](const std::pair<int, int>& part) {
        return std::memcmp(first + part.first, second + part.first, size_t(part.second)) == 0;
    });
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
    size_t hash = reinterpret_cast<size_t>(key.look.program);
    for (const uint32_t part : {key.vertices, key.indices, uint32_t(key.firstIndex), key.look.stencil.value})
    {
        hash = (hash ^ part) * 0x9E3779B97F4A7C15u;
    }
    return hash ^ hash >> 32;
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
    const RunTimeStruct::Buffer& parameters = GetParameters(call);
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

Renderer::Copy Renderer::MakeCopy(const Program::Places& places, const DrawCall& call)
{
    const float pose = float(PlacePose(places, call));
    return {
        WithoutLastColumn(mState.GetTransform(PipelineState::World)), pose, mSingleBone ? 1.0f : 0.0f, {}};
}

/// For a posed draw that doesn't wait. Instances of a stream all have the same matrix.
void Renderer::ApplyCopy(Program& program, const DrawCall& call)
{
    const Copy copy = MakeCopy(program.FindPlaces(call.shader, GetParameters(call)), call);
    program.SetMatrixPlace(int(mMatrices.Add(&copy, TexelsPerCopy)), 0);
    mMatrices.Send();
}

void Renderer::AddToBatch(const DrawCall& call, const Look& look, VertexSet& vertices, IndexSet& indices)
{
    const bool isOrderFree = IsOrderFree(look.state);
    const FixedState* last = mBatchCount > 0 ? &mBatches[mBatchCount - 1].key.look.state : nullptr;
    const bool hasToFollow = last && isOrderFree && !IsOrderFree(*last);
    if (mRun.shader || hasToFollow ||
        (last && last->stencil != look.state.stencil)) // what covers units is marked when they are there
    {
        FlushQueuedDraws();
    }
    UseVertices(vertices);
    UseIndices(indices);
    const RunTimeStruct::Buffer& parameters = GetParameters(call);
    const Program::Places& places = look.program->FindPlaces(call.shader, parameters);
    const Copy copy = MakeCopy(places, call);
    BatchKey key{look, &call.shader,   vertices.mGpu.Get(),     indices.mGpu.Get(), 0,
                 0,    call.primitive, parameters.GetLayoutID()};
    indices.GetRange(key.firstIndex, key.indexCount);
    Batch& batch = isOrderFree ? FindBatch(key, places, call) : FindLastBatch(key, places, call);
    if (batch.copies.empty())
    {
        batch.array = FindArray(call.shader, vertices, nullptr, nullptr);
    }
    batch.copies.push_back(copy);
    ++mWaitingCopies;
}

Renderer::Batch& Renderer::FindBatch(const BatchKey& key, const Program::Places& places, const DrawCall& call)
{
    constexpr int mostTries = 8; // objects that differ in their lights are mostly unlike all others
    const RunTimeStruct::Buffer& parameters = GetParameters(call);
    int& last = mBatchTable.try_emplace(key, -1).first->second;
    for (int i = last, tries = 0; i >= 0 && tries < mostTries; i = mBatches[size_t(i)].next, ++tries)
    {
        if (AreEqual(places, parameters, mBatches[size_t(i)].parameters))
        {
            return mBatches[size_t(i)];
        }
    }
    const int before = std::exchange(last, int(mBatchCount));
    Batch& batch = AddBatch(key, call);
    batch.next = before;
    return batch;
}

/// For draws whose order shows.
Renderer::Batch& Renderer::FindLastBatch(const BatchKey& key, const Program::Places& places,
                                         const DrawCall& call)
{
    Batch* last = mBatchCount > 0 ? &mBatches[mBatchCount - 1] : nullptr;
    const bool isLike = last && last->key == key && AreEqual(places, GetParameters(call), last->parameters);
    return isLike ? *last : AddBatch(key, call);
}

Renderer::Batch& Renderer::AddBatch(const BatchKey& key, const DrawCall& call)
{
    if (mBatchCount == mBatches.size())
    {
        mBatches.emplace_back();
    }
    Batch& batch = mBatches[mBatchCount++];
    batch.key = key;
    batch.parameters = GetParameters(call);
    batch.copies.clear();
    return batch;
}

bool Renderer::Joins(const DrawCall& call, const Look& look, const VertexSet& vertices) const
{
    constexpr size_t mostVertices = 1 << 16; // that indices can name
    const RunTimeStruct::Buffer& parameters = GetParameters(call);
    return mRun.shader == &call.shader && mRun.look == look && mRun.primitive == call.primitive &&
           call.primitive != DrawLineStrip && mRun.vertexLayout == vertices.mLayoutNumber &&
           mRun.vertexCount + size_t(vertices.mUsed) <= mostVertices &&
           std::memcmp(&mRun.toWorld, &mState.GetTransform(PipelineState::World), sizeof(mRun.toWorld)) ==
               0 &&
           mRun.parameters.GetLayoutID() == parameters.GetLayoutID() &&
           AreEqual(look.program->FindPlaces(call.shader, parameters), parameters, mRun.parameters);
}

void Renderer::AddToRun(const DrawCall& call, const Choice& choice, VertexSet& vertices,
                        const IndexSet& indices)
{
    const Look look = GetLook(choice);
    if (!Joins(call, look, vertices))
    {
        FlushQueuedDraws();
        const GLuint buffer = mVertices.name.Get();
        const ArrayKey key = {call.shader.id, call.shader.version, buffer, vertices.mLayoutNumber, ~0u};
        mRun.array = FindArray(key, call.shader, vertices, buffer, nullptr, nullptr);
        mRun.shader = &call.shader;
        mRun.look = look;
        mRun.toWorld = mState.GetTransform(PipelineState::World);
        mRun.primitive = call.primitive;
        mRun.vertexLayout = vertices.mLayoutNumber;
        mRun.stride = size_t(vertices.mStride);
        mRun.vertexCount = 0;
        mRun.parameters = GetParameters(call);
        mRun.vertices.clear();
        mRun.indices.clear();
    }
    int first = 0, count = 0;
    indices.GetRange(first, count);
    const size_t start = mRun.indices.size();
    mRun.indices.resize(start + size_t(count));
    std::transform(indices.mIndices.begin() + first, indices.mIndices.begin() + first + count,
                   mRun.indices.begin() + ptrdiff_t(start),
                   [base = mRun.vertexCount](uint16_t index) { return uint16_t(index + base); });
    const auto bytes = vertices.mBytes.begin();
    mRun.vertices.insert(mRun.vertices.end(), bytes, bytes + ptrdiff_t(vertices.mStride) * vertices.mUsed);
    mRun.vertexCount += size_t(vertices.mUsed);
}

void Renderer::DrawRun()
{
    const ShaderSource& shader = *std::exchange(mRun.shader, nullptr);
    Prepare({shader, &mRun.parameters, nullptr, mRun.primitive}, mRun.look, mRun.toWorld);
    const size_t vertexStart = mVertices.Append(mRun.vertices.data(), mRun.vertices.size(), mRun.stride);
    const size_t indexStart =
        mIndices.Append(mRun.indices.data(), mRun.indices.size() * sizeof(uint16_t), sizeof(uint16_t));
    BindArray(mRun.array.name);
    SetMissingAttributes(shader, mRun.array.present);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mIndices.name.Get());
    DrawElements(mRun.primitive, int(indexStart / sizeof(uint16_t)), int(mRun.indices.size()), 1,
                 int(vertexStart / mRun.stride));
}

void Renderer::FlushQueuedDraws()
{
    if (mRun.shader)
    {
        return DrawRun(); // never beside batches
    }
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
    Prepare({*key.shader, &batch.parameters, nullptr, key.primitive}, key.look, Math::Identity4);
    key.look.program->SetMatrixPlace(int(batch.place), TexelsPerCopy);
    BindArray(batch.array.name);
    SetMissingAttributes(*key.shader, batch.array.present);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, key.indices);
    DrawElements(key.primitive, key.firstIndex, key.indexCount, GLsizei(batch.copies.size()));
}
}

#include "kits/draw/OcclusionQuery.h"

#include <epoxy/gl.h>

#include "kits/draw/gl/Renderer.h"

namespace sp
{
OcclusionQuery::OcclusionQuery() : Object(KindOcclusionQuery) {}

OcclusionQuery::~OcclusionQuery()
{
    End();
}

bool OcclusionQuery::Begin()
{
    Renderer* renderer = Renderer::Get();
    if (mOpen || !renderer || !renderer->SetQueryOpen(true))
    {
        return false;
    }
    GLuint name = mGpu.Get();
    if (!name)
    {
        glGenQueries(1, &name);
        mGpu.Set(GpuName::Query, name);
    }
    glBeginQuery(GL_SAMPLES_PASSED, name);
    mOpen = true;
    mPending = false;
    mSamples = 0;
    return true;
}

void OcclusionQuery::End()
{
    if (!mOpen)
    {
        return;
    }
    mOpen = false;
    Renderer* renderer = Renderer::Get();
    if (renderer && mGpu.Get())
    {
        glEndQuery(GL_SAMPLES_PASSED);
        renderer->SetQueryOpen(false);
        mPending = true;
    }
}

bool OcclusionQuery::IsReady()
{
    if (!mPending || !mGpu.Get() || !Renderer::Get())
    {
        return !mOpen;
    }
    GLuint ready = 0;
    glGetQueryObjectuiv(mGpu.Get(), GL_QUERY_RESULT_AVAILABLE, &ready);
    return ready != 0;
}

uint32_t OcclusionQuery::GetSamples()
{
    if (mPending && mGpu.Get() && Renderer::Get())
    {
        glGetQueryObjectuiv(mGpu.Get(), GL_QUERY_RESULT, &mSamples);
    }
    mPending = false;
    return mSamples;
}
}

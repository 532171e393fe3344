#include "ui/MovieImp.h"

#include "kits/fault/Fault.h"

RenderProxyImp::MovieImp::MovieImp(const char* name)
{
    ra::MovieManager* manager = ra::MovieManager::Instance();
    if (const ra::Movie* movie = manager ? manager->CreateMovie(name) : nullptr)
    {
        mId = movie->GetId();
    }
    else
    {
        dbTracef("MOV -- Movie does not exist %s", name ? name : "");
    }
}

RenderProxyImp::MovieImp::~MovieImp()
{
    if (ra::MovieManager* manager = ra::MovieManager::Instance())
    {
        manager->ReleaseMovie(mId);
    }
}

ra::Movie* RenderProxyImp::MovieImp::GetMovie() const
{
    const ra::MovieManager* manager = ra::MovieManager::Instance();
    return manager ? manager->GetMovie(mId) : nullptr;
}

bool RenderProxyImp::MovieImp::Play()
{
    ra::Movie* movie = GetMovie();
    return movie && movie->Play();
}

bool RenderProxyImp::MovieImp::Stop()
{
    ra::Movie* movie = GetMovie();
    return movie && movie->Stop();
}

bool RenderProxyImp::MovieImp::Pause()
{
    ra::Movie* movie = GetMovie();
    return movie && movie->Pause();
}

bool RenderProxyImp::MovieImp::Resume()
{
    ra::Movie* movie = GetMovie();
    return movie && movie->Resume();
}

void RenderProxyImp::MovieImp::SeekFraction(float fraction)
{
    if (ra::Movie* movie = GetMovie())
    {
        movie->PlayFrom(movie->GetDuration() * fraction);
    }
}

float RenderProxyImp::MovieImp::GetTime()
{
    const ra::Movie* movie = GetMovie();
    return movie ? movie->GetTime() : 0;
}

void RenderProxyImp::MovieImp::SetAlpha(float alpha)
{
    if (ra::Movie* movie = GetMovie())
    {
        movie->SetAlpha(alpha);
    }
}

bool RenderProxyImp::MovieImp::Update(float seconds)
{
    ra::Movie* movie = GetMovie();
    return movie && movie->Update(seconds);
}

bool RenderProxyImp::MovieImp::IsFinished()
{
    const ra::Movie* movie = GetMovie();
    return movie && movie->IsFinished();
}

bool RenderProxyImp::MovieImp::IsValid()
{
    return GetMovie() != nullptr;
}

void RenderProxyImp::MovieImp::Render()
{
    if (ra::Movie* movie = GetMovie())
    {
        movie->Render();
    }
}

void RenderProxyImp::MovieImp::SetRect(const MathPrim::Rect2f& clip, float depth)
{
    if (ra::Movie* movie = GetMovie())
    {
        movie->SetRect(clip, depth);
    }
}

#pragma once

#include "ui/Movie.h"
#include "ui/RenderProxyImp.h"

/// The widget library's hold on a movie. Without one, or when the manager is gone, it answers false or 0.
class RenderProxyImp::MovieImp : public RenderProxy::RPMovie
{
public:
    explicit MovieImp(const char* name);
    ~MovieImp() override;

    bool Play() override;
    bool Stop() override;
    bool Pause() override;
    bool Resume() override;
    void SeekFraction(float) override;
    float GetTime() override;
    void SetAlpha(float) override;
    bool Update(float seconds) override;
    bool IsFinished() override;
    bool IsValid() override;
    void Render() override;
    void SetRect(const MathPrim::Rect2f& clip, float depth) override;

private:
    ra::Movie* GetMovie() const;

    uint32_t mId = 0; // 0: none
};

#include "nis/streams/TwoPop.h"

#include "kits/fault/Fault.h"
#include "scene/ScreenFade.h"

TwoPop::TwoPop(NIS::ScreenFadeHolder& screen) : mScreen(screen)
{
    constexpr const char* name = "dev/440hz";
    if (auto* pool = tonekit::Singleton<tonekit::ContainerPool>::instance())
    {
        tonekit::precache(name);
        mTone = pool->get(name);
        if (!mTone)
        {
            dbTimeStampedTracefAux("TwoPop sound file '%s' not loaded", name);
        }
    }
}

bool TwoPop::Start()
{
    constexpr MathPrim::PackedColour flash = 0x50FF00FF;
    if (!mTone)
    {
        dbTimeStampedTracefAux("TwoPop not started because the sound was not loaded.");
        return false;
    }
    mTone->play();
    if (ScreenFade* screen = mScreen.GetScreenFade(); screen && !mColourBefore)
    {
        const float* colour = screen->layers[ScreenFade::SyncLayer].current;
        mColourBefore = MathPrim::Colour::FromFloats(colour[0], colour[1], colour[2], colour[3]);
        screen->SetColour(flash, ScreenFade::SyncLayer, 0);
    }
    return true;
}

void TwoPop::Stop()
{
    if (ScreenFade* screen = mScreen.GetScreenFade(); screen && mColourBefore)
    {
        screen->SetColour(*mColourBefore, ScreenFade::SyncLayer, 0);
    }
    mColourBefore.reset();
    if (mTone)
    {
        mTone->stop();
    }
}

#include <algorithm>
#include <sstream>

#include "app/GameApp.h"
#include "app/ImeDrawing.h"
#include "app/console/Console.h"
#include "app/console/LuaWatcher.h"
#include "fx/FXManager.h"
#include "kits/core/DebugRender.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/ScreenManager.h"
#include "kits/tone/Tone.h"
#include "kits/vault/FilePath.h"
#include "kits/world/World.h"
#include "match/GameVis.h"
#include "match/PerformanceRecorder.h"
#include "net/core/NetworkManager.h"
#include "net/features/MessageInterface.h"
#include "renderanim/texture/Screenshot.h"
#include "scene/GameView.h"
#include "scene/WorldScene.h"

bool GameApp::Update()
{
    FrameStatistics& statistics = *mData->statistics;
    statistics.BeginFrame();
    if (Plat::Window::ShutdownRequested())
    {
        Quit(0);
    }
    FilePath::FlushNotifications();
    const bool isActive = IsFrameActive();
    const float frameTime = std::min(mData->timer.GetDeltaTime(), MaxFrameTime);
    const float gameDelta = GetGameDelta(frameTime);

    ProcessTransition();
    UpdateDebugTools(isActive);
    mData->keyboardIdleTime += frameTime;
    mData->mouseIdleTime += frameTime;
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    if (isActive)
    {
        screens.DoInput();
    }

    FrameStatistics::Sections sections;
    int simulationFrames = 0;
    if (mData->state == GameAppData::InFrontEnd)
    {
        mData->frontEndScreen = true;
        mData->frontEnd->Update(isActive, gameDelta);
    }
    else if (mData->state == GameAppData::InMatch)
    {
        mData->frontEndScreen = false;
        simulationFrames = UpdateMatch(isActive, gameDelta, sections);
    }
    sections.screens = statistics.Time([&] {
        if (mData->renderUi)
        {
            screens.Update(gameDelta);
        }
    });
    UpdateNetwork(frameTime);

    if (isActive)
    {
        sections.rendering = statistics.Time([&] { RenderFrame(frameTime); });
        mData->renderedFrames += mData->renderUi;
        statistics.SubmitRendering(sections);
        if (FXManager* effects = FXManager::Instance())
        {
            effects->ReportStats();
        }
    }
    else
    {
        CheckDeviceWhileInactive();
    }
    UpdateSound(frameTime);
    statistics.EndFrame(gameDelta);
    if (IsMatchRunning())
    {
        statistics.SubmitSimulation(mData->gameObj->GetWorld()->GetTickCount());
        mData->gameObj->GetPerformanceRecorder().AddFrame(uint32_t(simulationFrames),
                                                          float(sections.GetDisplayTime()), gameDelta);
    }
    if (std::exchange(mIsFirstFrame, false))
    {
        dbTimeStampedTracefAux("APP -- First frame after %.0f ms", mSinceStart.PeekDeltaTime() * 1000);
    }
    mData->lastFrameActive = isActive;
    mData->firstFrameAfterLoad = false;
    return mData->keepRunning;
}

void GameApp::UpdateNetwork(float frameTime)
{
    Net::NetworkManager& network = *Net::NetworkManager::Get();
    network.Update();
    const Net::MessageInterface::Counters& messages = network.GetMessageInterface()->GetCounters();
    mData->netStats->Update(frameTime, {messages.bytesSent, messages.bytesReceived, messages.messagesSent,
                                        messages.messagesReceived});
}

int GameApp::UpdateMatch(bool isActive, float seconds, FrameStatistics::Sections& sections)
{
    FrameStatistics& statistics = *mData->statistics;
    GameObj& match = *mData->gameObj;
    GameVis* visuals = match.GetVis(); // null when no match could be started
    if (visuals)
    {
        visuals->PreUpdate();
    }
    int simulationFrames = 0;
    sections.game = statistics.Time([&] { simulationFrames = match.Update(isActive, seconds); });
    if (visuals && isActive)
    {
        sections.visuals = statistics.Time([&] { visuals->Update(mData->renderWorld, seconds); });
    }
    return simulationFrames;
}

bool GameApp::IsFrameActive() const
{
    const sp::Device* device = sp::Device::Instance();
    return (Plat::Window::IsActive() || mData->forceActive) && device && device->IsReady();
}

void GameApp::SetFrameTimeSource(std::unique_ptr<AppTimer> timer)
{
    mData->frameTimeSource = std::move(timer);
}

float GameApp::GetGameDelta(float frameTime) const
{
    if (mData->fixedFrameRate > 0)
    {
        return 1 / mData->fixedFrameRate;
    }
    float seconds = frameTime;
    if (mData->frameTimeSource)
    {
        mData->frameTimeSource->GetFrameTime(seconds);
    }
    return seconds;
}

void GameApp::UpdateDebugTools(bool isActive)
{
    if (Console* console = Console::Get())
    {
        console->GetTimers().Update();
    }
    if (LuaWatcher* watcher = LuaWatcher::Get(); watcher && isActive)
    {
        watcher->Update();
    }
    if (mData->showPerformance && IsMatchRunning())
    {
        DrawPerformance();
    }
}

void GameApp::DrawPerformance() const
{
    constexpr float left = 0.01f, lineHeight = 0.025f;
    constexpr MathPrim::PackedColour white = 0xFFFFFFFF;
    std::istringstream summary(mData->gameObj->GetPerformanceRecorder().GetSummary());
    std::string line;
    for (float y = lineHeight; std::getline(summary, line); y += lineHeight)
    {
        DebugRender::Draw(DebugRender::Text2D{left, y, line.c_str(), white}, DebugRender::GlobalFrame);
    }
}

void GameApp::UpdateSound(float frameTime)
{
    if (tonekit::initialized())
    {
        tonekit::enableExInfo(false);
        tonekit::update(frameTime);
        mData->statistics->SubmitSound();
    }
}

bool GameApp::IsMatchRunning() const
{
    return mData->state == GameAppData::InMatch && mData->gameObj->IsRunning() &&
           mData->gameObj->GetStatus() == GameObj::Playing;
}

void GameApp::RenderFrame(float frameTime)
{
    sp::Device& device = *sp::Device::Instance();
    const bool isMatchRunning = IsMatchRunning();
    if (isMatchRunning)
    {
        ApplyPendingDeviceReset();
    }
    if (!device.BeginFrame())
    {
        return;
    }
    if (mData->frontEndScreen)
    {
        constexpr MathPrim::PackedColour black = 0xFF000000;
        device.Clear(sp::ClearAll, black, 1, 0);
    }
    if (mData->renderUi)
    {
        UI::ScreenManager::i()->Draw(frameTime);
        ImeDrawing::Render();
    }
    if (Console* console = Console::Get(); console && console->IsVisible())
    {
        console->Draw(frameTime);
    }
    GameVis* visuals = isMatchRunning ? mData->gameObj->GetVis() : nullptr;
    const GameView* view = visuals ? visuals->GetView() : nullptr;
    if (const WorldScene* world = view ? view->GetWorldScene() : nullptr)
    {
        world->DisplayDebugDrawing();
    }
    else
    {
        DebugRender::Display();
    }
    StatGraph::Update();
    RenderStats::Instance()->UpdateAndDraw(frameTime);

    mIsDeviceResetPending = device.EndFrame();
    if (mIsDeviceResetPending && device.Reset(!isMatchRunning))
    {
        mIsDeviceResetPending = false;
    }
}

/// An empty frame, so that a device that was lost comes back before the player does.
void GameApp::CheckDeviceWhileInactive()
{
    sp::Device* device = sp::Device::Instance();
    if (device && device->BeginFrame())
    {
        mIsDeviceResetPending = device->EndFrame();
        ApplyPendingDeviceReset();
    }
}

void GameApp::ApplyPendingDeviceReset()
{
    sp::Device* device = sp::Device::Instance();
    if (mIsDeviceResetPending && device && device->Reset(true))
    {
        mIsDeviceResetPending = false;
    }
}

bool GameApp::OnInput(const Plat::InputEvent& event, bool taken)
{
    constexpr int keyboard = 1;
    (event.device == keyboard ? mData->keyboardIdleTime : mData->mouseIdleTime) = 0;
    mData->hasPlayerActed |= event.type == Plat::InputEvent::Press;

    if (event.key == Plat::Key_F4 && Plat::Input::IsKeyPressed(Plat::Key_Alt))
    {
        if (mData->state == GameAppData::InFrontEnd)
        {
            mData->frontEnd->Quit();
            return true;
        }
        if (mData->state == GameAppData::InMatch)
        {
            mData->gameObj->LeaveGame(GameObj::QuitProgram);
            return true;
        }
    }
    if (Console* console = Console::Get(); console && console->HandleInput(event, taken))
    {
        return true;
    }
    if (event.type == Plat::InputEvent::Release && event.key == Plat::Key_PrintScreen)
    {
        ra::GrabScreenshot(nullptr);
        return true;
    }
    return false;
}

/// While the console is open no screen gets the keyboard.
void GameApp::OnConsoleShown(bool isShown)
{
    UI::ScreenManager::i()->SetTopMost(!isShown);
}

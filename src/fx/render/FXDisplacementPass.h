#pragma once

#include <memory>
#include <vector>

#include "kits/core/Inv.h"

class FXRender;
class FXShader;
struct FXFragment;

namespace MathPrim
{
class Camera;
}

namespace sp
{
class Texture;
}

/// Draws hot air after the world, by bending a copy of the frame. Main thread.
class FXDisplacementPass
{
public:
    /// Something that bends the frame.
    class Item
    {
    public:
        virtual FXShader* GetShader() const = 0; // may be null

        /// In screen space.
        virtual void Draw(FXRender& renderer, const FXFragment& texture,
                          const MathPrim::Camera& camera) const = 0;

    protected:
        Item() = default;
        Item(const Item&) = delete;
        Item& operator=(const Item&) = delete;
        ~Item(); // leaves the queue

    private:
        friend class FXDisplacementPass;

        int mPlace = -1; // in the queue
    };

    static void Create();
    static void Destroy();
    static FXDisplacementPass* Instance() { return sInstance; } // may be null

    /// Below 2 nothing is drawn.
    void SetFidelity(int fidelity) { mFidelity = fidelity; }

    /// The air flickers by the time of the world and stands still with it.
    void Advance(float seconds);

    /// For the next Render. Twice is once.
    void Queue(Item& item);

    /// All that was queued, with the shader of the first.
    void Render(const MathPrim::Camera& camera);

private:
    FXDisplacementPass();
    ~FXDisplacementPass();

    void DrawQueue(FXRender& renderer, const MathPrim::Camera& camera);
    void CopyScreen();
    void EmptyQueue();

    static inline FXDisplacementPass* sInstance = nullptr;

    std::vector<Item*> mQueue; // null: went meanwhile
    Inv::ResourceRef mNoise;
    std::unique_ptr<sp::Texture> mScreenCopy;
    bool mIsAllowed;
    int mFidelity = 3;
    float mNoiseFrame = 0; // of the shader, from 0 on
};

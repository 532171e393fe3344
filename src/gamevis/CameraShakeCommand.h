#pragma once

#include "dca/CommandDatabase.h"

class CameraMan;

/// "camshake": an action shakes the player's camera.
class CameraShakeCommand final : public dca::CommandFunction
{
public:
    static constexpr const char* Name = "camshake";

    explicit CameraShakeCommand(CameraMan& camera) : mCamera(camera) {}

    unsigned GetParameterCount() const override { return 2; }
    const char* GetParameterName(unsigned index) const override
    {
        return index == 0 ? "strength" : "duration";
    }
    void Execute(const dca::CommandParameters& parameters, float lateness, dca::Context*,
                 dca::Data*) override;

private:
    CameraMan& mCamera;
};

#pragma once

#include "kits/pack/HostInterfaces.h"

/// Lets the mod switch commands off and ask what a model understands. Main thread.
class GameEngineDCAInterface final : public DCAInterface
{
public:
    /// Unknown commands are passed over.
    void SetCommandDisabled(const char* command, bool isDisabled) override;

    // Both append. False, and nothing is appended, when there is no such blueprint or it has no model.
    bool GetModelStates(const char* blueprint, std::vector<State>& out) override;
    bool GetModelVariables(const char* blueprint, std::vector<Variable>& out) override;

    /// Effects, sounds and explosions.
    void SetEngineCommandsDisabled(bool areDisabled) override;
};

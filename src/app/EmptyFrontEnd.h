#pragma once

#include "app/FrontEnd.h"

/// Starts the services that the menus need and shows nothing.
class EmptyFrontEnd final : public FrontEnd
{
public:
    bool Begin(int startType, const void* data) override;
    void End(bool forMatch) override;
    void Update(bool isActive, float seconds) override;
    void Quit() override;
};

class EmptyFrontEndFactory final : public FrontEndFactory
{
public:
    std::unique_ptr<FrontEnd> Create() override { return std::make_unique<EmptyFrontEnd>(); }
};

#pragma once

#include <memory>

#include "net/online/ServiceLayer.h"
#include "net/online/protocols/QuazalInitializer.h"

namespace Net
{

/// The services of all features, with the online service behind them.
class QuazalService final : public ServiceLayer
{
public:
    static std::unique_ptr<ServiceLayer> CreateServices();

private:
    QuazalService() = default;

    QuazalInitializer mInitializer;
};

}

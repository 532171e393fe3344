#pragma once

#include <cstdint>

#include "kits/calc/Observable.h"

namespace GamePhy
{
class SystemSpecObserver : public ast::Observer<SystemSpecObserver>
{
public:
    virtual void OnSystemSpecChanged(uint32_t spec) = 0;
};

/// The quality of the physics: an index of Phy::GlobalDataStore::specs, where 0 is none.
class SystemSpecManager final : public ast::Observable<SystemSpecObserver>
{
public:
    static SystemSpecManager& Get();

    /// The observers hear of it even when it is the same. One that is unknown is warned of.
    void SetSystemSpec(uint32_t spec);
    uint32_t GetSystemSpec() const { return mSpec; }

private:
    uint32_t mSpec = 2;
};
}

// A frame of the view manager over a large battle: moving units, a third of them in sight.

#include <benchmark/benchmark.h>

#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
class Unit : public Viz::Object
{
public:
    explicit Unit(int index) : Object(index)
    {
        const auto place = float(index);
        box = {{float(int(place * 37) % 240 - 120), 0, float(int(place * 53) % 240 - 120)}, {}};
        box.max = {box.min.x + 1, 2, box.min.z + 1};
    }
    void Init() override
    {
        Viz::Record& record = Viz::Manager::Get()->GetRecord(index);
        record.renderMask = Viz::Record::InWorld;
        record.latent = true;
        record.depth = 0;
    }
    void Update(float seconds) override
    {
        box.min.x += seconds;
        box.max.x += seconds;
        Viz::Manager::Get()->SetObjectBounds(this, box);
    }
};

class UnitFactory : public Viz::Factory
{
public:
    Viz::Object* CreateObject(const char*, int index, int, const Math::Matrix43f&) override
    {
        return new Unit(index);
    }
    void DestroyObject(Viz::Object* object) override { delete object; }
};

void Traverse(benchmark::State& state)
{
    Viz::Manager::Create();
    Viz::Manager& manager = *Viz::Manager::Get();
    manager.RegisterFactory(new UnitFactory, "units");
    Viz::View view;
    for (int i = 0; i < state.range(0); ++i)
    {
        manager.CreateObject("units\\a", Math::Identity43);
    }
    for (auto _ : state)
    {
        manager.Traverse(0.00001f);
    }
    state.counters["seen"] = double(view.GetVisibleObjects().size());
    Viz::Manager::Destroy();
}
BENCHMARK(Traverse)->Arg(300)->Arg(3000)->Unit(benchmark::kMicrosecond);
}

#include "viz/Factory.h"

#include "kits/fault/Fault.h"

namespace Viz
{
Factory::~Factory() = default;

Object* Factory::CloneObject(Object&, int, int)
{
    dbTracef("Viz::Factory::CloneObject called. Method not implemented for Viz::Factory type!");
    return nullptr;
}

Object* Factory::CloneObject(Object&, int)
{
    dbTracef("Viz::Factory::CloneObject called. Method not implemented for Viz::Factory type!");
    return nullptr;
}

uint32_t Factory::GetChunkId() const
{
    return 0;
}

Object* Factory::LoadObject(Chunky&, int)
{
    return nullptr;
}

void Factory::SaveObject(Chunky&, Object&) {}

bool Factory::IsSaved() const
{
    return false;
}

void Factory::Preload(const char*) {}

bool Factory::GetBlueprintName(Object&, std::string&) const
{
    return false;
}

IntersectionFilter::~IntersectionFilter() = default;
}

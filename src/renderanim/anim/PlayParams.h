#pragma once
#include "renderanim/anim/Anim.h"
#include <cstdint>
namespace ra
{
struct PlayParams
{
    Inv::ResourceRef anim;
    Dictionary::Key name;
    int32_t mode = 2; /* 0 once 1 clamp 2 loop */
    float start = 0, end = 1, weight = 1, floor = 0, rate = 1;
    int32_t variableMode = 0; /* 1 time 2 rate 3 weight */
    dca::Key variable;
    float offset = 0, scale = 1;
};
}

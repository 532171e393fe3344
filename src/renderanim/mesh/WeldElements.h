#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <vector>

namespace ra
{
/// Keeps one of the elements that are equal bit for bit, in the order of their bytes. `remap` tells where
/// each went. The elements have no padding.
template<class T> void WeldElements(std::vector<T>& elements, std::vector<uint32_t>& remap)
{
    const auto compare = [](const T& a, const T& b) { return std::memcmp(&a, &b, sizeof(T)); };
    std::vector<uint32_t> order(elements.size());
    std::iota(order.begin(), order.end(), 0u);
    std::sort(order.begin(), order.end(),
              [&](uint32_t a, uint32_t b) { return compare(elements[a], elements[b]) < 0; });

    std::vector<T> welded;
    remap.assign(elements.size(), 0);
    for (const uint32_t index : order)
    {
        if (welded.empty() || compare(welded.back(), elements[index]) != 0)
        {
            welded.push_back(elements[index]);
        }
        remap[index] = uint32_t(welded.size() - 1);
    }
    elements = std::move(welded);
}
}

#include "kits/calc/BSpline.h"

#include <algorithm>

uint32_t BSpline::SetUniformKnots(uint32_t controlPoints)
{
    *this = BSpline();
    mControlPoints = controlPoints;
    return controlPoints + Degree + 1;
}

float BSpline::GetKnot(uint32_t index) const
{
    if (index <= Degree)
    {
        return 0;
    }
    if (index >= mControlPoints)
    {
        return 1;
    }
    return 1.0f / float(mControlPoints - Degree) * float(index - Degree);
}

uint32_t BSpline::FindSpan(float& t) const
{
    // not-a-number counts as the start
    t = t > 0 ? std::min(t, 1.0f) : 0;
    const uint32_t spans = mControlPoints - Degree;
    return Degree + std::min(uint32_t(t * float(spans)), spans - 1);
}

bool BSpline::EvaluateBasis(float& t, int derivatives, uint32_t& first, uint32_t& last)
{
    if (mControlPoints <= Degree)
    {
        return false;
    }
    derivatives = std::clamp(derivatives, 0, int(Degree));
    last = FindSpan(t);
    first = last - Degree;
    mFirst = first;

    // Cox and de Boor: each degree's weights from those of the degree below. Column k belongs to point first
    // + k.
    float weights[Degree + 1][Degree + 2] = {};
    weights[0][Degree] = 1;
    for (uint32_t degree = 1; degree <= Degree; ++degree)
    {
        for (uint32_t k = Degree - degree; k <= Degree; ++k)
        {
            const uint32_t knot = first + k;
            const float from = GetKnot(knot), to = GetKnot(knot + degree + 1);
            // without width where the weight that it multiplies is 0
            const float rise = GetKnot(knot + degree) - from, fall = to - GetKnot(knot + 1);
            const float up = k > Degree - degree && rise > 0 ? 1 / rise : 0;
            const float down = k < Degree && fall > 0 ? 1 / fall : 0;
            for (int order = derivatives; order >= 0; --order)
            {
                float* const row = weights[order];
                const float factor = float(order);
                const float* const below = weights[order > 0 ? order - 1 : 0];
                row[k] = up * ((t - from) * row[k] + factor * below[k]) +
                         down * ((to - t) * row[k + 1] - factor * below[k + 1]);
            }
        }
    }
    for (int order = 0; order <= int(Degree); ++order)
    {
        std::copy_n(weights[order], Degree + 1, mWeights[order]);
    }
    return true;
}

float BSpline::GetDerivative(int order, uint32_t point) const
{
    const bool hasWeight = order >= 0 && order <= int(Degree) && point - mFirst <= Degree;
    return hasWeight ? mWeights[order][point - mFirst] : 0;
}

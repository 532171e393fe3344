#include "kits/calc/NearestName.h"

#include <algorithm>
#include <vector>

#include "kits/calc/Text.h"

namespace
{
constexpr size_t LongestName = 200;

/// Letters that are missing, too many or wrong, and neighbours that have changed places.
size_t CountErrors(std::string_view a, std::string_view b)
{
    std::vector<size_t> before(b.size() + 1), last(b.size() + 1), row(b.size() + 1);
    for (size_t j = 0; j <= b.size(); ++j)
    {
        last[j] = j;
    }
    for (size_t i = 1; i <= a.size(); ++i)
    {
        row[0] = i;
        for (size_t j = 1; j <= b.size(); ++j)
        {
            row[j] = std::min({last[j] + 1, row[j - 1] + 1, last[j - 1] + (a[i - 1] != b[j - 1])});
            if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1])
            {
                row[j] = std::min(row[j], before[j - 2] + 1);
            }
        }
        before.swap(last);
        last.swap(row);
    }
    return last[b.size()];
}
}

NearestName::NearestName(std::string_view misspelt)
    : mMisspelt(ToLowerAscii(misspelt.substr(0, LongestName))), mErrors(mMisspelt.size() < 5 ? 2 : 3)
{}

void NearestName::Offer(std::string_view name)
{
    const std::string lower = ToLowerAscii(name.substr(0, LongestName));
    // "rifle" for "weapon\rifle"
    const bool lacksFolder = lower.ends_with("\\" + mMisspelt) || lower.ends_with("/" + mMisspelt);
    const size_t lengths =
        std::max(lower.size(), mMisspelt.size()) - std::min(lower.size(), mMisspelt.size());
    if (!lacksFolder && lengths >= mErrors)
    {
        return;
    }
    const size_t errors = lacksFolder ? 1 : CountErrors(mMisspelt, lower);
    if (errors < mErrors)
    {
        mErrors = errors;
        mNearest = name;
    }
}

std::string NearestName::Ask() const
{
    return mNearest.empty() ? "" : ", is it '" + mNearest + "'?";
}

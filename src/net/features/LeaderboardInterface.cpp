#include "net/features/LeaderboardInterface.h"

#include <iterator>

namespace Net
{

const char* GetStatisticName(Statistic statistic)
{
    static constexpr const char* names[] = {"wins", "loses", "streak", "drops", "rating"};
    const auto index = size_t(statistic);
    return index < std::size(names) ? names[index] : "none";
}

}

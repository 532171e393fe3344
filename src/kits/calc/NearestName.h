#pragma once

#include <cstddef>
#include <string>
#include <string_view>

/// Finds what somebody meant who wrote a name that doesn't exist.
class NearestName
{
public:
    explicit NearestName(std::string_view misspelt);

    /// A name that does exist. The first of equally near ones is kept.
    void Offer(std::string_view name);

    /// ", is it 'health'?" to end a message with; empty when all names are too different.
    std::string Ask() const;

private:
    std::string mMisspelt, mNearest;
    size_t mErrors; // of the nearest one
};

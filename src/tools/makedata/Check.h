#pragma once

#include <string>
#include <vector>

/// Collects what is missing. Every check is one function in the table of Check.cpp; the tool fails when
/// anything was reported.
class MissingList
{
public:
    /// "<what> is missing, named by <by>", once.
    void Add(const std::string& what, const std::string& by);

    /// Reports the file unless "Data:" has it.
    void ExpectFile(const std::string& path, const std::string& by);

    /// Reports a texture that the program would not find. Names without alias lie in "Data:Art/UI/".
    void ExpectTexture(const std::string& name, const std::string& by);

    const std::vector<std::string>& GetLines() const { return mLines; }

private:
    std::vector<std::string> mLines;
};

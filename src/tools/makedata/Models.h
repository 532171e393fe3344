#pragma once

#include <string>
#include <vector>

inline constexpr const char* RecipeFolder = "Data:Art\\Recipes";

/// Models can be written and loaded while this lives.
class ModelLibrary
{
public:
    ModelLibrary();
    ~ModelLibrary();
    ModelLibrary(const ModelLibrary&) = delete;

    /// Throws std::runtime_error with the first warning about art, if there has been one.
    void RefuseWarnings() const;

private:
    std::vector<std::string> mWarnings;
};

#pragma once

#include <set>
#include <string>

/// Tells what is missing. Every check is one function in the table of Check.cpp; the tool fails when anything
/// was reported or the program warned of something.
class MissingList
{
public:
    /// "<what> is missing, named by <by>", once.
    void Add(const std::string& what, const std::string& by);

    /// Any other line, once.
    void AddFault(const std::string& line);

    /// Reports the file unless "Data:" has it.
    void ExpectFile(const std::string& path, const std::string& by);

    /// Reports a texture that the program would not find. Names without alias lie in "Data:Art/UI/".
    void ExpectTexture(const std::string& name, const std::string& by);

    /// Below "Data:Art/Models/": one thing of several models, or a single one.
    void ExpectModel(const std::string& name, const std::string& by);

    /// A description or a plain file will do.
    void ExpectSound(const std::string& name, const std::string& by);

    void ExpectAction(const std::string& name, const std::string& by);
    void ExpectEffect(const std::string& name, const std::string& by);

private:
    void ExpectAmong(const std::string& kind, const std::string& name, const std::string& folder,
                     const std::string& extension, const std::string& by);

    std::set<std::string> mLines;
};

// The checks of texts. One with a wrong syntax keeps others from being read.

void CheckSyntax(MissingList&);
void CheckScripts(MissingList&);
void CheckTexts(MissingList&);
void CheckTextNumbers(MissingList&);

// The checks of files that the program reads when it starts, when a match begins or when a model is seen.

void CheckSettings(MissingList&);
void CheckSounds(MissingList&);
void CheckMovies(MissingList&);
void CheckPictures(MissingList&);
void CheckBlueprints(MissingList&);

// The checks of what the tool has made.

void CheckEffects(MissingList&);
void CheckModels(MissingList&);
void CheckCinematics(MissingList&);

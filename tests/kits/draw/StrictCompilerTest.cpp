/*
 * Writes the vertex and fragment stage of each shader, in each combination of its option words, to
 * a temporary folder and has glslangValidator compile the lot. The option words are found in the
 * preprocessor lines of the shader's own code, and each combination becomes a block of #define
 * lines and a part of the file name. The compilers run in parallel and leave logs, which are
 * merged by message, so that a fault shared by many variants is reported once with its count.
 */
#include "TestScreen.h"

#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <thread>

#include "kits/draw/ShaderDatabase.h"
#include "tests/kits/vault/TempFolder.h"

namespace
{
/// The words of the preprocessor's lines.
std::set<std::string> ListTestedWords(const std::string& code)
{
    std::set<std::string> words;
    std::istringstream lines(code);
    for (std::string line; std::getline(lines, line);)
    {
        std::string word;
        // A word is stored only when a character outside it follows, so the added space saves the
        // last one: without it "#ifdef layers_2" would yield "ifdef" alone.
        for (const char c : line.starts_with('#') ? line + ' ' : "")
        {
            if (std::isalnum(c) || c == '_')
            {
                word += c;
            }
            else if (!word.empty())
            {
                words.insert(std::exchange(word, {}));
            }
        }
    }
    return words;
}

/// Each combination of what the options of a shader can define. Numbered options, as layers_1 and layers_2,
/// exclude each other.
std::vector<std::vector<std::string>> ListVariants(const sp::ShaderSource& source, const std::string& code)
{
    const std::set<std::string> tested = ListTestedWords(code);
    std::map<std::string, std::vector<std::string>> choices;
    for (const sp::ShaderSource::Option& option : source.options)
    {
        // Options that differ only in their final digits share a family: tex0 and tex1 both give
        // "tex", so tex0_a and tex1_a land in one list and never meet in a variant.
        const std::string family = option.define.substr(0, option.define.find_last_not_of("0123456789") + 1);
        std::ranges::copy_if(tested, std::back_inserter(choices[family]),
                             [&](const std::string& word) { return word.starts_with(option.define + "_"); });
    }
    std::vector<std::vector<std::string>> variants = {{}};
    for (const auto& [family, words] : choices)
    {
        // The count is taken before the list grows, so a variant gets at most one word of this
        // family, and the old entries stay as the case without it. Families of two and one words
        // give 1, then 3, then 6 variants.
        for (size_t i = 0, count = variants.size(); i < count; ++i)
        {
            for (const std::string& word : words)
            {
                variants.push_back(variants[i]);
                variants.back().push_back(word);
            }
        }
    }
    return variants;
}
}

class StrictCompilerTest : public TestScreen
{
protected:
    void SetUp() override { Start(true); }
};

/// Every driver forgives other faults. The reference compiler forgives none.
TEST_F(StrictCompilerTest, TakesEveryVariantOfEveryShader)
{
    const sp::ShaderDatabase& shaders = sp::ShaderDatabase::Instance();
    const TempFolder folder;
    std::string list;
    for (const std::string& name : shaders.GetShaderNames())
    {
        const sp::ShaderSource& source = *shaders.Find(name);
        for (const std::vector<std::string>& words :
             ListVariants(source, shaders.MakeStage(source, "", true)))
        {
            std::string defines, file = name;
            for (const std::string& word : words)
            {
                defines += "#define " + word + "\n";
                file += "+" + word;
            }
            folder.Write(file + ".vert", shaders.MakeStage(source, defines, true));
            folder.Write(file + ".frag", shaders.MakeStage(source, defines, false));
            // The names are relative because the command changes to the folder first. xargs splits
            // at blanks, so a name must not hold any.
            list += file + ".vert\n" + file + ".frag\n";
        }
    }
    folder.Write("list", list);

    // Many files for each process: to begin takes it longer than a file.
    const std::string command = "cd " + folder.path + " && xargs -a list -n 100 -P " +
                                std::to_string(std::thread::hardware_concurrency()) +
                                " sh -c 'glslangValidator \"$@\" >\"$1.log\" 2>&1' sh";
    // The last "sh" of the command becomes $0, so the file names start at $1 and each batch logs
    // under its first file: 250 files leave three logs.
    const int result = std::system(command.c_str());
    std::map<std::string, std::pair<int, std::string>> complaints; // how often, and where first
    for (const auto& entry : std::filesystem::directory_iterator(folder.path))
    {
        // For an entry that is not a log the stream fails to open, and the loop below ends at
        // once.
        std::ifstream log(entry.path().extension() == ".log" ? entry.path() : "");
        std::string file;
        for (std::string line; std::getline(log, line);)
        {
            if (line.ends_with(".vert") || line.ends_with(".frag"))
            {
                file = line;
            }
            else if (!line.empty() && complaints[line].first++ == 0)
            {
                // The count rises with every repeat, but only the first sighting sets the file.
                complaints[line].second = file;
            }
        }
    }
    for (const auto& [text, where] : complaints)
    {
        ADD_FAILURE() << text << " (" << where.first << " times, first in " << where.second << ")";
    }
    EXPECT_EQ(result, 0) << "glslangValidator is in the package glslang-tools";
}

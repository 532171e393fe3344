#include "tools/makedata/Check.h"

#include <cstdio>

#include "dca/ActionDatabase.h"
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/phrase/Localizer.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "renderanim/image/Image.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/Commands.h"

namespace
{
/// Files without which the program does not start.
void CheckNeededFiles(MissingList& missing)
{
    for (const char* path :
         {"Data:Font/dejavusans.ttf", "Data:Font/dejavusansmono.ttf", "Data:Font/UI.fnt",
          "Data:Art/UI/MissingUI.txq", "Data:UI/AppRestartingForm.lua", "Data:Shaders/simple.glsl"})
    {
        missing.ExpectFile(path, "the program");
    }
}

void CheckFonts(MissingList& missing)
{
    for (const std::string& path : FilePath::FindFiles("Data:Font/*.fnt", false, 2))
    {
        LuaConfig font;
        std::string file;
        if (!LuaConfigSave::LoadLua(font, path) || !font.TableExists("font") || !font.PushTable("font"))
        {
            missing.Add("the table \"font\"", path);
        }
        else if (font.GetString("file", file))
        {
            missing.ExpectFile("Data:Font/" + file, path);
        }
    }
}

void CheckPointers(MissingList& missing)
{
    const std::string list = "Data:Art/Cursor/cursorlist.lua";
    LuaConfig config;
    if (FilePath::GetFileType(list) != FilePlain || !LuaConfigSave::LoadLua(config, list) ||
        !config.TableExists("cursorlist") || !config.PushTable("cursorlist"))
    {
        return missing.Add(list, "the program");
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        std::string name;
        config.PushTable(entry.GetName());
        config.GetString("TGAName", name);
        config.PopTable();
        const std::string path = "Data:Art/Cursor/" + name + ".tga";
        const std::unique_ptr<Image> image = Image::Load(path.c_str(), 0);
        if (!image || image->Width() != 32 || image->Height() != 32)
        {
            missing.Add(path + " of 32 x 32 pixels", list);
        }
    }
}

/// Notes every texture that the screens ask for.
class ScreenTextures : public NullRenderProxy
{
public:
    explicit ScreenTextures(MissingList& missing) : mMissing(missing) {}
    std::string screen;

    Inv::ResourceRef GetTexture(const char* name) override
    {
        mMissing.ExpectTexture(name, screen);
        return {};
    }

private:
    MissingList& mMissing;
};

void CheckScreens(MissingList& missing)
{
    ScreenTextures proxy(missing);
    UI::ScreenManager& manager = *UI::ScreenManager::i();
    manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
    for (const std::string& path : FilePath::FindFiles("Data:UI/*.lua", false, 2))
    {
        fs::PathParts parts;
        fs::SplitPath(path, parts);
        proxy.screen = path;
        if (parts.name == "skin")
        {
            continue;
        }
        if (UI::Screen* screen = manager.LoadScreen(parts.name.c_str()))
        {
            manager.ActivateScreen(screen);
            manager.Draw(0);
            manager.UnloadScreen(screen);
            manager.Flush();
        }
        else
        {
            missing.Add("a screen that can be read", path);
        }
    }
    manager.Shutdown();
}

/// A description or a plain file will do.
void ExpectSound(MissingList& missing, const std::string& name, const std::string& by)
{
    for (const char* extension : {".bsc", ".wav", ".ogg", ".flac"})
    {
        if (FilePath::GetFileType("Data:Sound/" + name + extension) == FilePlain)
        {
            return;
        }
    }
    missing.Add("sound " + name, by);
}

void CheckSounds(MissingList& missing)
{
    const std::string list = "Data:Art/UI/UISound.lua";
    LuaConfig config;
    if (!LuaConfigSave::LoadLua(config, list) || !config.TableExists("sounds") || !config.PushTable("sounds"))
    {
        return missing.Add("the table \"sounds\"", list);
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        std::string name;
        entry.GetString(name);
        ExpectSound(missing, name, list);
    }
}

/// Commands that are not declared are warned about; here the sounds that actions play are looked for.
void CheckActions(MissingList& missing)
{
    if (!dca::CommandBPDatabase::Setup("Data:"))
    {
        return missing.Add("Data:CommandBPDatabase.lua", "the program");
    }
    dca::ActionDatabase::Setup("Data:art\\actions\\");
    for (const dca::Action& action : dca::ActionDatabase::Instance()->GetActions().GetActions())
    {
        for (const dca::Command& command : action.GetCommands())
        {
            if (command.GetName() == "sound_attach")
            {
                ExpectSound(missing, dca::GetString(command.values[0].literal),
                            std::string("the action ") + dca::GetString(action.GetName()));
            }
        }
    }
    dca::ActionDatabase::Destroy();
    dca::CommandBPDatabase::Shutdown();
}

void CheckModels(MissingList& missing)
{
    missing.ExpectFile("Data:Art/Models/MissingMDQ.mdq", "the program");
    missing.ExpectFile("Data:Art/Models/MissingABP.abp", "the program");
    for (const std::string& path : FilePath::FindFiles("Data:Attrib/ebps/*.lua", true, 2))
    {
        LuaConfig config;
        if (!LuaConfigSave::LoadLua(config, path) || !config.PushTable("Bags") ||
            !config.PushTable("EntityExtInfo"))
        {
            continue;
        }
        for (const char* field : {"modelName", "rider"})
        {
            std::string name;
            if (config.GetString(field, name) && !name.empty() &&
                FilePath::GetFileType("Data:Art/Models/" + name + ".abp") != FilePlain)
            {
                missing.ExpectFile("Data:Art/Models/" + name + ".mdq", path);
            }
        }
    }
}

/// "$1234" anywhere in the hand-written files is a text that players see.
void CheckTexts(MissingList& missing)
{
    for (const char* pattern : {"Data:*.lua", "Data:*.info", "Data:*.camp", "Data:*.options", "Data:*.vesk"})
    {
        for (const std::string& path : FilePath::FindFiles(pattern, true, 2))
        {
            const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
            std::string text(stream ? size_t(stream->GetLength()) : 0, ' ');
            text.resize(stream ? stream->Read(text.data(), text.size()) : 0);
            for (size_t at = text.find("\"$"); at != std::string::npos; at = text.find("\"$", at + 1))
            {
                const int id = std::atoi(text.c_str() + at + 2);
                if (id > 0 && !Localizer::HasString(id))
                {
                    missing.Add("text " + std::to_string(id), path);
                }
            }
        }
    }
}

constexpr void (*Checks[])(MissingList&) = {CheckNeededFiles, CheckFonts,   CheckPointers, CheckScreens,
                                            CheckSounds,      CheckActions, CheckModels,   CheckTexts};
}

void MissingList::Add(const std::string& what, const std::string& by)
{
    std::string line = what + " is missing, named by " + by;
    if (std::find(mLines.begin(), mLines.end(), line) == mLines.end())
    {
        mLines.push_back(std::move(line));
    }
}

void MissingList::ExpectFile(const std::string& path, const std::string& by)
{
    if (FilePath::GetFileType(path) != FilePlain)
    {
        Add(path, by);
    }
}

void MissingList::ExpectTexture(const std::string& name, const std::string& by)
{
    if (!name.empty() && !ra::TextureExists((fs::HasAlias(name) ? name : "Data:Art/UI/" + name).c_str()))
    {
        Add("texture " + name, by);
    }
}

void CheckData(Arguments)
{
    MissingList missing;
    for (const auto check : Checks)
    {
        check(missing);
    }
    if (!missing.GetLines().empty())
    {
        std::string text = std::to_string(missing.GetLines().size()) + " things are missing";
        for (const std::string& line : missing.GetLines())
        {
            text += "\n  " + line;
        }
        throw std::runtime_error(text);
    }
    std::puts("nothing is missing");
}

#include "text/FontDB.h"

#include "kits/calc/Text.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "text/FontTypefaceTexture.h"

namespace
{
constexpr int FilesOnly = 2; // what FindFiles looks for
constexpr uint32_t FontChannel = dbChannel("FONT");

/// Typefaces come from the database alone: the warehouse loads none by itself.
class FontTypefaceTypeInfo final : public Inv::ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "Font Typeface"; }
    bool TranslateName(std::string& out, const char*) const override
    {
        out.clear();
        return false;
    }
    Inv::NamedResource* Load(const char*) override { return nullptr; }
};

Inv::ResourceTypeInfo& GetTypefaceType()
{
    static FontTypefaceTypeInfo* info = new FontTypefaceTypeInfo; // resources may be released at the very end
    return *info;
}
}

/// Typefaces have their size from the display height.
class FontDB::ModeChangeCallback final : public sp::Callback
{
public:
    explicit ModeChangeCallback(FontDB& fonts) : mFonts(fonts)
    {
        if (sp::Device* device = sp::Device::Instance())
        {
            for (size_t i = 0; i < std::size(Kinds); ++i)
            {
                mHandles[i] = device->AddCallback(this, Kinds[i]);
            }
        }
    }

    ~ModeChangeCallback() override
    {
        if (sp::Device* device = sp::Device::Instance())
        {
            for (size_t i = std::size(Kinds); i-- > 0;)
            {
                device->RemoveCallback(Kinds[i], mHandles[i]);
            }
        }
    }

    void OnDeviceEvent(int) override { mFonts.ReloadAll(); }

private:
    // Before and after the change reaches the others.
    static constexpr int Kinds[] = {sp::ModeChanging, sp::ModeChanged};

    FontDB& mFonts;
    int mHandles[2] = {};
};

FontDB* FontDB::sInstance = nullptr;

bool FontDB::Create()
{
    if (sInstance)
    {
        return false;
    }
    sInstance = new FontDB;
    return true;
}

void FontDB::Destroy()
{
    delete std::exchange(sInstance, nullptr);
}

FontDB* FontDB::Instance()
{
    return sInstance;
}

FontDB::FontDB() : mCallback(std::make_unique<ModeChangeCallback>(*this))
{
    ResetPixelSize();
}

FontDB::~FontDB()
{
    mCallback.reset();
    DropTypefaces();
}

void FontDB::DropTypefaces()
{
    mTexts.Clear();
    mTypefaces.clear();
    Inv::Warehouse::Flush(GetTypefaceType());
}

void FontDB::SetPixelSize(int width, int height)
{
    mPixelWidth = std::max(width, 1);
    mPixelHeight = std::max(height, 1);
}

void FontDB::ResetPixelSize()
{
    if (const sp::Device* device = sp::Device::Instance())
    {
        SetPixelSize(int(device->GetMode().width), int(device->GetMode().height));
    }
}

FontTypefaceFactory* FontDB::FindFactory(std::string_view type) const
{
    for (const std::unique_ptr<FontTypefaceFactory>& factory : mFactories)
    {
        if (StrEqualNoCase(factory->GetTypeName(), type))
        {
            return factory.get();
        }
    }
    return nullptr;
}

void FontDB::RegisterFactory(std::unique_ptr<FontTypefaceFactory> factory)
{
    if (FindFactory(factory->GetTypeName()))
    {
        dbFatal(__FILE__, __LINE__, "Unable to register FontTypefaceFactory (%s) twice.",
                factory->GetTypeName());
    }
    mFactories.push_back(std::move(factory));
}

bool FontDB::LoadAll()
{
    AssertMainThread();
    const FileSet files = FilePath::FindFiles("Data:Font/*.fnt", false, FilesOnly);
    for (const std::string& path : files)
    {
        LoadFontFile(path.c_str());
    }
    return true;
}

bool FontDB::LoadFontFile(const char* path)
{
    LuaConfig config(path);
    if (!LuaConfigSave::LoadLua(config, path))
    {
        return false; // the error is in the log
    }
    std::string type;
    const bool isFont = config.GetType("font") == LuaConfig::Table && config.PushTable("font");
    FontTypefaceFactory* factory = isFont && config.GetString("type", type) ? FindFactory(type) : nullptr;
    if (!factory)
    {
        return false; // meant for another program, or no description at all
    }
    fs::PathParts parts;
    fs::SplitPath(path, parts);
    std::unique_ptr<FontTypeface> typeface = factory->CreateTypeface(parts.name.c_str(), path, config);
    if (!typeface || !typeface->IsValid())
    {
        dbWarningfAux(FontChannel, "Failed to load font (%s)", path);
        return false;
    }
    if (const Inv::ResourceRef known = FindResource(parts.name))
    {
        dbWarningfAux(FontChannel, "Duplicate typeface definition (%s) found in (%s), original in (%s)",
                      parts.name, path, known.Data<FontTypeface>()->GetSource());
        return false;
    }
    mTypefaces.push_back(Inv::Warehouse::AddResource(typeface.release(), GetTypefaceType()));
    if (mDefaultName.empty())
    {
        mDefaultName = parts.name;
    }
    return true;
}

void FontDB::ReloadAll()
{
    AssertMainThread();
    std::vector<std::string> paths;
    for (const Inv::ResourceRef& typeface : mTypefaces)
    {
        if (const auto* data = typeface.Data<FontTypeface>())
        {
            paths.emplace_back(data->GetSource());
        }
    }
    DropTypefaces();
    ResetPixelSize();
    for (const std::string& path : paths)
    {
        LoadFontFile(path.c_str());
    }
}

Inv::ResourceRef FontDB::FindResource(std::string_view name) const
{
    const std::string wanted(name.empty() ? mDefaultName : name);
    const Inv::ResourceRef found = Inv::Warehouse::FindNamedResource(wanted.c_str(), GetTypefaceType());
    return found.Data<FontTypeface>() ? found : Inv::ResourceRef();
}

FontTypeface* FontDB::FindTypeface(std::string_view name) const
{
    return FindResource(name).Data<FontTypeface>();
}

TextCache::Entry* FontDB::LayOut(std::u16string_view text, const TextLayoutStyle& style)
{
    AssertMainThread();
    const Inv::ResourceRef typeface = FindResource(style.fontName);
    return typeface ? &mTexts.Find(text, style, typeface, mPixelWidth, mPixelHeight) : nullptr;
}

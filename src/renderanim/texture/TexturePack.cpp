#include "renderanim/texture/TexturePack.h"

#include "kits/calc/SkylinePacker.h"
#include "kits/core/Inv.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/vault/Path.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/PackCell.h"
#include "renderanim/texture/TextureBuilder.h"

namespace ra
{
namespace
{
constexpr uint32_t MaxShift = 13; // a texture of the longest side is one texel then

/// The texture as it came from its file, shared by all packs.
class Source : public Inv::NamedResource
{
public:
    std::unique_ptr<sp::Texture> texture;
};

class SourceTypeInfo : public Inv::ResourceTypeInfo
{
    const char* GetTypeName() const override { return "TexturePackFragment"; }
    void PrepareToLoad(const char* name) override { PrefetchTexture(name); }

    Inv::NamedResource* Load(const char* name) override
    {
        try
        {
            if (sp::Texture* texture = LoadTexture(name, LoadAsStored))
            {
                auto* source = new Source;
                source->texture.reset(texture);
                source->SetName(name);
                return source;
            }
        }
        catch (const std::runtime_error& error)
        {
            dbWarningfAux(ArtChannel, "Texture [%s]: %s", name, error.what());
        }
        return nullptr;
    }
};

Inv::ResourceTypeInfo& GetSourceType()
{
    static SourceTypeInfo* info = new SourceTypeInfo; // resources may be released at the very end
    return *info;
}

/// Room on a page, in units of PackCell::Unit texels.
struct Place
{
    int page = -1;
    uint32_t x = 0, y = 0, width = 0, height = 0;
};

struct Fragment
{
    enum State
    {
        Unused,
        Added,  // not loaded yet
        Loaded, // waits for a place
        Placed,
        Hopeless, // broken file, or no page can take it
    };

    std::string path;
    uint32_t uses = 0, priority = 0;
    State state = Unused;
    Inv::ResourceRef source;
    Place place;
    uint32_t width = 0, height = 0; // texels on the page

    sp::Texture* GetSource() const
    {
        const Source* data = source.Data<Source>();
        return data ? data->texture.get() : nullptr;
    }
};
}

struct TexturePack::Imp
{
    struct PageState
    {
        SkylinePacker packer;
        std::vector<Place> freed; // places of removed fragments
        std::unique_ptr<sp::Texture> texture;
    };

    Desc description;
    bool noTextures = Plat::Options::Exist("notextures");
    std::vector<Fragment> fragments;
    std::unordered_map<std::string, int> indices;
    std::vector<PageState> pages;
    std::vector<sp::Texture*> textures;
    uint32_t shift = 0; // mip levels that all fragments have lost
    uint32_t version = 0;
    bool pending = false;

    explicit Imp(const Desc& desc) : description(desc)
    {
        ResetPages();
        AddDefault();
    }

    void ResetPages()
    {
        textures.clear();
        pages.clear();
        shift = 0;
        for (const Page& page : description.pages)
        {
            pages.push_back(
                {SkylinePacker(page.width / PackCell::Unit, page.height / PackCell::Unit), {}, nullptr});
        }
    }

    /// The default texture is the first fragment and has a use of its own, so that it never leaves.
    void AddDefault()
    {
        if (!description.defaultTexture.empty() && Add(description.defaultTexture.c_str(), 0) != 0)
        {
            dbWarningfAux(ArtChannel, "Texture pack [%s] has no default texture", description.name);
        }
    }

    std::string MakeKey(const char* path) const
    {
        std::string key;
        Inv::ResourceTypeInfo& type = GetSourceType();
        return path && *path && type.TranslateName(key, AddDataRoot(path).c_str()) ? key : std::string();
    }

    int Find(const std::string& key) const
    {
        const auto found = indices.find(key);
        return found != indices.end() && fragments[size_t(found->second)].uses > 0 ? found->second : -1;
    }

    int Add(const char* path, uint32_t priority)
    {
        std::string key = MakeKey(path);
        if (!key.empty() && !TextureExists(key.c_str()) && !fs::HasAlias(path) && !description.folder.empty())
        {
            key = MakeKey((description.folder + "\\" + path).c_str());
        }
        if (!TextureExists(key.c_str()))
        {
            return -1;
        }
        const auto [entry, isNew] = indices.try_emplace(key, int(fragments.size()));
        if (isNew)
        {
            fragments.emplace_back().path = key;
        }
        Fragment& fragment = fragments[size_t(entry->second)];
        if (fragment.uses++ == 0)
        {
            fragment.state = Fragment::Added;
            fragment.priority = 0;
            pending = true;
            PrefetchTexture(key.c_str());
        }
        fragment.priority = std::max(fragment.priority, priority);
        return entry->second;
    }

    void Load(Fragment& fragment)
    {
        if (fragment.state == Fragment::Added)
        {
            fragment.source = Inv::Warehouse::GetResource(fragment.path.c_str(), GetSourceType());
            fragment.state = fragment.GetSource() ? Fragment::Loaded : Fragment::Hopeless;
        }
    }

    bool IsDefault(const Fragment& fragment) const
    {
        return !description.defaultTexture.empty() && &fragment == fragments.data();
    }

    /// The fragment that answers for an index; null when nothing does.
    Fragment* Resolve(int index, bool place)
    {
        for (const int candidate : {noTextures ? -1 : index, description.defaultTexture.empty() ? -1 : 0})
        {
            if (candidate < 0 || size_t(candidate) >= fragments.size())
            {
                continue;
            }
            Fragment& fragment = fragments[size_t(candidate)];
            Load(fragment);
            if (place && fragment.state == Fragment::Loaded)
            {
                Flush();
            }
            if (fragment.state == Fragment::Placed || (!place && fragment.state == Fragment::Loaded))
            {
                return &fragment;
            }
        }
        return nullptr;
    }

    /// Takes the smallest freed place that is big enough, else a new one.
    bool FindPlace(Fragment& fragment)
    {
        const sp::Texture& source = *fragment.GetSource();
        fragment.width = PackCell::ShrinkSide(source.GetWidth(), shift);
        fragment.height = PackCell::ShrinkSide(source.GetHeight(), shift);
        Place wanted;
        wanted.width = PackCell::GetUnits(fragment.width);
        wanted.height = PackCell::GetUnits(fragment.height);
        for (size_t i = 0; i < pages.size(); ++i)
        {
            std::vector<Place>& freed = pages[i].freed;
            auto best = freed.end();
            for (auto it = freed.begin(); it != freed.end(); ++it)
            {
                if (it->width >= wanted.width && it->height >= wanted.height &&
                    (best == freed.end() || it->width * it->height < best->width * best->height))
                {
                    best = it;
                }
            }
            if (best != freed.end())
            {
                fragment.place = *best;
                freed.erase(best);
                return true;
            }
            if (pages[i].packer.Allocate(wanted.width, wanted.height, wanted.x, wanted.y))
            {
                wanted.page = int(i);
                fragment.place = wanted;
                return true;
            }
        }
        fragment.place = {};
        return false;
    }

    bool FindPlaces(std::vector<Fragment*>& list)
    {
        // big ones first leave fewer gaps
        std::stable_sort(list.begin(), list.end(), [](const Fragment* a, const Fragment* b) {
            const sp::Texture &p = *a->GetSource(), &q = *b->GetSource();
            return std::make_tuple(b->priority, q.GetHeight(), q.GetWidth()) <
                   std::make_tuple(a->priority, p.GetHeight(), p.GetWidth());
        });
        bool all = true;
        for (Fragment* fragment : list)
        {
            all = FindPlace(*fragment) && all;
        }
        return all;
    }

    /// All fragments anew, as big as the pages allow.
    void Repack(std::vector<Fragment*>& list)
    {
        bool all = false;
        for (uint32_t lost = 0; !all && lost <= MaxShift; ++lost)
        {
            shift = lost;
            for (size_t i = 0; i < pages.size(); ++i)
            {
                pages[i].packer = SkylinePacker(pages[i].packer.GetWidth(), pages[i].packer.GetHeight());
                pages[i].freed.clear();
            }
            all = FindPlaces(list);
        }
        ++version;
        if (shift > 0)
        {
            dbTracef("Texture pack [%s]: the pages are full, %d mip levels are left out", description.name,
                     shift);
        }
    }

    /// Those that wait for a place, and on request those that have one.
    std::vector<Fragment*> CollectLoaded(bool withPlaced)
    {
        std::vector<Fragment*> list;
        for (Fragment& fragment : fragments)
        {
            Load(fragment);
            if (fragment.state == Fragment::Loaded ||
                (withPlaced && fragment.state == Fragment::Placed && fragment.GetSource()))
            {
                list.push_back(&fragment);
            }
        }
        return list;
    }

    /// In the gaps, without moving any other fragment.
    bool PlaceWaiting()
    {
        std::vector<Fragment*> waiting = CollectLoaded(false);
        std::erase_if(waiting, [](const Fragment* fragment) { return fragment->place.page >= 0; });
        return FindPlaces(waiting);
    }

    void Flush()
    {
        if (!std::exchange(pending, false))
        {
            return;
        }
        bool fits = PlaceWaiting();
        if (!fits && description.makeRoom)
        {
            description.makeRoom();
            fits = PlaceWaiting();
        }
        std::vector<Fragment*> changed = CollectLoaded(!fits);
        if (!fits)
        {
            Repack(changed);
        }
        for (Fragment* fragment : changed)
        {
            const bool isDrawn = fragment->place.page >= 0 && Draw(*fragment);
            fragment->state = isDrawn ? Fragment::Placed : Fragment::Hopeless;
            if (!isDrawn)
            {
                ReleasePlace(*fragment);
            }
        }
    }

    /// Pages are made in their order, so that a page's number is its place in the list.
    sp::Texture* GetPage(int index)
    {
        for (size_t i = textures.size(); i <= size_t(index); ++i)
        {
            const Page& page = description.pages[i];
            pages[i].texture.reset(TextureBuilder::CreateTexture({.width = page.width,
                                                                  .height = page.height,
                                                                  .format = int32_t(page.format),
                                                                  .levels = PackCell::Levels}));
            if (!pages[i].texture)
            {
                return nullptr;
            }
            pages[i].texture->SetName(page.name.c_str());
            textures.push_back(pages[i].texture.get());
        }
        return textures[size_t(index)];
    }

    bool Draw(const Fragment& fragment)
    {
        sp::Texture* page = GetPage(fragment.place.page);
        return page && PackCell::Write(*fragment.GetSource(), shift, *page, fragment.place.x * PackCell::Unit,
                                       fragment.place.y * PackCell::Unit);
    }

    void ReleasePlace(Fragment& fragment)
    {
        const Place place = std::exchange(fragment.place, {});
        if (place.page >= 0)
        {
            pages[size_t(place.page)].freed.push_back(place);
        }
    }

    void Remove(Fragment& fragment)
    {
        if (fragment.uses == 0 || --fragment.uses > 0)
        {
            return;
        }
        ReleasePlace(fragment);
        fragment.state = Fragment::Unused;
        fragment.source.Reset();
        const bool empty = std::all_of(fragments.begin(), fragments.end(),
                                       [&](const Fragment& f) { return f.uses == 0 || IsDefault(f); });
        if (empty)
        {
            ResetPages();
            for (Fragment& f : fragments)
            {
                f.place = {};
                if (f.state == Fragment::Placed)
                {
                    f.state = Fragment::Loaded;
                    pending = true;
                }
            }
        }
    }

    TextureRect GetRect(const Fragment& fragment) const
    {
        const Page& page = description.pages[size_t(fragment.place.page)];
        const float width = float(page.width), height = float(page.height);
        return {float(fragment.place.x * PackCell::Unit + PackCell::Gutter) / width,
                float(fragment.place.y * PackCell::Unit + PackCell::Gutter) / height,
                float(fragment.width) / width, float(fragment.height) / height};
    }
};

TexturePack::TexturePack(const Desc& description) : mImp(std::make_unique<Imp>(description)) {}

TexturePack::~TexturePack() = default;

int TexturePack::Find(const char* path) const
{
    return mImp->noTextures ? 0 : mImp->Find(mImp->MakeKey(path));
}

int TexturePack::AddTexture(const char* path, uint32_t priority, bool loadNow)
{
    AssertMainThread();
    if (mImp->noTextures)
    {
        return 0;
    }
    const int index = mImp->Add(path, priority);
    if (index < 0)
    {
        dbWarningfAux(ArtChannel, "Texture pack [%s]: there is no texture [%s]", mImp->description.name,
                      path);
    }
    else if (loadNow)
    {
        mImp->Load(mImp->fragments[size_t(index)]);
    }
    return index;
}

void TexturePack::RemoveTexture(int index)
{
    AssertMainThread();
    if (!mImp->noTextures && index >= 0 && size_t(index) < mImp->fragments.size())
    {
        mImp->Remove(mImp->fragments[size_t(index)]);
    }
}

void TexturePack::Flush()
{
    AssertMainThread();
    mImp->Flush();
}

uint32_t TexturePack::GetLayoutVersion() const
{
    return mImp->version;
}

void TexturePack::Clear()
{
    mImp->fragments.clear();
    mImp->indices.clear();
    mImp->ResetPages();
    ++mImp->version;
    mImp->AddDefault();
}

bool TexturePack::GetFragmentUV(int index, TextureRect& rect, uint32_t& page, uint32_t& unused) const
{
    const Fragment* fragment = mImp->Resolve(index, true);
    if (!fragment)
    {
        return false;
    }
    rect = mImp->GetRect(*fragment);
    page = uint32_t(fragment->place.page);
    unused = 0;
    return true;
}

bool TexturePack::GetFragmentInfo(int index, TextureRect& rect) const
{
    uint32_t page, unused;
    return GetFragmentUV(index, rect, page, unused);
}

bool TexturePack::GetFragmentSize(int index, uint32_t& width, uint32_t& height) const
{
    const Fragment* fragment = mImp->Resolve(index, false);
    const sp::Texture* source = fragment ? fragment->GetSource() : nullptr;
    if (!source)
    {
        return false;
    }
    width = uint32_t(source->GetWidth());
    height = uint32_t(source->GetHeight());
    return true;
}

bool TexturePack::GetPageSize(int index, uint32_t& width, uint32_t& height) const
{
    const sp::Texture* page = GetTexture(index);
    if (!page)
    {
        return false;
    }
    width = uint32_t(page->GetWidth());
    height = uint32_t(page->GetHeight());
    return true;
}

bool TexturePack::IsFragmentReady(int index) const
{
    return mImp->Resolve(index, false) != nullptr;
}

sp::Texture* TexturePack::GetTexture(int index) const
{
    const Fragment* fragment = mImp->Resolve(index, true);
    return fragment ? mImp->textures[size_t(fragment->place.page)] : nullptr;
}

const std::vector<sp::Texture*>& TexturePack::GetPages() const
{
    return mImp->textures;
}

void TexturePack::DumpUsage(const char* label) const
{
    LogFile log;
    if (!log.Create(label, "txt"))
    {
        return;
    }
    const Desc& description = mImp->description;
    log.Write("texture pack %s, folder %s, default %s, %d mip levels left out", description.name,
              description.folder, description.defaultTexture, mImp->shift);
    const uint8_t* options = description.options;
    log.Write("options %d %d %d %d %d %d %d, %d", options[0], options[1], options[2], options[3], options[4],
              options[5], options[6], description.last);
    for (size_t i = 0; i < description.pages.size(); ++i)
    {
        const Page& page = description.pages[i];
        uint64_t free = mImp->pages[i].packer.GetFreeArea();
        for (const Place& place : mImp->pages[i].freed)
        {
            free += uint64_t(place.width) * place.height;
        }
        log.Write("page %d, %s, %d x %d, format %d, %d texels free%s", i, page.name, page.width, page.height,
                  page.format, free * PackCell::Unit * PackCell::Unit,
                  i < mImp->textures.size() ? "" : ", not made");
    }
    for (const Fragment& fragment : mImp->fragments)
    {
        if (fragment.uses > 0)
        {
            log.Write("%4d  page %2d  %4d x %-4d  priority %d  uses %d  %s",
                      &fragment - mImp->fragments.data(), fragment.place.page, fragment.width,
                      fragment.height, fragment.priority, fragment.uses, fragment.path);
        }
    }
}

bool TexturePack::DumpPages(const char* name) const
{
    bool all = true;
    for (size_t i = 0; i < mImp->textures.size(); ++i)
    {
        const std::unique_ptr<ColourImage> image = TextureBuilder::ReadMipLevel(mImp->textures[i], 0);
        all =
            image && Image::Save(Fault::Format("log:%s_TexturePack[%d].tga", name, i).c_str(), *image) && all;
    }
    return all;
}

void TexturePack::DumpPagesTxq(const char* name) const
{
    for (size_t i = 0; i < mImp->textures.size(); ++i)
    {
        const int format = mImp->textures[i]->GetDescription().format;
        const std::string path = Fault::Format("log:%s_TexturePack[%d].txq", name, i);
        if (format < sp::Texture::FormatDxt1 || format > sp::Texture::FormatDxt5)
        {
            continue;
        }
        try
        {
            SaveTextureToFile(mImp->textures[i], path.c_str());
        }
        catch (const std::runtime_error& error)
        {
            dbWarningfAux(ArtChannel, "%s", error.what());
        }
    }
}
}

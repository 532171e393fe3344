#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Emblems.h"
#include "tools/makedata/Scenery.h"
#include "tools/makedata/Shapes.h"

#include <future>

namespace
{
using namespace Emblems;
using Picture = std::unique_ptr<ColourImage>;

constexpr uint32_t Paper = 0xD9D2BD, Amber = 0xE3A040, Green = 0x7FA05A, Red = 0xB9503A, Grey = 0x8C8F88;

void ExpectSize(const std::string& path, int width, int height, const Image& image)
{
    if (uint32_t(width) != image.Width() || uint32_t(height) != image.Height())
    {
        throw std::runtime_error(path + " does not read back as it was written");
    }
}

/// An image file, in the format of its extension.
void Save(const std::string& path, const Picture& picture)
{
    const std::unique_ptr<Image> back =
        Image::Save(path.c_str(), *picture) ? Image::Load(path.c_str(), 0) : nullptr;
    if (!back)
    {
        throw std::runtime_error(path + " can't be written");
    }
    ExpectSize(path, int(back->Width()), int(back->Height()), *picture);
}

/// A texture of the interface, "Data:Art/UI/<name>.txq", in full colours.
void SaveTexture(const std::string& name, const Picture& picture)
{
    const std::string path = "Data:Art/UI/" + name;
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(*picture, 2, false, false));
    ra::SaveTextureToFile(texture.get(), (path + ".txq").c_str());
    const std::unique_ptr<sp::Texture> back(ra::LoadTexture(path.c_str(), ra::LoadAsStored));
    ExpectSize(path, back->GetWidth(), back->GetHeight(), *picture);
}

void MakeIcons()
{
    const struct
    {
        const char* name;
        Path sign;
        uint32_t colour;
    } icons[] = {
        {"rifles", Shapes::Soldier(), Paper},     {"tank", Shapes::Tank(), Paper},
        {"headquarters", Shapes::House(), Paper}, {"point", Shapes::Flag(), Amber},
        {"supplies", Shapes::Crate(), 0xB58A55},  {"victory", Path::Star(0.5f, 0.52f, 0.48f, 0.2f, 5), Amber},
        {"move", Shapes::Arrow(), Green},         {"attack", Shapes::Target(), Red},
        {"stop", Shapes::Fist(), Paper},          {"repair", Shapes::Wrench(), 0x9FB0BA},
        {"locked", Shapes::Padlock(), Grey},      {"medal", Shapes::Medal(), 0xC79A50},
    };
    for (const auto& icon : icons)
    {
        SaveTexture(std::string("textures/icons/") + icon.name, DrawIcon(icon.sign, icon.colour));
    }
    SaveTexture("MissingUI", DrawMissing(64));
    SaveTexture("textures/drop_down_arrow",
                DrawSign(Path::Polygon({{0.1f, 0.25f}, {0.9f, 0.25f}, {0.5f, 0.8f}}), Amber, 16));
    SaveTexture("textures/drop_up_arrow",
                DrawSign(Path::Polygon({{0.1f, 0.75f}, {0.9f, 0.75f}, {0.5f, 0.2f}}), Amber, 16));
}

void MakeChatIcons()
{
    const Path person = Shapes::Soldier(),
               cross = Path::Line({{0.15f, 0.15f}, {0.85f, 0.85f}}, 0.2f)
                           .Add(Path::Line({{0.85f, 0.15f}, {0.15f, 0.85f}}, 0.2f));
    const Path clock = Path::Ring(0.5f, 0.5f, 0.46f, 0.13f)
                           .Add(Path::Line({{0.5f, 0.24f}, {0.5f, 0.52f}, {0.68f, 0.62f}}, 0.11f));
    SaveTexture("textures/chat_icons/friend_online", DrawSign(person, Green, 24));
    SaveTexture("textures/chat_icons/friend_offline", DrawSign(person, Grey, 24));
    SaveTexture("textures/chat_icons/pending_red", DrawSign(clock, Red, 24));
    SaveTexture("textures/chat_icons/pending_green", DrawSign(clock, Green, 24));
    SaveTexture("textures/chat_icons/ignored", DrawSign(cross, Red, 24));
}

void MakeArmyPictures()
{
    const struct
    {
        Army army;
        const char *flag, *badge;
    } armies[] = {{Allies, "flag_allies", "symbol_allied_rewards"},
                  {Axis, "flag_axis", "symbol_axis_rewards"},
                  {Dominion, "flag_dominion", "symbol_cmnw_rewards"},
                  {Vanguard, "flag_vanguard", "symbol_pnze_rewards"}};
    for (const auto& army : armies)
    {
        SaveTexture(std::string("textures/textures_fe/") + army.flag, DrawFlag(army.army, 96, 64));
        SaveTexture(std::string("textures/") + army.badge, DrawBadge(army.army, 128));
    }
    SaveTexture("textures/textures_fe/flags_team_usa_dm", DrawFlag(Allies, 96, 64));
    SaveTexture("textures/textures_fe/flags_team_vngd_axis", DrawFlag(Axis, 96, 64));
    SaveTexture("textures/textures_fe/No_Rank_Yet", DrawRank(0, 48));
    for (int rank = 1; rank <= 3; ++rank)
    {
        SaveTexture("textures/textures_fe/rank_" + std::to_string(rank), DrawRank(rank, 48));
    }
    SaveTexture("textures/medals/village", DrawMedal(true, 64));
    SaveTexture("textures/medals/village_unawarded", DrawMedal(false, 64));
    SaveTexture("textures/medals/village_large", DrawMedal(true, 256));
}

void MakePointers()
{
    Save("Data:Art/Cursor/default.tga", DrawPointer());
    Save("Data:Art/Cursor/loading.tga", DrawWaitingPointer());
    Save("Data:Art/Cursor/attack.tga", DrawAttackPointer());
}

void MakeMapPictures(const MapRecipe& map, float hour)
{
    const Scenery scenery(map);
    const std::string path = std::string("Data:") + map.path;
    Save(path + "_map_base.tga", scenery.DrawMap(256, false));
    Save(path + "_map_slots.tga", scenery.DrawMap(256, true));
    Save(path + "_map.dds", scenery.DrawMinimap(512));
    Save(path + "_mm_screenshot.tga", scenery.DrawView(384, 256, hour));
    Save(path + ".tga", scenery.DrawView(1024, 576, hour)); // while it loads
}

/// Behind menus and loading screens.
void MakeBackgrounds()
{
    const struct
    {
        const char* name;
        int map;
        float hour;
        MathPrim::Colour light;
    } views[] = {{"dusk", 0, 19.5f, {1, 1, 1, 1}},
                 {"night", 1, 22, {0.3f, 0.5f, 1, 1}},
                 {"noon", 2, 12, {0.72f, 0.75f, 0.78f, 1}},
                 {"evening", 1, 18.5f, {1, 0.8f, 0.75f, 1}},
                 {"dawn", 2, 6.5f, {1, 0.95f, 0.8f, 1}}};
    for (const auto& view : views)
    {
        const Scenery scenery(MapRecipe::GetAll()[size_t(view.map)]);
        SaveTexture(std::string("textures/backgrounds/") + view.name,
                    scenery.DrawBackdrop(1024, 576, view.hour, view.light));
    }
}

void MakeOtherViews()
{
    const Scenery skirmish(MapRecipe::GetAll()[0]), mission(MapRecipe::GetAll()[1]);
    Save("Data:Scenarios/Default_LoadScreen.tga", skirmish.DrawView(1024, 576, 19));
    SaveTexture("textures/textures_fe/default_skirmish_screenshot", skirmish.DrawView(384, 256, 7));
    const Scenery raid(MapRecipe::GetAll()[5]);
    SaveTexture("textures/campaigns/kyv2", raid.DrawView(256, 160, 20));
    SaveTexture("textures/campaigns/kyv2_over", raid.DrawView(256, 160, 18.5f));
    SaveTexture("textures/campaigns/hvn", mission.DrawView(256, 160, 8));
    SaveTexture("textures/campaigns/hvn_over", mission.DrawView(256, 160, 12));
}
}

void MakePictures(Arguments)
{
    std::vector<std::future<void>> parts;
    for (const auto make :
         {MakeIcons, MakeChatIcons, MakeArmyPictures, MakePointers, MakeBackgrounds, MakeOtherViews})
    {
        parts.push_back(std::async(std::launch::async, make));
    }
    float hour = 9;
    for (const MapRecipe& map : MapRecipe::GetAll())
    {
        parts.push_back(std::async(std::launch::async, MakeMapPictures, std::cref(map), hour));
        hour = hour > 16 ? hour - 9.5f : hour + 3.5f; // by daylight
    }
    for (std::future<void>& part : parts)
    {
        part.get();
    }
}

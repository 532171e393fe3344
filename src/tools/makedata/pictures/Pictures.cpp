/*
 * Draws the pictures of the interface (icons, flags, ranks, medals, pointers, backgrounds) and
 * writes them as files below "Data:". MakePictures starts one thread for each group, and the
 * groups share only constants here and write to different paths, so they need no order among
 * themselves. Textures go through SaveTexture, which loads them again to check them; pointers and
 * the default loading screen go through MapPictures::Save instead. A failure in a group travels
 * through its future to the caller of MakePictures.
 */
#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/pictures/Emblems.h"
#include "tools/makedata/pictures/KeyArt.h"
#include "tools/makedata/pictures/MapPictures.h"
#include "tools/makedata/pictures/Shapes.h"

#include <future>

namespace
{
using namespace Emblems;

constexpr uint32_t Paper = 0xD9D2BD, Amber = 0xE3A040, Green = 0x7FA05A, Red = 0xB9503A, Grey = 0x8C8F88;

/// A texture of the interface, "Data:Art/UI/<name>.txq", in full colours.
void SaveTexture(const std::string& name, const std::unique_ptr<ColourImage>& image)
{
    // Kept without the extension: the write below adds ".txq", while the read is given the bare
    // path.
    const std::string path = "Data:Art/UI/" + name;
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(*image, 2, false, false));
    ra::SaveTextureToFile(texture.get(), (path + ".txq").c_str());
    const std::unique_ptr<sp::Texture> back(ra::LoadTexture(path.c_str(), ra::LoadAsStored));
    // Only the presence and the size are compared, so a change in the pixels themselves would go
    // unnoticed here.
    if (!back || uint32_t(back->GetWidth()) != image->Width() ||
        uint32_t(back->GetHeight()) != image->Height())
    {
        // On a thread of MakePictures the exception is kept in the future and thrown again by
        // get().
        throw std::runtime_error(path + " does not read back as it was written");
    }
}

// Each row of the table becomes one file, named after its first column, so the names must differ.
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
    // y points down, so the tip at 0.8 lies below the base at 0.25. The arrow after it is the same
    // one mirrored at y = 0.5: 0.25 becomes 0.75 and 0.8 becomes 0.2.
    SaveTexture("textures/drop_down_arrow",
                DrawSign(Path::Polygon({{0.1f, 0.25f}, {0.9f, 0.25f}, {0.5f, 0.8f}}), Amber, 16));
    SaveTexture("textures/drop_up_arrow",
                DrawSign(Path::Polygon({{0.1f, 0.75f}, {0.9f, 0.75f}, {0.5f, 0.2f}}), Amber, 16));
}

void MakeChatIcons()
{
    // Add returns a reference to the temporary line. `cross` has to be a Path of its own, which
    // copies the result before that temporary is gone; a reference would dangle.
    const Path person = Shapes::Soldier(),
               cross = Path::Line({{0.15f, 0.15f}, {0.85f, 0.85f}}, 0.2f)
                           .Add(Path::Line({{0.85f, 0.15f}, {0.15f, 0.85f}}, 0.2f));
    // Both hands are one bent line: down from 0.24 to the bend just below the centre, then out to
    // the lower right.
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
                  {Dominion, "flag_dominion", "symbol_dmnn_rewards"},
                  {Vanguard, "flag_vanguard", "symbol_vngd_rewards"}};
    for (const auto& army : armies)
    {
        SaveTexture(std::string("textures/textures_fe/") + army.flag, DrawFlag(army.army, 96, 64));
        SaveTexture(std::string("textures/") + army.badge, DrawBadge(army.army, 128));
    }
    // The same two flags once more, under the names used for teams.
    SaveTexture("textures/textures_fe/flags_team_usa_dm", DrawFlag(Allies, 96, 64));
    SaveTexture("textures/textures_fe/flags_team_vngd_axis", DrawFlag(Axis, 96, 64));
    // Rank 0 has a name of its own, so the loop starts at 1. Its numbers are not padded: rank_1 to
    // rank_20.
    SaveTexture("textures/textures_fe/No_Rank_Yet", DrawRank(0, 48));
    for (int rank = 1; rank <= 20; ++rank)
    {
        SaveTexture("textures/textures_fe/rank_" + std::to_string(rank), DrawRank(rank, 48));
    }
    // The names are std::string because they are appended to literals below; two plain character
    // pointers could not be added.
    const std::pair<std::string, Medal> medals[] = {{"village", {0x7A3030, 0xB98A43, 5}},
                                                    {"valley", {0x2C4C7A, 0xE0B030, 8}},
                                                    {"escort", {0x4A6234, 0xAEB6BC, 4}}};
    for (const auto& [name, medal] : medals)
    {
        SaveTexture("textures/medals/" + name, DrawMedal(medal, true, 64));
        SaveTexture("textures/medals/" + name + "_unawarded", DrawMedal(medal, false, 64));
        SaveTexture("textures/medals/" + name + "_large", DrawMedal(medal, true, 256));
    }
}

void MakePointers()
{
    MapPictures::Save("Data:Art/Cursor/default.tga", DrawPointer());
    MapPictures::Save("Data:Art/Cursor/loading.tga", DrawWaitingPointer());
    MapPictures::Save("Data:Art/Cursor/attack.tga", DrawAttackPointer());
}

using MapPictures::SceneHeight, MapPictures::SceneWidth;

/// Behind menus and loading screens.
void MakeBackgrounds()
{
    // Goes over pointers, so the lights are not copied into the list. The file takes its name from
    // the light.
    for (const auto* light : {&KeyArt::Dawn, &KeyArt::Noon, &KeyArt::Evening, &KeyArt::Dusk, &KeyArt::Night})
    {
        SaveTexture(std::string("textures/backgrounds/") + light->name,
                    KeyArt(*light, SceneWidth, SceneHeight).Draw());
    }
}

/// They stand in for four of the backgrounds where the edition with all campaigns is installed.
void MakeAmberBackgrounds()
{
    // `variant` is raised before use, so the four pictures get 1 to 4: 1 for the empty suffix, 4
    // for "_us". All share the dusk light and differ by this number alone.
    for (uint32_t variant = 0; const char* army : {"", "_brit", "_german", "_us"})
    {
        SaveTexture(std::string("textures/textures_fe/bkg_app_loading_wide_2134x1200") + army + "_AMBER",
                    KeyArt(KeyArt::Dusk, SceneWidth, SceneHeight, ++variant).Draw());
    }
}

void MakeOtherViews()
{
    // Small views in 16:9. The two pictures of a campaign below share the variant and differ in
    // the light: hvn has 2 at dawn and at dusk.
    const auto card = [](const KeyArt::Light& light, uint32_t variant) {
        return KeyArt(light, 384, 216, variant).Draw();
    };
    MapPictures::Save("Data:Scenarios/Default_LoadScreen.tga",
                      KeyArt(KeyArt::Evening, SceneWidth, SceneHeight).Draw());
    SaveTexture("textures/textures_fe/default_skirmish_screenshot", card(KeyArt::Noon, 0));
    SaveTexture("textures/campaigns/hvn", card(KeyArt::Dawn, 2));
    SaveTexture("textures/campaigns/hvn_over", card(KeyArt::Dusk, 2));
    SaveTexture("textures/campaigns/kyv2", card(KeyArt::Night, 1));
    SaveTexture("textures/campaigns/kyv2_over", card(KeyArt::Evening, 1));
}
}

void MakePictures(Arguments)
{
    std::vector<std::future<void>> parts;
    for (const auto make : {MakeIcons, MakeChatIcons, MakeArmyPictures, MakePointers, MakeBackgrounds,
                            MakeAmberBackgrounds, MakeOtherViews})
    {
        // Without launch::async the library may put a call off until get(), and the groups could
        // then run one after the other.
        parts.push_back(std::async(std::launch::async, make));
    }
    // Waits in the order of starting, and the first failure met leaves the loop. The futures left
    // over still wait for their threads when the vector is destroyed, so no group is running once
    // this function has returned or thrown.
    for (std::future<void>& part : parts)
    {
        part.get();
    }
}

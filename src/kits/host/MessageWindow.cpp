#include "kits/host/MessageWindow.h"

#include "kits/fault/Utf.h"
#include "kits/host/Gdi.h"

#include <SDL.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

namespace Plat::Window
{

namespace
{

using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
using Window = std::unique_ptr<SDL_Window, decltype(&SDL_DestroyWindow)>;

// pixels
constexpr int kWidth = 600;
constexpr int kMargin = 24;
constexpr int kTextHeight = 20;
constexpr int kLineHeight = 24;
constexpr int kButtonWidth = 100;
constexpr int kButtonHeight = 32;

constexpr int kPatience = 50; // ms between two looks at what may end the message

int GetTextWidth(Gdi::Context& context, std::u16string_view text)
{
    int sum = 0;
    for (const char16_t character : text)
    {
        int width = 0;
        context.GetCharWidth(character, width);
        sum += width;
    }
    return sum;
}

/// Breaks at blanks, and words that are too long, such as paths, anywhere.
std::vector<std::u16string_view> BreakLines(Gdi::Context& context, std::u16string_view text, int width)
{
    std::vector<std::u16string_view> lines;
    while (!text.empty())
    {
        size_t end = std::min(text.find(u'\n'), text.size());
        while (end > 1 && GetTextWidth(context, text.substr(0, end)) > width)
        {
            const size_t blank = text.rfind(u' ', end - 1);
            end = blank != text.npos && blank > 0 ? blank : end - 1;
        }
        lines.push_back(text.substr(0, end));
        const bool isBlank = end < text.size() && (text[end] == u' ' || text[end] == u'\n');
        text.remove_prefix(end + isBlank);
    }
    return lines;
}

/// White on black, and the button below the other way round.
Surface Draw(std::u16string_view text, SDL_Rect& button)
{
    const std::unique_ptr<Gdi::Font> font = Gdi::Font::Create(kTextHeight, false, "sans-serif");
    Gdi::Context ruler(0, 0);
    ruler.Select(font.get());
    const std::vector<std::u16string_view> lines = BreakLines(ruler, text, kWidth - 2 * kMargin);
    button = {(kWidth - kButtonWidth) / 2, 2 * kMargin + int(lines.size()) * kLineHeight, kButtonWidth,
              kButtonHeight};

    Gdi::Context image(kWidth, button.y + button.h + kMargin);
    image.Select(font.get());
    for (size_t i = 0; i < lines.size(); ++i)
    {
        image.TextOut(kMargin, kMargin + int(i) * kLineHeight, lines[i]);
    }
    constexpr std::u16string_view answer = u"OK";
    image.TextOut((kWidth - GetTextWidth(ruler, answer)) / 2, button.y + (kButtonHeight - kTextHeight) / 2,
                  answer);

    Surface surface(
        SDL_CreateRGBSurfaceWithFormat(0, image.GetWidth(), image.GetHeight(), 32, SDL_PIXELFORMAT_XBGR8888),
        SDL_FreeSurface);
    for (int y = 0; font && surface && y < surface->h; ++y)
    {
        auto* row = reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(surface->pixels) + y * surface->pitch);
        for (int x = 0; x < surface->w; ++x)
        {
            const SDL_Point point = {x, y};
            row[x] = image.GetPixel(x, y) ^ (SDL_PointInRect(&point, &button) ? 0xFFFFFF : 0);
        }
    }
    return font ? std::move(surface) : Surface(nullptr, SDL_FreeSurface);
}

bool Present(SDL_Window* window, SDL_Surface* image)
{
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11")
    {
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"); // OpenGL may be what the message is about
    }
    SDL_Surface* surface = SDL_GetWindowSurface(window);
    return surface && SDL_BlitSurface(image, nullptr, surface, nullptr) == 0 &&
           SDL_UpdateWindowSurface(window) == 0;
}

/// Events of these types name their window, all in the same place.
bool BelongsTo(SDL_Window* window, const SDL_Event& event)
{
    constexpr uint32_t types[] = {SDL_WINDOWEVENT,     SDL_KEYDOWN,       SDL_KEYUP,      SDL_TEXTINPUT,
                                  SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP, SDL_MOUSEMOTION};
    return std::ranges::count(types, event.type) > 0 && event.window.windowID == SDL_GetWindowID(window);
}

bool IsOk(const SDL_Event& event, const SDL_Rect& button)
{
    const SDL_Point pointer = {event.button.x, event.button.y};
    switch (event.type)
    {
    case SDL_KEYDOWN:
        return event.key.keysym.sym == SDLK_RETURN || event.key.keysym.sym == SDLK_KP_ENTER ||
               event.key.keysym.sym == SDLK_SPACE;
    case SDL_MOUSEBUTTONUP:
        return SDL_PointInRect(&pointer, &button);
    default:
        return false;
    }
}

bool IsClosing(const SDL_Event& event)
{
    return event.type == SDL_WINDOWEVENT ? event.window.event == SDL_WINDOWEVENT_CLOSE
                                         : event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_ESCAPE;
}

}

std::optional<bool> ShowMessageWindow(std::u16string_view title, std::u16string_view text,
                                      const std::atomic<bool>& isOver)
{
    SDL_Rect button;
    const Surface image = Draw(text, button);
    if (!image)
    {
        return std::nullopt;
    }
    const Window window(SDL_CreateWindow(Fault::ToNarrow(title).c_str(), SDL_WINDOWPOS_CENTERED,
                                         SDL_WINDOWPOS_CENTERED, image->w, image->h,
                                         SDL_WINDOW_ALWAYS_ON_TOP),
                        SDL_DestroyWindow);
    if (!window || !Present(window.get(), image.get()))
    {
        return std::nullopt;
    }
    std::vector<SDL_Event> others;
    bool isOk = false;
    for (bool isClosed = false; !isOk && !isClosed && !isOver;)
    {
        SDL_Event event;
        if (!SDL_WaitEventTimeout(&event, kPatience))
        {
            continue;
        }
        if (!BelongsTo(window.get(), event))
        {
            others.push_back(event);
            continue;
        }
        isOk = IsOk(event, button);
        isClosed = IsClosing(event);
        if (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_EXPOSED)
        {
            Present(window.get(), image.get());
        }
    }
    for (SDL_Event& event : others)
    {
        SDL_PushEvent(&event);
    }
    return isOk;
}

}

#pragma once

#include <string>

#include "ui/RenderProxyImp.h"

/// The game's own renderer without a display, to draw screens into pictures.
class Stage
{
public:
    /// Throws std::runtime_error when nothing can be drawn.
    Stage(int width, int height);
    ~Stage();

    RenderProxy& GetProxy() { return mProxy; }

    /// Draws what the screens show now.
    void Draw();

    /// In the format of the extension: .jpg, .tga or .bmp.
    bool Save(const std::string& path) const;

private:
    RenderProxyImp mProxy;
};

#include "kits/panel/RenderProxy.h"

RenderProxy::~RenderProxy() = default;
RenderProxy::RPMovie::~RPMovie() = default;

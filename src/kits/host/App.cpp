#include "kits/host/App.h"

namespace Plat::App
{

namespace
{
// Plain pointer: applications are often static objects, built before any other static of this folder.
Application* gApplication = nullptr;
}

Application::Application()
{
    gApplication = this;
}

Application::~Application()
{
    if (gApplication == this)
    {
        gApplication = nullptr;
    }
}

Application* GetApplication()
{
    return gApplication;
}

}

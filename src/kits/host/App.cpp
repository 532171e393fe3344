#include "kits/host/App.h"

namespace Plat::App
{

// Plain pointer: applications are often static objects, built before any other static of this folder.
static Application* gApplication = nullptr;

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

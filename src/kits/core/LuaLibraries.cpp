#include "kits/core/LuaLibraries.h"

#include "kits/core/DebugRender.h"
#include "kits/core/Inv.h"
#include "kits/core/StatGraph.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaBinding.h"

#include <map>
#include <string>

const char* const LUALIB_STATGRAPH = "statgraph";
const char* const LUALIB_SYSTEMCONFIG = "systemconfig";
const char* const LUALIB_WARNING = "warning";
const char* const LUALIB_CHEATMENU = "cheatmenu";
const char* const LUALIB_DEBUGRENDER = "debugrender";
const char* const LUALIB_INVENTORY = "inventory";
const char* const LUALIB_RENDERSTATS = "renderstats";

namespace
{
class Library : public LuaLibrary
{
protected:
    template<class Function> void Bind(LuaConfig& state, const char* name, Function function)
    {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    }
};

class StatGraphLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "statgraph_show", &StatGraph::SetVisible);
        Bind(state, "statgraph_channel", &StatGraph::SetEnabled);
        Bind(state, "statgraph_list", &List);
        return true;
    }

    static void List()
    {
        for (const std::string& name : StatGraph::GetChannelNames())
        {
            luax_print(LuaBinding::GetContext(), "%s%s", name,
                       StatGraph::IsEnabled(name.c_str()) ? " *" : "");
        }
    }
};

class SystemConfigLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "config_get", [](const char* name) { return int(SystemConfig::GetSetting(name)); });
        Bind(state, "config_set", [](const char* name, unsigned value) {
            SystemConfig::SetSetting(Dictionary::Instance().GetKey(name), value);
        });
        return true;
    }
};

class WarningLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "warning",
             [](const char* channel, const char* text) { dbWarningfAux(dbChannel(channel), "%s", text); });
        return true;
    }
};

/// Pieces of Lua code by name, to be run by hand.
class CheatMenuLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "cheatmenu_add", [this](const char* name, const char* code) { mCheats[name] = code; });
        Bind(state, "cheatmenu_run", [this](const char* name) { return Run(name); });
        Bind(state, "cheatmenu_list", [this] { List(); });
        return true;
    }

    bool Run(const char* name)
    {
        const auto found = mCheats.find(name);
        if (found == mCheats.end())
        {
            return false;
        }
        const std::string code = found->second; // the code may add a cheat of its own name
        return LuaConfig::FromState(LuaBinding::GetContext())->RunString(code, false);
    }

    void List() const
    {
        for (const auto& [name, code] : mCheats)
        {
            luax_print(LuaBinding::GetContext(), "%s", name);
        }
    }

    std::map<std::string, std::string> mCheats;
};

class DebugRenderLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "debugrender_show", &DebugRender::SetDisplay);
        Bind(state, "debugrender_clear", &DebugRender::Clear);
        Bind(state, "debugrender_list", &List);
        return true;
    }

    static void List()
    {
        for (const std::string& name : DebugRender::GetDisplayNames())
        {
            luax_print(LuaBinding::GetContext(), "%s%s", name,
                       DebugRender::GetDisplay(name.c_str()) ? " *" : "");
        }
    }
};

class InventoryLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "inventory_dump", &Inv::Warehouse::DumpToLogfile);
        Bind(state, "inventory_flush", [] { Inv::Warehouse::Flush(); });
        return true;
    }
};

class RenderStatsLibrary : public Library
{
    bool RegisterFunctions(LuaConfig& state) override
    {
        Bind(state, "renderstats_show", [](bool visible) { RenderStats::Instance()->SetVisible(visible); });
        return true;
    }
};

/// Scripts may ask for a profiler's library, which has nothing to offer here.
class EmptyLibrary : public Library
{
    bool RegisterFunctions(LuaConfig&) override { return true; }
};

template<class T> void Add(const char* name)
{
    static T& library = *new T;
    LuaLibMan::AddLibrary(name, &library);
}
}

void CoreLua::RegisterLibraries()
{
    Add<StatGraphLibrary>(LUALIB_STATGRAPH);
    Add<SystemConfigLibrary>(LUALIB_SYSTEMCONFIG);
    Add<WarningLibrary>(LUALIB_WARNING);
    Add<CheatMenuLibrary>(LUALIB_CHEATMENU);
    Add<DebugRenderLibrary>(LUALIB_DEBUGRENDER);
    Add<InventoryLibrary>(LUALIB_INVENTORY);
    Add<RenderStatsLibrary>(LUALIB_RENDERSTATS);
    Add<EmptyLibrary>("VTune");
}

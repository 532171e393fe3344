#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "kits/core/StatGraph.h"
#include "scene/Scene.h"

/// Everything that is drawn of a match, in order.
class SceneList
{
public:
    // From the start of the program to its end.
    static bool Create(); // false when there is one already
    static void Destroy();
    static SceneList* Get(); // null outside

    ~SceneList();

    void Add(std::unique_ptr<Scene> scene);
    Scene* FindScene(const char* name); // "WorldScene", "ShadowScene"; null when there is none
    void Remove(Scene* scene);
    void Clear();

    /// All active scenes, then the callbacks. Each scene's time goes to the statistics, as "Scene_" and its
    /// name.
    void RenderScenes();

    /// Stays until the last scene has gone.
    void AddPostRender(std::function<void()> callback);

    /// Shows the statistics of each scene whose are hidden, and hides the others.
    void ToggleStatGraph();

private:
    struct Entry
    {
        std::unique_ptr<Scene> scene;
        StatGraph::Handle channel;
    };

    std::vector<Entry> mEntries;
    std::vector<std::function<void()>> mPostRender;
};

#pragma once

#include <atomic>

#include "engine/core/task.h"
#include "game/scripting/host/ui/design/preview.h"
#include "game/scripting/ide/request.h"

namespace game {

// Shows the page how documents look in the game, and arranges their pieces: all that the page asks for below "/api/ui/".
class UiDesignerHost {
public:
    explicit UiDesignerHost(const IScriptWorkspace& workspace) : workspace_(workspace) {}  // the workspace must outlive this

    IdeReply Answer(const IdeRequest&);  // call it on a worker thread, since it waits for the main thread
    void Stop() { stopping_ = true; }    // call it before the main thread waits for the threads that run Answer

    // The screen, for those who lay something out on it: sizes in pixels, and in the units of documents. Main thread.
    static std::string DeviceJson();
    std::optional<std::string> ScreenChange();  // like DeviceJson, but only if the screen has changed since the last call

private:
    struct Asked {  // one document, as the page sees it
        std::string script, file;
        TextMap files;
        engine::Size screen;
    };
    Asked Read(const Json::Map& body) const;
    std::optional<Json> Wait(std::function<engine::Task<Json>()>) const;

    static engine::Task<Json> Render(Asked);
    static engine::Task<Json> Change(Asked, Json::Map body);
    static engine::Task<Json> Backdrop();
    static engine::Task<Json> Highlight(Asked, int element);

    const IScriptWorkspace& workspace_;
    std::atomic<bool> stopping_ = false;
    std::string screen_;
};

}  // namespace game

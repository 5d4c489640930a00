#pragma once

#include "engine/net/http_listener.h"
#include "game/framework/util/random_id.h"
#include "game/scripting/ide/router.h"

namespace game {

// The script editor's side in the game: answers requests that are handed to it, and, where the options say so, browsers on
// this machine. Any thread may use it.
class ScriptIdeServer {
public:
    // The workspace must outlive it. Throws engine::Error when it shall listen, and no port is free.
    ScriptIdeServer(Workspace&, IdeOptions);

    IdeReply Dispatch(std::string_view method, std::string_view pathAndQuery, std::string_view body = {});
    void Log(std::string_view level, std::string_view message) { log_.Log(level, message); }

    // Opens the page in one browser: other users of this machine cannot come in by the same address, nor by a shorter one.
    // "": it does not listen.
    std::string Url() const;
    bool WasAskedLately() const;  // whether a browser has asked lately, so that a page is probably open
    void Stop();                  // stops listening; requests that are handed to it are still answered

private:
    void Answer(engine::HttpCall&);
    bool TakeInvitation(std::string_view target);

    const IdeOptions options_;
    IdeLogBuffer log_;
    IdeRouter router_;
    // the cookie of browsers that were invited
    const std::string cookie_ = "script-editor-" + RandomId(6) + "=" + RandomId();
    mutable std::mutex inviting_;
    std::string invitation_ = RandomId();
    std::atomic<double> lastAsked_ = -1e9;  // time of the last request, by the steady clock
    std::unique_ptr<engine::HttpListener> listener_;
};

}  // namespace game

#pragma once

#include <atomic>

#include "game/scripting/ide/language_service.h"
#include "game/scripting/ide/log_buffer.h"
#include "game/scripting/ide/options.h"
#include "game/scripting/ide/request.h"

namespace game {

// The editor page and its files, as server/editor builds them into content/VyrIdeWeb.
namespace IdeWebAssets {

std::optional<std::string> Read(const std::string& name);
std::string_view ContentTypeOf(std::string_view name);
std::string LocalIndexHtml();  // the page, told that it speaks with a game on this machine. "": it was not built

}  // namespace IdeWebAssets

// Answers the editor's page: its routes are the table in router.cpp. Never throws. Any thread, several at once.
class IdeRouter {
public:
    IdeRouter(const IdeOptions&, Workspace&, IdeLogBuffer&);  // all must outlive it

    IdeReply Handle(const IdeRequest&);

private:
    using Request = const IdeRequest&;
    struct Route {
        std::string_view method;  // "": any
        std::string_view path;
        IdeReply (IdeRouter::*answer)(Request);
    };
    static const Route kRoutes[];

    IdeReply Layout(Request);
    IdeReply Config(Request);
    IdeReply Tree(Request);
    IdeReply Events(Request);
    IdeReply Objects(Request);
    IdeReply Attach(Request);
    IdeReply Commands(Request);
    IdeReply ApiReference(Request);
    IdeReply Logs(Request);
    IdeReply State(Request);
    IdeReply Entry(Request);
    IdeReply Command(Request);
    IdeReply Properties(Request);
    IdeReply LibrarySources(Request);
    IdeReply LibraryList(Request);
    IdeReply LibraryItem(Request);
    IdeReply File(Request);
    IdeReply Rename(Request);
    IdeReply Search(Request);
    IdeReply Complete(Request);
    IdeReply Signature(Request);
    IdeReply Hover(Request);
    IdeReply Diagnostics(Request);
    IdeReply Run(Request);

    IdeLayout CurrentLayout() const;
    Json::List Reference();
    Json RunState() const;

    const IdeOptions& options_;
    Workspace& workspace_;
    IdeLogBuffer& log_;
    const LanguageService language_;
    IdeLibrarySources sources_;
    std::mutex referenceLock_;
    std::optional<Json::List> reference_;
};

}  // namespace game

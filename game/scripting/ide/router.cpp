#include "game/scripting/ide/router.h"

#include <charconv>

#include "engine/assets/assets.h"
#include "engine/core/threads.h"
#include "game/scripting/host/ui/markup.h"
#include "game/scripting/host/vector/svg_sanitizer.h"
#include "game/scripting/ide/language/display.h"

namespace game {
namespace {

constexpr int kMostHits = 500;

// What a game's function answers is JSON already; "" is no answer.
IdeReply Passed(const std::string& answer, std::string_view ifNothing) {
    const Json value = Json::Parse(answer);
    return value.IsNull() ? IdeReply::Of(Json::Map{{"error", ifNothing}}) : IdeReply::Of(value);
}

struct Position {
    std::string text;
    int line, column;

    explicit Position(const IdeRequest& request) {
        const Json::Map body = Json::ParseObject(request.body);
        text = body.GetString("text"), line = body.GetInt("line"), column = body.GetInt("column");
    }
};

bool IsSvg(std::string_view path) {
    return path.size() > 4 && UiMarkup::IsUiFile(path) && (path.ends_with(".svg") || path.ends_with(".SVG"));
}

}  // namespace

// ---- The page

std::optional<std::string> IdeWebAssets::Read(const std::string& name) {
    const std::optional<engine::Bytes> bytes = engine::Assets::Read("VyrIdeWeb/" + name);
    return bytes ? std::optional(std::string(engine::AsText(*bytes))) : std::nullopt;
}

std::string_view IdeWebAssets::ContentTypeOf(std::string_view name) {
    constexpr std::pair<std::string_view, std::string_view> kTypes[]{{".html", "text/html; charset=utf-8"},
                                                                     {".js", "text/javascript; charset=utf-8"},
                                                                     {".css", "text/css; charset=utf-8"},
                                                                     {".svg", "image/svg+xml"},
                                                                     {".png", "image/png"},
                                                                     {".json", "application/json; charset=utf-8"}};
    for (const auto& [ending, type] : kTypes)
        if (name.ends_with(ending)) return type;
    return "application/octet-stream";
}

std::string IdeWebAssets::LocalIndexHtml() {
    std::string page = Read("index.html").value_or("");
    constexpr std::string_view kHosted = "data-ide-mode='hosted'";
    for (std::size_t at = 0; (at = page.find(kHosted, at)) != page.npos;)
        page.replace(at, kHosted.size(), "data-ide-mode='local'");
    return page;
}

// ---- The table

const IdeRouter::Route IdeRouter::kRoutes[]{
    {"GET", "/api/layout", &IdeRouter::Layout},
    {"POST", "/api/entry", &IdeRouter::Entry},
    {"", "/api/properties", &IdeRouter::Properties},
    {"", "/api/pick", &IdeRouter::Properties},
    {"", "/api/select", &IdeRouter::Properties},
    {"GET", "/api/config", &IdeRouter::Config},
    {"GET", "/api/tree", &IdeRouter::Tree},
    {"GET", "/api/events", &IdeRouter::Events},
    {"GET", "/api/objects", &IdeRouter::Objects},
    {"POST", "/api/attach", &IdeRouter::Attach},
    {"GET", "/api/commands", &IdeRouter::Commands},
    {"GET", "/api/apiref", &IdeRouter::ApiReference},
    {"POST", "/api/command", &IdeRouter::Command},
    {"GET", "/api/logs", &IdeRouter::Logs},
    {"GET", "/api/state", &IdeRouter::State},
    {"GET", "/api/library/sources", &IdeRouter::LibrarySources},
    {"GET", "/api/library/list", &IdeRouter::LibraryList},
    {"GET", "/api/library/item", &IdeRouter::LibraryItem},
    {"", "/api/file", &IdeRouter::File},
    {"POST", "/api/rename", &IdeRouter::Rename},
    {"POST", "/api/search", &IdeRouter::Search},
    {"POST", "/api/complete", &IdeRouter::Complete},
    {"POST", "/api/signature", &IdeRouter::Signature},
    {"POST", "/api/hover", &IdeRouter::Hover},
    {"POST", "/api/diagnostics", &IdeRouter::Diagnostics},
    {"POST", "/api/run", &IdeRouter::Run},
};

IdeRouter::IdeRouter(const IdeOptions& options, Workspace& workspace, IdeLogBuffer& log)
    : options_(options), workspace_(workspace), log_(log), language_(options.loader, options.eventCatalog) {
    const auto layout = [this] { return CurrentLayout(); };
    if (!options.apiReferenceTypes.empty() && CurrentLayout().apiReference)
        sources_.push_back(std::make_shared<ApiLibrarySource>(
            [this] { return Reference(); }, [this] { return IdeEventDescriptor::ToList(options_.eventCatalog); }));
    if (auto source = std::make_shared<TemplateLibrarySource>(layout, options.scriptExtension); source->HasItems())
        sources_.push_back(std::move(source));
    for (const auto& source : options.librarySources)
        if (source && !source->About().id.empty()) sources_.push_back(source);
}

IdeReply IdeRouter::Handle(const IdeRequest& request) try {
    if (request.path == "/" || request.path == "/index.html") {
        const std::string page = IdeWebAssets::LocalIndexHtml();
        if (page.empty()) return IdeReply::Error(404, "The IDE page is not embedded in this build.");
        return {200, std::string(IdeWebAssets::ContentTypeOf(".html")), page};
    }
    if (request.method == "GET" && request.path.find('/', 1) == request.path.npos)
        if (const auto file = IdeWebAssets::Read(request.path.substr(1)))
            return {200, std::string(IdeWebAssets::ContentTypeOf(request.path)), *file};
    if (request.path.starts_with("/api/ui/"))
        return options_.designer ? options_.designer(request) : IdeReply::Error(404, "This game can't draw UI previews.");
    for (const Route& route : kRoutes)
        if (route.path == request.path && (route.method.empty() || route.method == request.method))
            return (this->*route.answer)(request);
    return IdeReply::Error(404, "Not found: " + request.path);
} catch (const WorkspaceAccessError& error) {
    return IdeReply::Error(403, error.what());
} catch (const WorkspaceNotFound& error) {
    return IdeReply::Error(404, error.what());
} catch (const std::exception& error) {
    return IdeReply::Error(500, error.what());
}

// ---- What the page can show

IdeLayout IdeRouter::CurrentLayout() const {
    return options_.layout ? options_.layout().value_or(IdeLayout()) : IdeLayout();
}

IdeReply IdeRouter::Layout(Request) {
    Json::Map layout = CurrentLayout().ToMap();
    layout.Set("entryHandler", bool(options_.entryHandler))
        .Set("level", options_.entryHandler && options_.entryLevel)
        .Set("runState", bool(options_.runStateProvider))
        .Set("properties", bool(options_.properties))
        .Set("library", !sources_.empty());
    const Json::Map* const design = options_.designer ? layout["ui"].AsMap() : nullptr;
    layout.Set("ui",
               design ? Json(Json::Map(*design).Set("device", true).Set("backdrop", true).Set("highlight", true)) : Json());
    return IdeReply::Of(layout);
}

IdeReply IdeRouter::Config(Request) {
    return IdeReply::Of(Json::Map{{"title", options_.title},
                                  {"scriptExtension", options_.scriptExtension},
                                  {"root", workspace_.Root()},
                                  {"readOnly", options_.readOnly},
                                  {"apiVersion", 1}});
}

IdeReply IdeRouter::Tree(Request) {
    return IdeReply::Of(
        Json::Map{{"root", workspace_.Root()}, {"readOnly", workspace_.ReadOnly()}, {"nodes", workspace_.Tree()}});
}

IdeReply IdeRouter::Events(Request) {
    return IdeReply::Of(Json::Map{{"events", IdeEventDescriptor::ToList(options_.eventCatalog)}});
}

IdeReply IdeRouter::Objects(Request) {
    const Json all = options_.objectCatalogProvider ? Json::Parse(options_.objectCatalogProvider()) : Json();
    Json::List objects = all.AsList() ? *all.AsList() : Json::List();
    std::erase_if(objects, [](const Json& each) { return !each.AsMap(); });
    return IdeReply::Of(Json::Map{{"objects", std::move(objects)}});
}

IdeReply IdeRouter::Attach(Request request) {
    const auto refusal = [](const char* why) { return IdeReply::Of(Json::Map{{"ok", false}, {"error", why}}); };
    if (!options_.attachHandler) return refusal("Attaching scripts isn't available in this host.");
    const Json answer = Json::Parse(options_.attachHandler(Json::ParseObject(request.body).GetString("id")));
    return answer.IsNull() ? refusal("Attach returned no result.") : IdeReply::Of(answer);
}

IdeReply IdeRouter::Commands(Request) {
    return IdeReply::Of(Json::Map{{"commands", IdeCommand::ToList(options_.commands)}});
}

Json::List IdeRouter::Reference() {
    const std::scoped_lock hold(referenceLock_);
    if (!reference_)
        reference_ = language_.ApiReference(options_.apiReferenceTypes, options_.apiReferenceDescriptions,
                                            options_.apiReferenceExamples);
    return *reference_;
}

IdeReply IdeRouter::ApiReference(Request) { return IdeReply::Of(Json::Map{{"types", Reference()}}); }

// ---- The game

Json IdeRouter::RunState() const {
    const Json state = options_.runStateProvider ? Json::Parse(options_.runStateProvider()) : Json();
    return state.IsNull() ? Json(Json::Map()) : state;
}

IdeReply IdeRouter::State(Request) { return IdeReply::Of(RunState()); }

IdeReply IdeRouter::Logs(Request request) {
    const std::string since = request.QueryValue("since");
    int64_t sequence = 0;
    std::from_chars(since.data(), since.data() + since.size(), sequence);
    IdeLogBuffer::Lines lines = log_.Since(sequence);
    Json::Map reply{{"logs", std::move(lines.entries)}, {"latest", lines.latest}};
    if (options_.runStateProvider) reply.Set("state", RunState());
    if (const WorkspaceTrouble trouble = workspace_.Trouble(); trouble.Any())
        reply.Set("files", Json::Map{{"unread", trouble.unread}, {"unsaved", trouble.unsaved}});
    return IdeReply::Of(reply);
}

IdeReply IdeRouter::Entry(Request request) {
    if (!options_.entryHandler)
        return IdeReply::Of(Json::Map{{"error", "This game doesn't manage entries; the IDE edits their files directly."}});
    return Passed(options_.entryHandler(request.body), "The game returned no result.");
}

IdeReply IdeRouter::Command(Request request) {
    if (!options_.commandHandler) return IdeReply::Of(Json::Map{{"error", "Commands aren't available in this host."}});
    return Passed(options_.commandHandler(request.body), "Command returned no result.");
}

IdeReply IdeRouter::Properties(Request request) {
    if (!options_.properties) return IdeReply::Error(404, "This game has no Properties window.");
    std::optional<std::string> answer;
    const std::string asked = request.method + request.path;
    if (asked == "GET/api/properties") answer = options_.properties->Get(request.QueryValue("path"));
    else if (asked == "PUT/api/properties") answer = options_.properties->Set(request.body);
    else if (asked == "POST/api/pick") answer = options_.properties->Pick(request.body);
    else if (asked == "POST/api/select") answer = options_.properties->Select(request.body);
    return answer ? Passed(*answer, "The game returned no result.") : IdeReply::Error(405, "Method not allowed.");
}

// ---- The library

IdeReply IdeRouter::LibrarySources(Request) {
    Json::List all;
    for (const auto& source : sources_) {
        const IIdeLibrarySource::Card& card = source->About();
        all.push_back(
            Json::Map{{"id", card.id}, {"title", card.title}, {"icon", card.icon}, {"description", card.description}});
    }
    return IdeReply::Of(Json::Map{{"sources", std::move(all)}});
}

IdeReply IdeRouter::LibraryList(Request request) {
    const std::string wanted = request.QueryValue("source");
    Json::List items;
    for (const auto& source : sources_)
        if (wanted.empty() || source->About().id == wanted)
            for (const game::IdeLibraryItem& each : source->List(request.QueryValue("q")))
                if (!each.id.empty()) items.push_back(each.ToMap(source->About().id, false));
    return IdeReply::Of(Json::Map{{"items", std::move(items)}});
}

IdeReply IdeRouter::LibraryItem(Request request) {
    const std::string wanted = request.QueryValue("source");
    const auto source = std::ranges::find(sources_, wanted, [](const auto& each) { return each->About().id; });
    if (source == sources_.end()) return IdeReply::Error(404, "No library source " + wanted + ".");
    const auto item = (*source)->Item(request.QueryValue("id"));
    if (!item) return IdeReply::Error(404, "It isn't in " + (*source)->About().title + " any more.");
    return IdeReply::Of(item->ToMap(wanted, true));
}

// ---- Files

IdeReply IdeRouter::File(Request request) {
    const std::string asked = request.QueryValue("path");
    if (request.method == "GET") return IdeReply::Of(Json::Map{{"path", asked}, {"content", workspace_.Read(asked)}});
    if (request.method == "DELETE") return workspace_.Delete(asked), IdeReply::Of(Json::Map{{"ok", true}});

    const Json::Map body = Json::ParseObject(request.body);
    const std::string path = body.GetString("path");
    if (request.method == "PUT") {
        std::string content = body.GetString("content");
        Json::Map saved{{"ok", true}};
        if (IsSvg(path)) {  // drawing programs write much that no picture needs, so it is removed
            UiDiagnostics found;
            auto cleaned = SvgSanitizer::Canonicalize(content, &found, path);
            if (!cleaned)
                return IdeReply::Of(Json::Map{{"error", FirstError(found)->ToString()},
                                              {"diagnostics", language_.DiagnosticsOf(path, content)}},
                                    400);
            content = std::move(*cleaned);
            Json::List removed;
            for (const UiDiagnostic& each : found) removed.push_back(each.message);
            saved.Set("content", content).Set("removed", std::move(removed));
        }
        workspace_.Write(path, content);
        if (!workspace_.Flush())  // the page then keeps what was typed
            return IdeReply::Error(507, "The game can't save your files. " + workspace_.Trouble().unsaved);
        return IdeReply::Of(saved);
    }
    if (request.method == "POST") {
        const std::string type = body.GetString("type", "file");
        const std::string made = type == "dir" ? workspace_.CreateDirectory(path) : workspace_.CreateFile(path);
        return IdeReply::Of(Json::Map{{"ok", true}, {"path", made}, {"type", type}});
    }
    return IdeReply::Error(405, "Method not allowed");
}

IdeReply IdeRouter::Rename(Request request) {
    const Json::Map body = Json::ParseObject(request.body);
    return IdeReply::Of(
        Json::Map{{"ok", true}, {"path", workspace_.Rename(body.GetString("path"), body.GetString("newPath"))}});
}

IdeReply IdeRouter::Search(Request request) {
    const Json::Map body = Json::ParseObject(request.body);
    return IdeReply::Of(
        Json::Map{{"results", workspace_.Search(body.GetString("query"), body.GetBool("caseSensitive"), kMostHits)}});
}

// ---- The language

IdeReply IdeRouter::Complete(Request request) {
    const Position at(request);
    return IdeReply::Of(Json::Map{{"items", language_.Complete(at.text, at.line, at.column)}});
}

IdeReply IdeRouter::Signature(Request request) {
    const Position at(request);
    const Json help = language_.SignatureHelp(at.text, at.line, at.column);
    return IdeReply::Of(help.IsNull() ? Json(Json::Map()) : help);
}

IdeReply IdeRouter::Hover(Request request) {
    const Position at(request);
    const Json hover = language_.Hover(at.text, at.line, at.column);
    return IdeReply::Of(hover.IsNull() ? Json(Json::Map()) : hover);
}

IdeReply IdeRouter::Diagnostics(Request request) {
    const Json::Map body = Json::ParseObject(request.body);
    return IdeReply::Of(Json::Map{{"diagnostics", language_.DiagnosticsOf(body.GetString("path"), body.GetString("text"))}});
}

// Runs statements that an author wants to try, outside any mode. They run where scripts run, since they may touch the scene.
IdeReply IdeRouter::Run(Request request) {
    const Json::Map body = Json::ParseObject(request.body);
    const std::string text = body.Has("text") ? body.GetString("text") : workspace_.Read(body.GetString("path"));
    const CompiledScript script = ScriptCompiler::TryCompile(text, options_.loader.compileOptions);
    if (!script.IsValid()) {
        Json::List found;
        for (const ScriptDiagnostic& each : script.Diagnostics())
            found.push_back(Json::Map{{"severity", each.severity == DiagnosticSeverity::Error ? "error" : "warning"},
                                      {"line", each.location.line},
                                      {"column", each.location.column},
                                      {"message", each.message},
                                      {"code", each.code}});
        return IdeReply::Of(Json::Map{{"ok", false}, {"output", ""}, {"diagnostics", std::move(found)}});
    }
    const std::optional<Json> answer = engine::Main::Call([script]() -> Json {
        try {
            const engine::Value result = script.Evaluate();
            return Json::Map{{"ok", true},
                             {"output", ""},
                             {"result", result.IsNone() ? "null" : result.Text()},
                             {"resultType", result.Type() ? result.Type()->ShortName() : "null"}};
        } catch (const std::exception& error) {
            return Json::Map{{"ok", false}, {"output", ""}, {"error", error.what()}, {"stack", ""}};
        }
    });
    return answer ? IdeReply::Of(*answer) : IdeReply::Error(503, "The game did not respond.");
}

}  // namespace game

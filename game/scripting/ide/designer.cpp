#include "game/scripting/ide/designer.h"

#include <future>

#include "engine/core/threads.h"
#include "engine/input/screen.h"
#include "engine/net/base64.h"
#include "engine/ui/font.h"
#include "engine/ui/painter.h"
#include "game/framework/platform/screenshot.h"
#include "game/framework/util/trim.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/host/ui/surface.h"
#include "game/scripting/ide/mods/workspace_paths.h"
#include "game/scripting/scene/engine_scripting.h"

using namespace engine;

namespace game {
namespace {

constexpr int kHeight = 800;  // height of documents in their units, and of pictures of them
constexpr std::chrono::seconds kLimit{8};

Json::Map BoxOf(const Rect& box) { return {{"x", box.x}, {"y", box.y}, {"w", box.width}, {"h", box.height}}; }

// A worker packs the picture, while the game goes on.
Task<Json::Map> PictureOf(Image picture) {
    const int width = picture.width, height = picture.height;
    Json png;
    if (width) png = co_await Workers::Run([picture = std::move(picture)] { return ToBase64(WritePng(picture)); });
    co_return Json::Map{{"png", std::move(png)}, {"width", width}, {"height", height}};
}

void DrawFrame(const doc::Element& piece, ui::Painter& painter) {
    const Rect box = piece.Layout();
    painter.width = 4, painter.colour = Colour{1, 0.75f, 0.075f};
    painter.Begin();
    for (const Vec2 corner : {Vec2{0, 0}, Vec2{box.width, 0}, Vec2{box.width, box.height}, Vec2{0, box.height}})
        painter.Line(corner);
    painter.Close();
    painter.Stroke();
}

void RequireSound(const std::string& document, const std::string& path) {
    const UxmlDocument parsed = UiMarkup::ParseUxml(document, path);
    if (const UiDiagnostic* error = FirstError(parsed.diagnostics)) throw *error;
}

Task<> Fulfil(std::shared_ptr<std::promise<Json>> answer, std::function<Task<Json>()> ask) {
    try {
        answer->set_value(co_await ask());
    } catch (const UiDiagnostic& error) {
        answer->set_value(Json::Map{{"error", error.ToString()}});
    } catch (...) {
        answer->set_exception(std::current_exception());
    }
}

// The font of a class like "font-title", as content/UI/mods/Theme.uss defines it.
IdeReply FontReply(const std::string& id) {
    constexpr std::pair<std::string_view, std::string_view> kFonts[]{
        {"title", "Fonts/Title"}, {"body", "Fonts/Text"}, {"numbers", "Fonts/Title"}};
    const auto known = std::ranges::find(kFonts, id, &std::pair<std::string_view, std::string_view>::first);
    const std::optional<Bytes> file = known == std::end(kFonts) ? std::nullopt : ui::Font::FileOf(known->second);
    if (!file) return IdeReply::Error(404, "The game has no web font '" + id + "'.");
    const bool isOpenType = AsText(*file).starts_with("OTTO");
    return IdeReply::Of(Json::Map{{"id", id}, {"data", ToBase64(*file)}, {"format", isOpenType ? "opentype" : "truetype"}});
}

}  // namespace

IdeReply UiDesignerHost::Answer(const IdeRequest& request) {
    const std::string asked = request.method + request.path.substr(request.path.rfind('/'));
    if (asked == "GET/font") return FontReply(request.QueryValue("id"));
    const Json::Map body = Json::ParseObject(request.body);
    std::optional<Json> answer;
    if (asked == "GET/device") answer = Wait([] static -> Task<Json> { co_return Json::Parse(DeviceJson()); });
    else if (asked == "GET/backdrop") answer = Wait(&UiDesignerHost::Backdrop);
    else if (asked == "POST/render") answer = Wait([document = Read(body)] { return Render(document); });
    else if (asked == "POST/change") answer = Wait([document = Read(body), body] { return Change(document, body); });
    else if (asked == "POST/highlight")
        answer =
            Wait([document = Read(body), element = body.GetInt("element", -1)] { return Highlight(document, element); });
    else return IdeReply::Error(404, "Not found: " + request.path);
    return answer ? IdeReply::Of(*answer) : IdeReply::Error(503, "The game didn't draw the preview in time.");
}

std::optional<Json> UiDesignerHost::Wait(std::function<Task<Json>()> ask) const {
    const auto answer = std::make_shared<std::promise<Json>>();
    std::future<Json> result = answer->get_future();
    Main::Post([answer, ask = std::move(ask)] { Fulfil(answer, ask).Forget(); });
    const auto latest = std::chrono::steady_clock::now() + kLimit;
    while (!stopping_ && std::chrono::steady_clock::now() < latest)
        if (result.wait_for(std::chrono::milliseconds(20)) == std::future_status::ready) return result.get();
    return std::nullopt;
}

// Uses the text that is on the page, whether it was saved or not.
UiDesignerHost::Asked UiDesignerHost::Read(const Json::Map& body) const {
    const std::string path = body.GetString("path");
    Asked asked;
    for (std::size_t at = path.find('/'); at != path.npos && asked.script.empty(); at = path.find('/', at + 1))
        if (const std::string script = path.substr(0, at) + ".cs"; workspace_.Exists(script)) asked.script = script;
    if (asked.script.empty()) throw WorkspaceNotFound("No script has the document " + path + ".", path);
    const std::string folder = ModWorkspacePaths::FolderOf(asked.script);
    asked.file = path.substr(folder.size());
    for (const std::string& each : workspace_.FilesUnder(folder))
        asked.files[each.substr(folder.size())] = workspace_.ReadOrNull(each).value_or("");
    if (const Json::Map* typed = body["files"].AsMap())
        for (const auto& [name, text] : *typed)
            if (name.starts_with(folder) && text.AsText()) asked.files[name.substr(folder.size())] = *text.AsText();
    const float width = float(std::max(body.GetInt("width"), 1)), height = float(std::max(body.GetInt("height"), 1));
    asked.screen = {std::clamp(int(std::lround(kHeight * width / height)), kHeight / 2, 3 * kHeight), kHeight};
    return asked;
}

Task<Json> UiDesignerHost::Render(Asked asked) {
    UiPreview preview({asked.script, asked.files}, asked.file, asked.screen);
    const bool isLive = preview.ShowLive(ModSession::Active().get());
    while (!preview.IsReady()) co_await NextFrame();
    Json::List boxes;
    for (const Rect& each : preview.Boxes()) boxes.push_back(BoxOf(each));
    Json::Map reply = co_await PictureOf(preview.Picture());
    reply.Set("boxes", std::move(boxes)).Set("live", isLive).Set("narrow", IsNarrow(asked.screen));
    co_return reply;
}

// Changes an element ("box", "attributes", "remove") or the document ("add", with "sheet"), and returns the new text. It
// only changes a document that the game can read, and leaves it readable.
Task<Json> UiDesignerHost::Change(Asked asked, Json::Map body) {
    const std::string path = WorkspacePath({asked.script, asked.files}, asked.file);
    MarkupText text(asked.files[asked.file]);
    if (!Trim(text.Text()).empty()) RequireSound(text.Text(), path);
    const int element = body.GetInt("element", -1);
    const bool isThere = element >= 0 && element < text.Count();
    if (const Json::Map* box = isThere ? body["box"].AsMap() : nullptr) {
        const auto share = [&](const char* name) { return float((*box)[name].AsNumber().value_or(0)); };
        UiPreview preview({asked.script, asked.files}, asked.file, asked.screen);
        preview.ShowLive(ModSession::Active().get());
        while (!preview.IsReady()) co_await NextFrame();
        text.SetStyle(element, preview.Place(element, {share("x"), share("y"), share("w"), share("h")}));
    }
    if (const Json::Map* attributes = isThere ? body["attributes"].AsMap() : nullptr)
        for (const auto& [name, value] : *attributes)
            text.SetAttribute(element, name, value.AsText() ? *value.AsText() : "");
    if (isThere && body.GetBool("remove")) text.Remove(element);
    if (body.Has("add")) text.Add(body.GetString("add"));
    if (body.Has("sheet")) text.UseSheet(body.GetString("sheet"));
    RequireSound(text.Text(), path);
    co_return Json::Map{{"text", text.Text()}};
}

// What the cameras see: the document is shown over it.
Task<Json> UiDesignerHost::Backdrop() {
    const std::optional<Image> picture = co_await Screenshot::CaptureAsync(kHeight);
    if (!picture) co_return Json::Map{{"error", "The game can't capture its screen right now."}};
    co_return co_await PictureOf(*picture);
}

// Lets the player see which piece of the running game it is.
Task<Json> UiDesignerHost::Highlight(Asked asked, int element) {
    constexpr int kMilliseconds = 900;
    if (const ScriptUi* const ui = EngineScripting::Options().scriptUi)
        for (const auto& layer : ui->Layers())
            for (const auto& view : layer->views) {
                const auto& shown = view->Content().bindings;
                if (layer->script->path != asked.script || view->name != asked.file) continue;
                if (element < 0 || element >= std::ssize(shown)) continue;
                doc::Element* const piece = shown[std::size_t(element)].element.get();
                const doc::Listener frame = piece->Paint([piece](ui::Painter& painter) { DrawFrame(*piece, painter); });
                piece->After(kMilliseconds, [piece, frame] { piece->Off(frame); });
            }
    co_return Json::Map{{"ok", true}};
}

// ---- The screen

// The game's own buttons lie in the upper corners of a run, and the pads for steering and throttle in the lower ones.
std::string UiDesignerHost::DeviceJson() {
    // Sizes of these controls, with their distance from the edges
    constexpr float kButtons = 90, kPadWide = 314, kPadHigh = 154;
    const int across = Screen::Width(), down = Screen::Height();
    const float width = std::round(float(kHeight) * float(across) / float(std::max(down, 1)));
    const auto control = [](float x, float y, float length, float height) {
        Json::Map box = BoxOf({x, y, length, height});
        return box.Set("label", "game controls");
    };
    return Json(Json::Map{{"width", across},
                          {"height", down},
                          {"safeArea", BoxOf({0, 0, float(across), float(down)})},
                          {"panel", Json::Map{{"width", width}, {"height", kHeight}}},
                          {"reserved", Json::List{control(0, 0, 240, kButtons), control(width - 170, 0, 170, kButtons),
                                                  control(0, kHeight - kPadHigh, kPadWide, kPadHigh),
                                                  control(width - kPadWide, kHeight - kPadHigh, kPadWide, kPadHigh)}},
                          {"maxInputShare", UiLimits().maxInputScreenShare}})
        .Serialize();
}

std::optional<std::string> UiDesignerHost::ScreenChange() {
    std::string now = DeviceJson();
    return now == screen_ ? std::nullopt : std::optional(screen_ = std::move(now));
}

}  // namespace game

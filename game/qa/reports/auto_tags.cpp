#include "game/qa/reports/auto_tags.h"

#include <algorithm>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "engine/scene/scenes.h"
#include "engine/types/value.h"
#include "engine/ui/survey.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/automation/interface.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/reports/short_text.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {
namespace {

constexpr double kTick = 0.5, kBetweenPresses = 0.2, kBetweenMaps = 8;  // seconds
constexpr std::size_t kLongestError = 200;

const char* SessionKind() {
    constexpr const char* kLaunches = "snagwire.autotag.launchCount";
    const int before = Preferences::Int(kLaunches);
    Preferences::Set(kLaunches, before + 1);
    return before ? "returning" : "first";
}

void TagQuality() { Snagwire::SetTag("qz.qualityLevel", Value(Quality::Detail()).Text()); }

// Called on any thread.
void NoteError(const LogEntry& entry) {
    const char* const kind = entry.kind == LogKind::Exception ? "Exception"
                             : entry.kind == LogKind::Error   ? "Error"
                             : entry.kind == LogKind::Assert  ? "Assert"
                                                              : nullptr;
    if (!kind || entry.message.empty() || entry.message.contains("[Snagwire")) return;
    Snagwire::SetTag("qz.lastLogError", std::string(kind) + ": " + FirstLetters(entry.message, kLongestError));
}

}  // namespace

const char* AspectOf(int width, int height) {
    if (width < 1 || height < 1) return "unknown";
    const float ratio = float(std::max(width, height)) / float(std::min(width, height));
    const bool upright = height > width;
    if (ratio >= 2.3f) return upright ? "portraitTall" : "ultrawide";
    if (ratio >= 1.9f) return upright ? "portrait" : "wide";
    if (ratio >= 1.5f) return upright ? "portrait" : "standard";
    return upright ? "portraitSquare" : "square";
}

static const char* GpuTier(int megabytes) { return megabytes >= 4096 ? "high" : megabytes >= 1024 ? "mid" : "low"; }

static const char* DpiBucket(float dpi) {
    constexpr std::pair<float, const char*> kLeast[] = {{480, "xxhigh"}, {320, "xhigh"}, {240, "high"}, {160, "mid"}};
    for (const auto& [least, name] : kLeast)
        if (dpi >= least) return name;
    return dpi > 0 ? "low" : "unknown";
}

const char* UptimeBucket(double seconds) {
    if (seconds < 60) return "0-1m";
    if (seconds < 300) return "1-5m";
    if (seconds < 1800) return "5-30m";
    return seconds < 3600 ? "30-60m" : "60m+";
}

SnagwireAutoTags::SnagwireAutoTags() {
    const auto focus = [](bool focused) {
        Snagwire::SetTag("qz.focused", focused ? "true" : "false");
        Snagwire::Breadcrumb("lifecycle", focused ? "foreground" : "background");
    };
    Snagwire::SetTag("qz.platform", Application::Info().platform);
    Snagwire::SetTag("qz.systemLanguage", Machine::Facts().language);
    Snagwire::SetTag("qz.graphicsApi", Graphics::Facts().version);
    Snagwire::SetTag("qz.renderPipeline", "BuiltIn");
    Snagwire::SetTag("qz.gpuTier", GpuTier(Graphics::Facts().megabytes));
    Snagwire::SetTag("qz.dpiBucket", DpiBucket(Screen::Dpi()));
    Snagwire::SetTag("qz.aspect", AspectOf(Screen::Width(), Screen::Height()));
    Snagwire::SetTag("qz.session", SessionKind());
    Snagwire::SetTag("qz.focused", Application::IsFocused() ? "true" : "false");
    focus_ = Lifecycle::Focused.Add(focus);
    log_ = Log::Listen(ListenOn::AnyThread, &NoteError);
    quality_ = Quality::OnDetailApplied.Add(&TagQuality);
    keys_ = Loop::Add(Turns::kKeysNoted, [this] { NoteKeys(); });
    TagQuality();
    FollowScenes();
}

void SnagwireAutoTags::FollowScenes() {
    const auto enter = [this](Scene scene) {
        const std::string from = SnagwireRuntime::Scene();
        if (from == scene.Name()) return;
        SnagwireRuntime::SetScene(scene.Name());
        const auto duration = int64_t((Time::Real() - std::exchange(sceneSince_, Time::Real())) * 1000);
        if (Time::Real() - std::exchange(parkedAt_, Time::Real()) > kBetweenMaps) ParkPressureSnapshot();
        Snagwire::Breadcrumb("scene_change", scene.Name(), {{"from", from}, {"duration_ms", std::to_string(duration)}});
    };
    enter(Scenes::Active());
    scene_ = Scenes::ActiveChanged.Add(enter);
}

void SnagwireAutoTags::Tick() {
    NotePresses();
    if (Time::Unscaled() < next_) return;
    next_ = Time::Unscaled() + kTick;
    Snagwire::SetTag("qz.orientation", Screen::Height() > Screen::Width() ? "Portrait" : "Landscape");
    Snagwire::SetTag("qz.network", Machine::Online() ? "wifi" : "none");
    Snagwire::SetTag("qz.uptimeBucket", UptimeBucket(Time::Real()));
}

// What a player pressed last tells more about a failure than most of the log.
void SnagwireAutoTags::NotePresses() {
    if (Time::Unscaled() < nextPress_) return;
    std::optional<ui::Pressable> pressed;
    for (const Touch& touch : Input::Touches())
        if (touch.phase == TouchPhase::Began && !pressed) pressed = ui::PressableAt(touch.position);
    if (!pressed && Input::Pressed(Key::MouseLeft)) pressed = ui::PressableAt(Input::MousePosition());
    if (pressed) Note(*pressed);
}

// Before the screen hears of the key: afterwards it may show something else.
void SnagwireAutoTags::NoteKeys() {
    if (Time::Unscaled() < nextPress_) return;
    if (!Input::Pressed(Key::Enter) && !Input::Pressed(Key::NumpadEnter) && !Input::Pressed(Key::PadA)) return;
    if (const std::optional<ui::Pressable> pressed = ui::PressableInFocus()) Note(*pressed);
}

void SnagwireAutoTags::Note(const ui::Pressable& pressed) {
    nextPress_ = Time::Unscaled() + kBetweenPresses;
    const std::string panel = PanelAt(pressed.place);
    if (panel.starts_with("Snagwire_")) return;  // a press on the report's own form would replace the one that matters
    Snagwire::SetTag("qz.lastUi", pressed.name);
    Snagwire::SetTag("qz.lastButton", pressed.name);
    const std::string canvas = pressed.path.substr(1, pressed.path.find('/', 1) - 1);
    Snagwire::SetTag("qz.lastCanvas", canvas);
    Snagwire::Breadcrumb("ui.press", pressed.name,
                         {{"path", pressed.path},
                          {"canvas", canvas},
                          {"scene", Scenes::Active().Name()},
                          {"label", "Button" + (pressed.text.empty() ? "" : ": " + pressed.text)},
                          {"panel", panel}});
}

}  // namespace game

#include "game/qa/support/report_forms.h"

#include <algorithm>
#include <array>

#include "engine/input/screen.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/util/trim.h"
#include "game/qa/reports/short_text.h"
#include "game/screens/designer/references/picture_edits.h"

using namespace engine;
using engine::ui::FontStyle;
namespace gui = engine::ui::gui;

namespace game {
namespace {

constexpr std::array<const char*, 4> kSevNames{"low", "medium", "high", "critical"};
constexpr std::array<std::string_view, 4> kSevLabels{"Low", "Medium", "High", "Critical"};

int ChooseSeverity(int chosen) {
    std::array<std::string, kSevLabels.size()> said;
    std::ranges::transform(kSevLabels, said.begin(), &Said);
    const std::array<std::string_view, 4> names{said[0], said[1], said[2], said[3]};
    return gui::Grid(chosen, names, 4);
}

// A sheet in the middle, and nothing below it can be pressed or hears a key.
void BeginSheet(float width, float height, float dim) {
    gui::KeepKeys();
    const float across = float(Screen::Width()), down = float(Screen::Height());
    gui::Look veil = gui::Skin(gui::Part::Box);
    veil.normal.fill = Colour::Black().WithAlpha(dim);
    gui::Area({0, 0, across, down}, &veil);
    gui::End();
    gui::Area({(across - width) / 2, (down - height) / 2, width, height}, &gui::Skin(gui::Part::Box));
}

gui::Look Letters(float size, FontStyle style, Colour colour, bool wrap = false) {
    gui::Look look = gui::Skin(gui::Part::Label);
    look.size = size, look.style = style, look.wrap = wrap, look.markup = false;
    look.normal.text = colour;
    return look;
}

bool Submit(const std::string& title, const char* text, gui::As as = {}) {
    gui::enabled = !Trim(title).empty();
    const bool pressed = gui::Button(Said(text), as);
    gui::enabled = true;
    return pressed;
}

}  // namespace

// ---- A bug

void BugReportUI::Init(std::function<void(BugReportData)> onSubmit, std::function<void()> onCancel) {
    onSubmit_ = std::move(onSubmit), onCancel_ = std::move(onCancel);
}

BugReportData BugReportUI::Typed() const { return {title_, desc_, kSevNames[std::size_t(sev_)]}; }

void BugReportUI::OnGui() {
    BeginSheet(400, 280, 0.6f);
    gui::Label(Said("Bug Report"));
    gui::Space(5);
    gui::Label(Said("Title:"));
    title_ = gui::Field(title_);
    gui::Label(Said("Description:"));
    desc_ = gui::Field(desc_, 3, {.height = 60});
    sev_ = ChooseSeverity(sev_);
    gui::Stretch();
    gui::Row();
    const bool cancels = gui::Button(Said("Cancel")) || gui::Cancelled(), sends = Submit(title_, "Submit");
    gui::End();
    gui::End();
    if (cancels && onCancel_) onCancel_();
    else if (sends && onSubmit_) onSubmit_(Typed());
}

void BugReportUI::Describe(Type<BugReportUI>& t) { t.Name("BugReportUI").Base<Behaviour>(); }

// ---- A crash

void CrashReportUI::Init(CrashReportContext context, std::function<void(CrashReportResult)> onSubmit,
                         std::function<void()> onDismiss) {
    constexpr std::size_t kTitle = 120;  // letters
    context_ = std::move(context), onSubmit_ = std::move(onSubmit), onDismiss_ = std::move(onDismiss);
    if (!context_.exceptionMessage.empty()) title_ = FirstLetters(context_.exceptionMessage, kTitle);
    if (const auto picture = ReadImage(context_.screenshotJpg)) thumbnail_ = &TextureOf("crash", *picture);
}

void CrashReportUI::OnDestroy() { Destroy(thumbnail_.Get()); }

void CrashReportUI::ShowWhatIsKnown() {
    gui::Row();
    if (thumbnail_) gui::Picture(*thumbnail_, {.height = 160});
    else if (!context_.videoPath.empty())
        gui::Label(Said("Video available\n(preview on device)"),
                   {.look = &gui::Skin(gui::Part::Box), .width = 180, .height = 160});
    gui::Column();
    if (!context_.exceptionMessage.empty()) {
        const gui::Look look = Letters(16, FontStyle::Bold, {1, 0.5f, 0.5f}, true);
        gui::Label(context_.exceptionMessage, {.look = &look, .height = 40});
    }
    if (!context_.stackTrace.empty()) {
        const gui::Look look = Letters(11, FontStyle::Normal, Colour::White(), true);
        stackScroll_ = gui::Scroll(stackScroll_, {.height = 110});
        gui::Label(context_.stackTrace, {.look = &look});
        gui::End();
    }
    gui::End();
    gui::End();
}

void CrashReportUI::OnGui() {
    BeginSheet(std::min(float(Screen::Width()) - 40, 700.f), std::min(float(Screen::Height()) - 40, 650.f), 0.85f);
    const gui::Look heading = Letters(18, FontStyle::Bold, {1, 0.3f, 0.3f});
    gui::Label(Said("Crash Report"), {.look = &heading});
    gui::Space(4);
    constexpr int kRoomForAll = 560;  // pixels: in a lower window, details are left out so that the buttons fit
    if (Screen::Height() >= kRoomForAll) ShowWhatIsKnown();
    gui::Space(8);
    gui::Label(Said("Title:"));
    title_ = gui::Field(title_);
    gui::Label(Said("Description (what were you doing?):"));
    desc_ = gui::Field(desc_, 3, {.height = 60});
    gui::Space(4);
    gui::Label(Said("Severity:"));
    sev_ = ChooseSeverity(sev_);
    gui::Space(4);
    gui::Row();
    if (!context_.videoPath.empty()) includeVideo_ = gui::Toggle(includeVideo_, Said("Include video"));
    includeLogs_ = gui::Toggle(includeLogs_, Said("Include logs"));
    gui::End();
    gui::Stretch();
    gui::Row();
    const bool leaves = gui::Button(Said("Dismiss"), {.height = 35});
    gui::Stretch();
    gui::tint = {0.3f, 0.8f, 0.3f};
    const bool sends = Submit(title_, "Submit Report", {.width = 150, .height = 35});
    gui::tint = Colour::White();
    gui::End();
    gui::End();
    if (leaves && onDismiss_) onDismiss_();
    else if (sends && onSubmit_) onSubmit_({title_, desc_, kSevNames[std::size_t(sev_)], includeVideo_, includeLogs_});
}

void CrashReportUI::Describe(Type<CrashReportUI>& t) { t.Name("CrashReportUI").Base<Behaviour>(); }

// ---- A script

void PermissionUI::Init(std::string name, std::string description, std::function<void(PermissionResult)> onAnswer) {
    name_ = std::move(name), desc_ = std::move(description), onAnswer_ = std::move(onAnswer);
}

void PermissionUI::OnGui() {
    BeginSheet(400, 180, 0.6f);
    gui::Label(Said("Script Permission"));
    gui::Space(8);
    const gui::Look plain = Letters(gui::Skin(gui::Part::Label).size, FontStyle::Normal, Colour::White(), true);
    gui::Label(Said("Run: ") + name_, {.look = &plain});
    if (!desc_.empty()) gui::Label(desc_, {.look = &plain, .height = 50});
    gui::Stretch();
    gui::Row();
    std::optional<PermissionResult> answer;
    if (gui::Button(Said("Allow Once"))) answer = PermissionResult::AllowOnce;
    if (gui::Button(Said("Always Allow"))) answer = PermissionResult::AllowAlways;
    if (gui::Button(Said("Deny"))) answer = PermissionResult::Deny;
    gui::End();
    gui::End();
    if (answer && onAnswer_) onAnswer_(*answer);
}

void PermissionUI::Describe(Type<PermissionUI>& t) { t.Name("PermissionUI").Base<Behaviour>(); }

}  // namespace game

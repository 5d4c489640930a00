#include "game/screens/designer/dialogs/poster_dialog.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/screens/posing/truck_live_preview_renderer.h"
#include "game/screens/posing/truck_pose_preview.h"

using namespace engine;

namespace game {

using Dialog = AIPosterGenerationDialog;

static std::string Upper(std::string text) {
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
    return text;
}

// ---- The truck in the viewer

void Dialog::BuildExtras(doc::Element& root) {
    const TruckPosePreview* const pose = TruckPosePreview::Instance();
    const auto viewer = root.Find("viewer");
    if (!pose || !pose->Truck()) return;
    live_ = &TruckLivePreviewRenderer::Begin(*pose->Truck(), config_.outputSize.width, config_.outputSize.height);
    root.Find("viewer-placeholder")->Remove();
    ShowLive();
    WireViewerCameraGestures(*viewer);
}

void Dialog::OnUnwire() {
    fadingBack_.Stop();
    if (live_) Destroy(&live_->GetObject());
    AIGenerationDialog::OnUnwire();
}

void Dialog::ShowLive() const {
    if (live_ && live_->target && !HasResult()) Part("viewer")->Inline().BackgroundImage(doc::Picture(live_->target.Get()));
}

// A result lies over the film, until an option is changed.
void Dialog::ResultShown(bool shown) {
    ShowPart("assign-btn", shown && config_.onAssign);
    ShowStyle();
    if (!shown) ShowLive();
}

void Dialog::WireViewerCameraGestures(doc::Element& viewer) {
    constexpr float OrbitDegreesPerPixel = 0.25f, DistancePerWheelNotch = 0.08f;
    const auto active = [this] { return live_ && !HasResult() && !IsRunning(); };
    WireCallback<doc::PointerDown>(viewer.shared_from_this(), [active, at = &viewer](doc::PointerDown& e) {
        if (active()) at->Capture(e.pointer);
    });
    WireCallback<doc::PointerMove>(viewer.shared_from_this(), [this, active, at = &viewer](doc::PointerMove& e) {
        if (active() && at->Holds(e.pointer))
            live_->AdjustOrbit(e.delta.x * OrbitDegreesPerPixel, -e.delta.y * OrbitDegreesPerPixel);
    });
    WireCallback<doc::PointerUp>(viewer.shared_from_this(), [at = &viewer](doc::PointerUp& e) { at->Release(e.pointer); });
    WireCallback<doc::Wheel>(viewer.shared_from_this(), [active](doc::Wheel& e) {
        TruckPosePreview* const pose = TruckPosePreview::Instance();
        if (!active() || !pose) return;
        pose->SetDistanceMul(pose->Current().distanceMul + e.turn.y * DistancePerWheelNotch);
        e.Stop();
    });
}

// ---- Truck and poster fade into each other

namespace {

constexpr double kFade = 0.25;  // seconds, as the style sheet has it

struct FadedOut {
    const doc::Ptr<doc::Element> viewer;

    explicit FadedOut(doc::Ptr<doc::Element> faded) : viewer(std::move(faded)) { viewer->Class("fade-out"); }
    FadedOut(const FadedOut&) = delete;
    ~FadedOut() { viewer->Class("fade-out", false); }
};

}  // namespace

Task<bool> Dialog::ApplyResult(EventRef event, Cancel cancel) {
    const FadedOut faded(Part("viewer"));
    co_await RealSeconds(kFade);
    co_return co_await AIGenerationDialog::ApplyResult(std::move(event), std::move(cancel));
}

Task<> Dialog::FadeBackToLivePreview() {
    const FadedOut faded(Part("viewer"));
    ShowPart("assign-btn", false);
    co_await RealSeconds(kFade);
    DropResult();
}

// ---- Options pose it

static Vec2 TitleBiasForOption(std::string_view option) {
    static constexpr std::pair<std::string_view, Vec2> kBiases[] = {{"top_horizontal", {0, 0.2f}},
                                                                    {"bottom_horizontal", {0, -0.2f}},
                                                                    {"vertical_left", {-0.2f, 0}},
                                                                    {"vertical_right", {0.2f, 0}},
                                                                    {"diagonal_slash", {0.15f, 0.15f}}};
    const auto found = std::ranges::find(kBiases, option, &std::pair<std::string_view, Vec2>::first);
    return found == std::end(kBiases) ? Vec2() : found->second;
}

void Dialog::Pose() const {
    if (live_) live_->ResetOrbit();
    if (TruckPosePreview* const pose = TruckPosePreview::Instance())
        pose->SetPose(pills_.AggregateRotation().value_or(Vec3()), 1.5f,
                      pills_.AggregateFov().value_or(TruckPosePreview::DefaultFov));
}

void Dialog::PillsShown() {
    Pose();
    ShowStyle();
}

void Dialog::PillPicked(const std::string& group, const OptionPills::Option& option, bool) {
    if (option.Rotation) Pose();
    else if (TruckPosePreview* const pose = TruckPosePreview::Instance(); pose && option.Fov) pose->SetFov(*option.Fov, 1);
    if (Upper(group) == "STYLE") ShowStyle();
    if (Upper(group) == "TRUCK_NAME_POSITION" && live_) live_->pivotBias = TitleBiasForOption(option.Key);
    if (HasResult() && !fadingBack_.Running()) fadingBack_ = StartRoutine(FadeBackToLivePreview());
}

// Shows a sample of the style behind the truck, and a note that it is only a sample.
void Dialog::ShowStyle() const {
    const OptionPills::Option* const style = pills_.SelectedOption("STYLE");
    ShowPart("style-backdrop", true);  // always shown, since posters lie over it and fade into it
    ShowPart("style-note", style && !HasResult());
    const std::string folder = "PosterThumbs/";
    Texture* sample = style ? Assets::Load<Texture>(folder + style->Key) : nullptr;
    if (!sample) sample = Assets::Load<Texture>(folder + "__custom__");
    Part("style-backdrop")->Inline().BackgroundImage(doc::Picture(sample));
    if (style)
        Part<doc::Text>("style-note")
            ->Set(!style->Note.empty()
                      ? style->Note
                      : Language::GetTranslation(
                            LanguageKey("livery_note_sample_only_design_and_colors",
                                        "NOTE: Sample only. Design and colors change based on truck design and pose.")));
}

// Options that pose the truck can't be described in the player's own words.
bool Dialog::AllowsCustom(const OptionPills::Group& group) const {
    const std::string told = Upper(group.Key + " " + group.Label);
    return std::ranges::none_of(
        std::initializer_list<const char*>{"POSE", "MOVE", "TRICK", "NAME_POSITION", "NAME LAYOUT", "NAME POSITION"},
        [&](const char* word) { return told.contains(word); });
}

void Dialog::Describe(Type<Dialog>& t) { t.Name("AIPosterGenerationDialog").Base<AIGenerationDialog>(); }

}  // namespace game

#include <fmt/format.h>

#include <set>

#include "engine/assets/assets.h"
#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/ui/binding/data_binding.h"
#include "game/framework/ui/lists/snap_effects.h"
#include "game/framework/ui/lists/virtualized_grid.h"
#include "game/framework/ui/screens/new_content_popup.h"
#include "game/framework/ui/screens/on_screen_keyboard.h"
#include "game/framework/ui/screens/small_screens.h"
#include "game/framework/ui/widgets/bubble_select.h"
#include "game/framework/ui/widgets/colour_pickers.h"
#include "game/framework/ui/widgets/layouts.h"
#include "game/framework/ui/widgets/number_displays.h"
#include "game/framework/ui/widgets/option_rows.h"
#include "game/framework/ui/widgets/touch_widgets.h"
#include "game/screens/menus/back_button.h"
#include "game/screens/menus/motions.h"

// The pages of scenes/gallery/widgets. Each shows how a screen talks to a family of widgets.
namespace game {

using namespace engine;

// Writes what happened below the plate, where people and tours can read it.
class GalleryPage : public Behaviour {
public:
    void Say(std::string what) const {
        if (const Transform* answer = GetTransform().Root().Find("answer"))  // a page that is opened on its own has none
            answer->Get<canvas::Label>()->text = std::move(what);
    }
    void Tell(const Value& value) const { Say("Now " + value.Text()); }

    static void Describe(Type<GalleryPage>& t) {
        t.Name("GalleryPage").Base<Behaviour>();
        t.Method("Say", &GalleryPage::Say);
        t.Method("Tell", &GalleryPage::Tell);
    }
};

class GalleryOptions final : public GalleryPage {
public:
    void OnStart() override { locked_->Disable(LanguageKey("gallery_sign_in_to_play_online"), localizer_); }

    static void Describe(Type<GalleryOptions>& t) {
        t.Name("GalleryOptions").Base<GalleryPage>();
        t.Field("locked", &GalleryOptions::locked_);
        t.Field("volume", &GalleryOptions::volume_);
        t.Field("damage", &GalleryOptions::damage_);
        t.Method("Reset", &GalleryOptions::Reset);
    }

private:
    void Reset() {
        volume_->SetSliderValue(60, false);
        Say(damage_->Toggled() ? "Volume as it was" : "All as it was");
        damage_->ToggleState(true, false);
    }

    Ref<OptionsMenuRowSlider> volume_;
    Ref<OptionsMenuRowToggle> damage_;
    Ref<OptionsMenuRowComponent> locked_;
    Localizer localizer_;
};

class GalleryButtons final : public GalleryPage, SwipeInputZone::IListener {
public:
    void OnStart() override { zone_->RegisterListener(this); }

    static void Describe(Type<GalleryButtons>& t) {
        t.Name("GalleryButtons").Base<GalleryPage>();
        t.Field("zone", &GalleryButtons::zone_);
        t.Method("Count", &GalleryButtons::Count);
        t.Method("Steer", &GalleryButtons::Steer);
        t.Method("ShowNews", &GalleryButtons::ShowNews);
        t.Method("ShowBusy", &GalleryButtons::ShowBusy);
    }

private:
    void Count() { Say(fmt::format("Clicks: {}", ++clicks_)); }
    void Steer(Vec2 axis) const {
        if (axis.x != 0) Say(axis.x < 0 ? "Steered left" : "Steered right");
    }
    void Up() override {}
    void Down() override {}
    void Left() override { Say("To the left"); }
    void Right() override { Say("To the right"); }

    void ShowNews() {
        NewContentMultiPageVideoPreviewPopupUI::Create("scenes/gallery/widgets/News", [this] { Say("All read"); }, {});
    }
    void ShowBusy() { StartRoutine(BeBusy()); }
    Task<> BeBusy() {
        FullscreenSpinnerMenu cover;
        cover.SetMessage("Painting your truck ...");
        cover.SetBackgroundOpacity(0.85f);
        cover.SetActive(true);
        co_await RealSeconds(1);
        Say("Painted");
    }

    Ref<SwipeInputZone> zone_;
    int clicks_ = 0;
};

class GalleryGrid final : public VirtualizedGridScroll<canvas::RectTransform> {
public:
    static void Describe(Type<GalleryGrid>& t) { t.Name("GalleryGrid").Base<VirtualizedGrid>(); }
};

class GalleryLists final : public GalleryPage {
public:
    void OnStart() override {
        trucks_->onItemFocus.Add(this, &GalleryLists::OnFocus);
        dots_->onBubbleClicked.Add(this, &GalleryLists::OnDot);
        grid_->Configure(*scroll_, *Assets::Load<canvas::RectTransform>("UI/parts/canvas/Card"));
        grid_->SetData(1000, [this](canvas::RectTransform& card, int item) {
            card.Get<canvas::Label>(Where::Below)->text = fmt::format("{} {}", stages_ ? "STAGE" : "LEVEL", item + 1);
        });
    }
    void OnUpdate() override {
        before_->interactable = trucks_->CanMoveLeft() || trucks_->CanMoveUp();
        after_->interactable = trucks_->CanMoveRight() || trucks_->CanMoveDown();
    }

    static void Describe(Type<GalleryLists>& t) {
        t.Name("GalleryLists").Base<GalleryPage>();
        t.Field("trucks", &GalleryLists::trucks_);
        t.Field("dots", &GalleryLists::dots_);
        t.Field("scroll", &GalleryLists::scroll_);
        t.Field("grid", &GalleryLists::grid_);
        t.Field("before", &GalleryLists::before_);
        t.Field("after", &GalleryLists::after_);
        t.Method("Rename", &GalleryLists::Rename);
        t.Method("Mark", &GalleryLists::Mark);
        t.Method("Confine", &GalleryLists::Confine);
    }

private:
    void Rename() {
        stages_ = !stages_;
        grid_->RefreshVisible();
    }
    // Marks the chosen one with a red dot, or unmarks it.
    void Mark() {
        const int at = trucks_->SelectedIndex();
        if (marked_.erase(at)) dots_->RemoveBubbleStyling(at);
        else dots_->SetBubbleStyling(at, {.tint = *Colour::FromHex("f0553a")}), marked_.insert(at);
    }
    void Confine(bool on) {
        trucks_->constrained = on;
        trucks_->SetConstraintLimits(0, 3);
        dots_->SetBubblesEnabled(!on);
        if (on) dots_->RemoveAllBubbleStyling(), marked_.clear();
        Say(on ? "Only the first three" : "All of them");
    }

    void OnFocus(canvas::RectTransform* item, int index, int) {
        dots_->SetSelected(index);
        Say("At " + item->Get<canvas::Label>(Where::Below)->text);
    }
    void OnDot(int index) { trucks_->MoveTo(index, false); }

    Ref<ScrollRectSnap> trucks_;
    Ref<BubbleSelect> dots_;
    Ref<canvas::ScrollView> scroll_;
    Ref<GalleryGrid> grid_;
    Ref<canvas::Selectable> before_, after_;
    std::set<int> marked_;
    bool stages_ = false;
};

class GalleryColour final : public GalleryPage {
public:
    void OnStart() override {
        picker_->SetAllowAlphaChannel(true);
        picker_->SetColor(sample_->colour = *Colour::FromHex("e4601a"));
        picker_->onColorChanged.Add(this, &GalleryColour::OnPicked);
    }

    static void Describe(Type<GalleryColour>& t) {
        t.Name("GalleryColour").Base<GalleryPage>();
        t.Field("picker", &GalleryColour::picker_);
        t.Field("sample", &GalleryColour::sample_);
    }

private:
    void OnPicked(ColorPickerGroup&, Colour colour) {
        sample_->colour = colour;
        Say("Paint " + colour.Hex(true));
    }

    Ref<ColorPickerGroup> picker_;
    Ref<canvas::Image> sample_;
};

class GalleryNumbers final : public GalleryPage {
public:
    void OnStart() override {
        slider_->changed.Add(this, &GalleryNumbers::Show);
        Show(slider_->Value());
    }

    static void Describe(Type<GalleryNumbers>& t) {
        t.Name("GalleryNumbers").Base<GalleryPage>();
        t.Field("slider", &GalleryNumbers::slider_);
        t.Field("score", &GalleryNumbers::score_);
        t.Field("timer", &GalleryNumbers::timer_);
        t.Field("bar", &GalleryNumbers::bar_);
        t.Field("ring", &GalleryNumbers::ring_);
        t.Field("segments", &GalleryNumbers::segments_);
        t.Field("line", &GalleryNumbers::line_);
        t.Method("ShowMinutes", &GalleryNumbers::ShowMinutes);
    }

private:
    void Underline() {
        const Transform &first = score_->FirstDigitTransform().GetTransform(),
                        &last = score_->LastDigitTransform().GetTransform();
        line_->GetTransform().SetPosition((first.Position() + last.Position()) / 2);
        line_->Rectangle().SetSizeDelta({last.LocalPosition().x - first.LocalPosition().x, 6});
        line_->colour = score_->TintColor();
    }
    void ShowMinutes() {
        timer_->SetShowMinutes(!timer_->ShowMinutes());
        Say(fmt::format("{} signs for {} thousandths", timer_->ActiveGlyphCount(), timer_->MilliSeconds()));
    }
    void Show(float share) {
        score_->SetScore(share * share * 2'345'678);
        score_->SetTintColor(Lerp(*Colour::FromHex("f6ead6"), *Colour::FromHex("ffc53d"), share));
        Underline();
        timer_->SetSeconds(share * 208.64f);
        bar_->SetProgress(share);
        ring_->SetProgress(share);
        segments_->SetCurrentSegments(RoundToInt(double(share) * segments_->MaxSegments()));
        Say(fmt::format("{:.0f} percent", share * 100));
    }

    Ref<canvas::Slider> slider_;
    Ref<UVScoreDisplay> score_;
    Ref<UVTimer> timer_;
    Ref<ProgressBar> bar_, ring_;
    Ref<SegmentedBar> segments_;
    Ref<canvas::Image> line_;
};

class GalleryKeys final : public GalleryPage {
public:
    void OnStart() override {
        OnScreenKeyboardUI& keys = *keyboard_;
        OnScreenKeyboardTextField& field = *keys.previewField;
        const auto on = [](const Ref<canvas::Button>& button, auto call) { button->clicked.Add(call).Forget(); };
        for (const auto& key : keys.keys)
            on(key, [&field, key] {
                if (!field.CanInsertCharacter(field.Text(), field.edit.Caret(), key->GetCharacter())) return;
                field.edit.Insert(key->Text()->text);
                field.Move(field.edit.Caret());
            });
        on(keys.backSpace, [&field] {
            field.edit.Take({.key = Key::Backspace});
            field.Move(field.edit.Caret());
        });
        on(keys.capsLock, [&keys] { keys.SetCaps(!keys.CapsEnabled()); });
        on(keys.symbols, [this] {
            keyboard_->SetKeyboardMode((symbols_ = !symbols_) ? KeyboardMode::Symbol : KeyboardMode::Alphanumeric);
        });
        on(keys.left, [&field] { field.MoveLeft(); });
        on(keys.right, [&field] { field.MoveRight(); });
        on(keys.enter, [this, &field] {
            Say("Typed " + field.Text());
            field.MoveToEnd();
            // moving the focus alone would never lead out of the on-screen keys
            GetTransform().Root().Find("tabs/keys_tab")->Get<canvas::Selectable>()->Select();
        });
    }

    static void Describe(Type<GalleryKeys>& t) {
        t.Name("GalleryKeys").Base<GalleryPage>();
        t.Field("keyboard", &GalleryKeys::keyboard_);
    }

private:
    Ref<OnScreenKeyboardUI> keyboard_;
    bool symbols_ = false;
};

// Stands in scenes/gallery/pieces.
class GalleryPieces final : public GalleryPage, public IBackButtonReceiver {
public:
    void OnStart() override {
        clock_->Bind(DateTime::Now());
        stage_->SetItemOffset({0, 0, -200});  // the item stands in front of its panel, however deep that is
        stage_->SetItemRotation(Quat::Euler({0, 150, 0}));
        ShowNext();
    }
    bool OnEscapeKey() override {
        Say("Back");
        return true;
    }

    static void Describe(Type<GalleryPieces>& t) {
        t.Name("GalleryPieces").Base<GalleryPage>();
        t.Field("clock", &GalleryPieces::clock_);
        t.Field("stage", &GalleryPieces::stage_);
        t.Method("Ring", &GalleryPieces::Ring);
        t.Method("ShowNext", &GalleryPieces::ShowNext);
        t.Method("Zoom", &GalleryPieces::Zoom);
        t.Method("Turn", &GalleryPieces::Turn);
    }

private:
    void ShowNext() {
        constexpr const char* kModels[] = {"Assets/Scenes/Levels/Props/stacked_tyres", "Primitives/Cylinder"};
        if (SceneObject* const before = stage_->DisplayItem()) Destroy(before);
        auto& model = Instantiate(*Assets::Load<SceneObject>(kModels[next_++ % 2]));
        model.Add<ModelSpin>();
        stage_->SetDisplayItem(&model);
    }
    void Turn() const { stage_->SetItemRotation(stage_->ItemRotation() * Quat::Euler({0, 45, 0})); }
    void Zoom(bool near) const { stage_->SetInnerPadding(near ? 1 : 0.6f); }
    void Ring() const { Say(TaggedEvents::Invoke("GalleryBell") ? "Somebody heard it" : "Nobody listens"); }

    Ref<DateTimeBind> clock_;
    Ref<ItemDisplayPanel> stage_;
    int next_ = 0;
};

}  // namespace game

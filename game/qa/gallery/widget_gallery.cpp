#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "game/framework/ui/lists/snap_effects.h"
#include "game/framework/ui/lists/virtualized_grid.h"
#include "game/framework/ui/screens/new_content_popup.h"
#include "game/framework/ui/screens/on_screen_keyboard.h"
#include "game/framework/ui/screens/small_screens.h"
#include "game/framework/ui/widgets/bubble_select.h"
#include "game/framework/ui/widgets/colour_pickers.h"
#include "game/framework/ui/widgets/number_displays.h"
#include "game/framework/ui/widgets/option_rows.h"
#include "game/framework/ui/widgets/touch_widgets.h"

// The pages of scenes/gallery/widgets. Each shows how a screen talks to a family of widgets.
namespace game {

using namespace engine;

// Writes what happened below the plate, for the eye and for tours.
class GalleryPage : public Behaviour {
public:
    void Say(std::string what) const {
        if (const Transform* answer = GetTransform().Root().Find("answer"))  // a page on its own has none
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
    }

private:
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
        grid_->SetData(1000, [](canvas::RectTransform& card, int item) {
            card.Get<canvas::Label>(Where::Below)->text = fmt::format("LEVEL {}", item + 1);
        });
    }

    static void Describe(Type<GalleryLists>& t) {
        t.Name("GalleryLists").Base<GalleryPage>();
        t.Field("trucks", &GalleryLists::trucks_);
        t.Field("dots", &GalleryLists::dots_);
        t.Field("scroll", &GalleryLists::scroll_);
        t.Field("grid", &GalleryLists::grid_);
    }

private:
    void OnFocus(canvas::RectTransform* item, int index, int) {
        dots_->SetSelected(index);
        Say("At " + item->Get<canvas::Label>(Where::Below)->text);
    }
    void OnDot(int index) { trucks_->MoveTo(index, false); }

    Ref<ScrollRectSnap> trucks_;
    Ref<BubbleSelect> dots_;
    Ref<canvas::ScrollView> scroll_;
    Ref<GalleryGrid> grid_;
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
    }

private:
    void Show(float share) {
        score_->SetScore(share * share * 2'345'678);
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
};

class GalleryKeys final : public GalleryPage {
public:
    void OnStart() override {
        OnScreenKeyboardUI& keys = *keyboard_;
        OnScreenKeyboardTextField& field = *keys.previewField;
        const auto on = [](const Ref<canvas::Button>& button, auto call) { button->clicked.Add(call).Forget(); };
        for (const auto& key : keys.keys)
            on(key, [&field, key] {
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
            GetTransform().Root().Find("tabs/keys_tab")->Get<canvas::Selectable>()->Select();  // moves never leave the keys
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

}  // namespace game

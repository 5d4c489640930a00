#include <array>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/markup.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/document/color_wheel.h"
#include "game/editor/inspector/document/frame.h"
#include "game/editor/inspector/document/rows.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game::DocumentRows {
namespace {

struct ColorRow {
    BoundMember bound;
    std::string title;
    ColorRules rules;
    std::function<void(bool)> onShowHidePopup;
    doc::Element& swatch;
    doc::Label& hex;

    void Show(Colour colour) const {
        swatch.Inline().BackgroundColour(rules.Shown(colour));
        hex.Set(rules.HexString(colour));
    }
};

constexpr int kGridColumns = 12, kGridRows = 5;  // the size of UI/color_swatch_grid
constexpr std::array<std::pair<const char*, float Colour::*>, 4> kChannels{{{"cpick-slider-r", &Colour::r},
                                                                            {"cpick-slider-g", &Colour::g},
                                                                            {"cpick-slider-b", &Colour::b},
                                                                            {"cpick-slider-a", &Colour::a}}};

// Each change is shown at once. Apply turns them into one edit; closing the picker in any other way takes them back.
class ColorPicker final : public Popup {
public:
    ColorPicker(const ColorRow& row, const doc::Markup& markup)
        : row_(row),
          root_(markup.Clone()),
          wheel_(*root_->Find<ColorWheel>("cpick-wheel")),
          hex_(*root_->Find<doc::TextField>("cpick-hex")),
          opening_(row.bound.Snapshot()),
          live_(row.rules.Shown(ColorOf(row.bound.Get()))) {}

    void Show(doc::Element& host) {
        root_->Find("colorpicker-overlay")->Class("no-alpha", !row_.rules.allowTransparency);
        root_->Find<doc::Label>("cpick-title")->Set(Translated(row_.title));
        WireButton("cpick-default", LanguageKey("Default", "Default"),
                   [this] { SetLive(row_.rules.defaultColor), Apply(); });
        WireButton("cpick-cancel", LanguageKey("Cancel", "Cancel"), [this] { Close(true); });
        WireButton("cpick-apply", LanguageKey("Apply", "Apply"), [this] { Apply(); });
        wheel_.changed.Add([this](Colour colour) { SetLive(colour.WithAlpha(live_.a), &wheel_); }).Forget();
        WireSliders();
        WireHex();
        WireGrid(*root_->Find("cpick-grid"));
        Synchronise(nullptr);
        Open(host, row_.swatch, root_, row_.onShowHidePopup);
    }

private:
    void WireButton(std::string_view name, const LanguageKey& text, std::function<void()> clicked) {
        doc::Button& button = *root_->Find<doc::Button>(name);
        button.Set(Language::GetTranslation(text));
        // keeps the picker alive until the click has been handled
        button.clicked.Add([this, clicked] { shared_from_this(), clicked(); }).Forget();
    }

    void WireSliders() {
        for (const auto& [name, channel] : kChannels)
            root_->Find(name)->On<doc::Changed<float>>([this, channel = channel](doc::Changed<float>& moved) {
                Colour colour = live_;
                colour.*channel = moved.now;
                SetLive(colour);
            });
    }

    void WireHex() {
        hex_.edit.limit = row_.rules.allowTransparency ? 9 : 7;
        hex_.On<doc::FocusOut>([this](doc::FocusOut&) { Synchronise(nullptr); });
        hex_.On<doc::Changed<std::string>>([this](doc::Changed<std::string>& typed) {
            std::string digits = typed.now;
            std::erase_if(digits, [](char letter) { return letter == '#' || letter == ' '; });
            const std::optional<Colour> colour = Colour::FromHex(digits);
            if (colour && digits.size() == 6) SetLive(colour->WithAlpha(live_.a), &hex_);
            else if (colour && digits.size() == 8 && row_.rules.allowTransparency) SetLive(*colour, &hex_);
        });
    }

    void WireGrid(doc::Element& grid) {
        gridTexture_ = Assets::Load<Texture>("UI/color_swatch_grid");
        grid.On<doc::PointerDown>([this, &grid](doc::PointerDown& press) {
            grid.Capture(press.pointer);
            SampleGrid(grid, press.local);
        });
        grid.On<doc::PointerMove>([this, &grid](doc::PointerMove& move) {
            if (grid.Holds(move.pointer)) SampleGrid(grid, move.local);
        });
        grid.On<doc::PointerUp>([&grid](doc::PointerUp& release) { grid.Release(release.pointer); });
        WireGridKeys(grid);
    }

    // Keys move a frame from colour to colour, and leave the grid at the top and the bottom. Submit takes the colour in the
    // frame.
    void WireGridKeys(doc::Element& grid) {
        grid.focusable = true;
        doc::Element& frame = AddPiece(grid, "cpick-frame");
        frame.picks = false;
        const auto place = [this, &frame] {
            frame.Inline().Left(doc::Percent(100.f * float(column_) / kGridColumns));
            frame.Inline().Top(doc::Percent(100.f * float(line_) / kGridRows));
        };
        place();
        grid.On<doc::Step>([this, place](doc::Step& step) {
            const int line = line_ + int(step.direction.y);
            if (line < 0 || line >= kGridRows) return;
            step.Stop();
            line_ = line;
            column_ = std::clamp(column_ + int(step.direction.x), 0, kGridColumns - 1);
            place();
        });
        grid.On<doc::Submit>([this, &grid](doc::Submit&) {
            const Vec2 middle{(float(column_) + 0.5f) / kGridColumns, (float(line_) + 0.5f) / kGridRows};
            const Rect area = grid.ContentRect();
            SampleGrid(grid, {middle.x * area.width, middle.y * area.height});
        });
    }

    void SampleGrid(const doc::Element& grid, Vec2 at) {
        const Rect area = grid.ContentRect();
        if (!gridTexture_ || !(area.width > 0 && area.height > 0)) return;
        const auto middleOfPixel = [](float share, int pixels) {
            return (float(std::clamp(int(share * float(pixels)), 0, pixels - 1)) + 0.5f) / float(pixels);
        };
        const Vec2 point{middleOfPixel(at.x / area.width, gridTexture_->Width()),
                         middleOfPixel(1 - at.y / area.height, gridTexture_->Height())};
        SetLive(gridTexture_->Sample(point).WithAlpha(live_.a));
    }

    void SetLive(Colour colour, const doc::Element* source = nullptr) {
        live_ = row_.rules.Shown(colour);
        Synchronise(source);

        row_.bound.Write(ColorFor(*row_.bound.member, live_));
    }

    void Synchronise(const doc::Element* source) {
        if (source != &wheel_) wheel_.SetValueWithoutNotify(live_);
        if (source != &hex_) hex_.SetQuietly(live_.Hex(row_.rules.allowTransparency));
        for (const auto& [name, channel] : kChannels) root_->Find<doc::Slider>(name)->SetQuietly(live_.*channel);
        root_->Find("cpick-preview")->Inline().BackgroundColour(live_);
    }

    void Apply() {
        applied_ = true;
        row_.bound.PushEditHistory(opening_);
        Close(true);
    }

    bool LetGo() override { return wheel_.LeaveSquare(); }
    void OnClosing() override {
        if (applied_ || opening_.empty()) return;
        // written first, so that the callback hears of the old colour
        if (row_.bound.Get() != opening_.front().oldValue) row_.bound.Write(opening_.front().oldValue);
        row_.bound.Restore(opening_);
    }

    const ColorRow row_;
    const doc::Ptr<doc::Element> root_;
    ColorWheel& wheel_;
    doc::TextField& hex_;
    Ref<Texture> gridTexture_;
    const BoundMember::State opening_;
    Colour live_;
    int column_ = 0, line_ = kGridRows - 1;  // where the frame starts: in the lowest line, since the keys come from below
    bool applied_ = false;
};

void OpenColorPicker(const ColorRow& row) {
    doc::Element* const host = Popup::FindPopupHost(row.swatch);
    if (!host) return;
    const auto* const markup = Assets::Load<doc::Markup>("UI/UIToolkit/InspectorColorPicker");
    if (!markup) return Log::Warning("[InspectorControlFactory] UI/UIToolkit/InspectorColorPicker.uxml missing");
    InspectorControlFactory::CloseOpenPopup();
    std::make_shared<ColorPicker>(row, *markup)->Show(*host);
}

}  // namespace

void AddColor(const Wanted& wanted, const ColorOptions& options) {
    const Row row(wanted.parent, wanted.bound, wanted.label);
    const ColorRow colour{wanted.bound,
                          std::string(wanted.label),
                          ColorRules(*wanted.bound.member, options),
                          options.onShowHidePopup,
                          AddPiece<doc::Button>(row.widgetHost, "inspector-swatch"),
                          AddPiece<doc::Label>(row.widgetHost, "inspector-row__readout")};
    row.Follow([colour](const Value& value) { colour.Show(ColorOf(value)); });
    Popup::CloseWith(colour.swatch);
    row.ActivateFromRow([colour] { OpenColorPicker(colour); });
}

}  // namespace game::DocumentRows

#include <algorithm>
#include <array>
#include <span>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/gui.h"
#include "game/screens/levels/screenshot_replace_dialog.h"

// What makers of levels' templates can use, in scenes/gallery/level_editor.
namespace game {

using namespace engine;
namespace gui = ui::gui;

namespace {

struct ColorRange {
    float percent;  // share of the strip, 0 to 1
    Colour colour;
};

// A strip of colours that lies under a scrollbar and marks parts of what is scrolled.
class ColorBar {
public:
    explicit ColorBar(std::span<const ColorRange> ranges) : ranges_(ranges) {}

    Texture& GetVertical(int length) const { return Get(1, length); }
    Texture& GetHorizontal(int length) const { return Get(length, 1); }

private:
    Texture& Get(int width, int height) const {
        constexpr int kMargin = 5;  // stays transparent at both ends
        const int length = std::max(width, height);
        std::vector<Colour32> row(length);
        int from = kMargin;
        for (const auto& [percent, colour] : ranges_) {
            const int to = std::min(from + int(std::clamp(percent * length, 0.f, length - 1.f)), length - kMargin);
            for (; from < to; from++) row[from] = Colour32(colour);
        }
        Texture& strip = Texture::Create("ColorBar", width, height);
        strip.SetSmoothing(Smooth::None);
        strip.SetWrapping(Wrap::Clamp);
        std::ranges::copy(std::as_bytes(std::span(row)), strip.Edit().bytes.begin());
        strip.Upload();
        return strip;
    }

    std::span<const ColorRange> ranges_;
};

}  // namespace

// A strip across and one downwards, each under its scrollbar. Both show the same place.
class Scrolbar final : public Behaviour {
public:
    void OnStart() override {
        const std::array<ColorRange, 4> ranges{
            {{0.25f, {1, 0, 0, 0.2f}}, {0.25f, {}}, {0.25f, {1, 0.92156863f, 0.015686275f, 0.2f}}, {0.25f, {}}}};
        vertical_ = &ColorBar(ranges).GetVertical(100);
        horizontal_ = &ColorBar(ranges).GetHorizontal(100);
    }
    void OnGui() override {
        constexpr Rect kAcross{0, 0, 200, 15}, kDown{0, 15, 15, 200};
        constexpr float kRange = 600, kThumb = 50;
        gui::Picture(kAcross, *horizontal_);
        gui::Area(kAcross);
        at_ = gui::Slider(at_, 0, kRange - kThumb, {.height = kAcross.height});
        gui::End();
        gui::Picture(kDown, *vertical_);
        gui::Area(kDown);
        at_ = gui::Scroll({0, at_}, {.width = kDown.width, .height = kDown.height}).y;
        gui::Space(kRange - kThumb + kDown.height);
        gui::End();
        gui::End();
    }
    void OnDestroy() override { Destroy(vertical_.Get()), Destroy(horizontal_.Get()); }

    static void Describe(Type<Scrolbar>& t) { t.Name("VYRFramework.Editor.Scrolbar").Base<Behaviour>(); }

private:
    Ref<Texture> vertical_, horizontal_;
    float at_ = 0;
};

class GalleryPictures final : public Behaviour {
public:
    static void Describe(Type<GalleryPictures>& t) {
        t.Name("GalleryPictures").Base<Behaviour>();
        t.Field("first", &GalleryPictures::first_);
        t.Field("second", &GalleryPictures::second_);
        t.Field("answer", &GalleryPictures::answer_);
        t.Method("Replace", &GalleryPictures::Replace);
    }

private:
    void Replace() {
        ScreenshotReplaceDialog::Create(*first_, *second_, "Yesterday", "Today", "Screenshot")
            .onClose.Add(this, &GalleryPictures::OnAnswer);
    }
    void OnAnswer(bool replace) { answer_->text = replace ? "Replaced" : "Kept"; }

    Ref<Texture> first_, second_;
    Ref<canvas::Label> answer_;
};

}  // namespace game

#include "game/replay/overlay/entry.h"

#include <numbers>

#include "engine/ui/painter.h"
#include "engine/ui/units.h"
#include "game/replay/overlay/logos.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game::overlays {
namespace {

constexpr float kTitleSafe = 0.05f;  // share of the picture that is kept free at each edge
constexpr std::string_view kKindClasses[] = {"text", "image", "stat", "logo", "live", "board", "camera"};

struct Life {
    float age, left;
};

// When a graphic shows. An instant replay interrupts all of them: they leave before it, and return after it. Only the
// commentary goes on.
std::optional<Life> Showing(const ReplayPlayer& player, const ReplayOverlay& o) {
    const ReplayEdit& edit = player.Edit();
    const float time = player.Timeline();
    if (time < o.start || time >= o.end) return {};
    Life life{};
    if (o.templateName == CommentaryTemplate) {
        life.age = player.Since(o.start), life.left = edit.SpeedTime(o.start, o.end) - life.age;
    } else if (!player.Repeat()) {
        const auto [from, to] = edit.MomentSpan(o.start, o.end, time);
        life = {edit.SpeedTime(from, time), edit.SpeedTime(time, to)};
    }
    return life.left > 0 ? std::optional(life) : std::nullopt;
}

// Whether the character belongs to the letter before it, like accents, joiners and skin tones.
bool Clings(char32_t code) {
    return (code >= 0x300 && code <= 0x36F) || code == 0x200D || (code >= 0xFE00 && code <= 0xFE0F) ||
           (code >= 0x1F3FB && code <= 0x1F3FF);
}

std::string_view FirstTextElement(std::string_view text) {
    if (text.starts_with("\r\n")) return text.substr(0, 2);
    std::size_t length = 0;
    for (bool joined = true; length < text.size();) {
        const ui::Letter letter = ui::FirstLetter(text.substr(length));
        if (!joined && !Clings(letter.code)) break;
        length += letter.bytes, joined = letter.code == 0x200D;
    }
    return text.substr(0, length);
}

void TintPersonaChip(Element& root, Colour colour) {
    if (Near(colour, Colour::White())) return;
    root.Class("has-persona-color");
    root.Class("has-persona-color--dark", 0.299f * colour.r + 0.587f * colour.g + 0.114f * colour.b < 0.55f);
    Part(root, "caption").Inline().BackgroundColour(colour);
    Part(root, {}, "overlay__back").Inline().BorderLeftColour(colour);
}

Colour Rainbow(float hue, float saturation) { return Colour::FromHsv(hue - std::floor(hue), saturation, 1); }

// Colours that the player hasn't set are those of the style sheet.
doc::Given<Colour> OwnColour(const ReplayOverlay& o, float hue, float saturation) {
    if (o.loop == ReplayOverlayLoop::Rainbow) return Rainbow(hue, saturation);
    if (Near(o.color, Colour::White()) || o.templateName == CommentaryTemplate) return doc::Unset;
    return o.color;
}

Vec2 CellOf(const StickerFrames& sheet) {
    return {float(sheet.texture->Width() / sheet.cols), float(sheet.texture->Height() / sheet.rows)};
}

}  // namespace

Entry::Entry(Element& parent, const ReplayEdit& edit, int index)
    : index(index),
      root(CloneInto(parent, "ReplayOverlayItem")),
      seed_(index * 7919 + 13),
      body_(Part(root, "body")),
      clip_(Part(root, "clip")),
      card_(Part(root, {}, "overlay__card")),
      shard_(Part(root, "shard")) {
    const ReplayOverlay& o = edit.overlays[index];
    root.Class("overlay--" + std::string(kKindClasses[std::size_t(o.kind) < std::size(kKindClasses) ? int(o.kind) : 0]));
    if (IsOneOf(Templates, o.templateName)) root.Class("overlay--" + o.templateName);
    ApplyLook(root, edit.branding, o);
    if (o.templateName != CommentaryTemplate) return;
    root.Class(o.subtext == edit.commentary.color ? "overlay--speaker-color" : "overlay--speaker-pbp");
    TintPersonaChip(root, o.color);
}

Entry::~Entry() { root.Remove(); }

// ---- The entry's content

void Entry::ShowText(const ReplayOverlay& o, const std::string& caption, const std::string& text, Counter counter) {
    wraps_ = true;
    root.Class("has-caption", !caption.empty());
    LabelIn(root, "caption").Set(caption);
    if (mayMoveLetters && UsesLetters(o)) return Split(text);
    labels.emplace_back(&LabelIn(root, "label"))->Set(text);
    counter_ = std::move(counter);
}

void Entry::Split(std::string_view text) {
    root.Class("is-split"), split_ = true;
    Element& letters = Part(root, "letters");
    Element* word = nullptr;  // lines break between words
    while (!text.empty()) {
        const std::string_view letter = FirstTextElement(text);
        text.remove_prefix(letter.size());
        if (letter.ends_with('\n')) {
            letters.AddNew()->Class("overlay__break"), word = nullptr;
            continue;
        }
        if (!word) (word = letters.AddNew().get())->Class("overlay__word");
        auto& label = dynamic_cast<Label&>(CloneInto(*word, "ReplayOverlayLetter"));
        labels.emplace_back(&label)->Set(letter == " " ? "\u00A0" : letter);
        if (letter == " ") word = nullptr;
    }
}

// The element is exactly as large as the picture, since the frame and presses go by its size.
void Entry::ShowImage(Vec2 size) {
    constexpr float kLongerSide = 400;
    const Vec2 fitted = size * (kLongerSide / std::max({size.x, size.y, 1.f}));
    image_ = &Part(root, "image");
    image_->Inline().Width(fitted.x).Height(fitted.y);
}

void Entry::ShowPicture(Texture& picture) {
    ShowImage({float(picture.Width()), float(picture.Height())});
    image_->Inline().BackgroundImage(doc::Picture(&picture));
}

void Entry::ShowSticker(const StickerFrames& sheet) {
    sticker_ = sheet;
    ShowImage(sheet.texture ? CellOf(sheet) - Vec2::One() * float(2 * sheet.border) : Vec2::One());
    image_->Paint([this](ui::Painter& painter) { PaintSticker(painter); });
}

void Entry::ShowLogo() { image_ = &Part(root, {}, "ov-logo__image"); }

Element& Entry::CloneWidget(std::string_view document) {
    root.Class("is-widget");
    card_.Clear();  // parts of the card have the same names as parts of widgets
    return CloneInto(card_, document);
}

// ---- Each frame

bool Entry::Evaluate(const ReplayPlayer& player, float frameWidth) {
    const ReplayOverlay& o = player.Edit().overlays[index];
    const auto life = Showing(player, o);
    if (!Show(root, life && (!live || live(player.CurrentTime(), life->age)))) return false;

    const int letters = split_ ? int(labels.size()) : 0;
    const Phases now(o, letters, life->age, life->left);
    Pose pose = WholePose(o, now, frameWidth, seed_);
    if (!Wipe(root, clip_, card_, &shard_, WipeOf(o, now))) pose.alpha = 0;
    const float scale = std::max(o.scale, 0.01f);
    if (const float room = frameWidth * (1 - 2 * kTitleSafe) / scale; wraps_ && room_.Changed(room))
        card_.Inline().MaxWidth(room);
    pose.offset += Place(o, scale, frameWidth), pose.scale *= scale, pose.rotation += o.rotation;
    Apply(body_, pose);
    for (int k = 0; k < letters; k++) Apply(*labels[k], LetterPose(o, now, k, letters, seed_));

    if (counter_) Tick(now.age - (o.in == ReplayOverlayAnim::Wipe ? kShardTime : 0));
    if (sticker_.texture) AdvanceSticker(o, now.age);
    else Tint(o, now), Shade(o, now, pose.glitch);
    return true;
}

// The graphic's place, counted from the middle of the picture, and so that it isn't cut off at the edges.
Vec2 Entry::Place(const ReplayOverlay& o, float scale, float frameWidth) const {
    const Vec2 frame{frameWidth, ReferenceHeight}, size{body_.Layout().width, body_.Layout().height};
    const Vec2 room = frame * (0.5f - kTitleSafe) - size * (scale / 2);
    Vec2 place = (o.position - Vec2{0.5f, 0.5f}) * frame;
    if (size.x > 0) place.x = room.x > 0 ? std::clamp(place.x, -room.x, room.x) : 0;
    if (size.y > 0 && room.y > 0) place.y = std::clamp(place.y, -room.y, room.y);
    return place;
}

Rect Entry::PlaceOf(const ReplayOverlay& o, float frameWidth) const {
    const float scale = std::max(o.scale, 0.01f);
    const Vec2 size = Vec2{body_.Layout().width, body_.Layout().height} * scale;
    const Vec2 corner = Vec2{frameWidth, ReferenceHeight} / 2 + Place(o, scale, frameWidth) - size / 2;
    return {corner.x, corner.y, size.x, size.y};
}

// The label has the width of the final number from the start, so that the card does not grow.
void Entry::Tick(float elapsed) {
    Label& label = *labels.front();
    if (!sized_ && label.Layout().width > 0) {
        label.Set(counter_(1));
        label.Inline().MinWidth(label.Measured().x + label.Layout().width - label.ContentRect().width);
        sized_ = true, counted_ = {};
    }
    if (const float progress = CountProgress(elapsed); counted_.Changed(progress)) label.Set(counter_(progress));
}

void Entry::Tint(const ReplayOverlay& o, const Phases& now) {
    if (image_) image_->Inline().BackgroundTint(OwnColour(o, now.age / 2, 0.75f));
    for (int k = 0; Label * label : labels) label->Inline().TextColour(OwnColour(o, now.age / 2 + 0.07f * k++, 0.85f));
}

void Entry::Shade(const ReplayOverlay& o, const Phases& now, float glitch) {
    doc::Given<ui::Shadow> shadow = doc::Unset;
    if (glitch > 0) {
        const float side = Hash(seed_, TruncateToInt(30 * now.age)) > 0.5f ? 1 : -1;
        shadow = ui::Shadow{{side * 10 * glitch, 0}, 0, {1, 0.1f, 0.45f, 0.9f}};
    } else if (o.loop == ReplayOverlayLoop::Glow && !labels.empty()) {
        const float throb = 0.5f + 0.5f * std::sin(3 * std::numbers::pi_v<float> * now.age);
        const Colour colour = labels.front()->Resolved().TextColour().WithAlpha((0.55f + 0.45f * throb) * now.Settled());
        shadow = ui::Shadow{{}, 8 + 26 * throb * now.Settled(), colour};
    }
    for (Label* label : labels) label->Inline().TextShadow(shadow);
}

// ---- Stickers

void Entry::AdvanceSticker(const ReplayOverlay& o, float age) {
    const int frame = std::max(TruncateToInt(sticker_.fps * age), 0) % sticker_.frames;
    const Colour tint = o.loop == ReplayOverlayLoop::Rainbow ? Rainbow(age / 2, 0.75f) : o.color;
    if (frame == frame_ && tint == stickerTint_) return;
    frame_ = frame, stickerTint_ = tint;
    image_->Repaint();
}

void Entry::PaintSticker(ui::Painter& painter) const {
    const Texture* sheet = sticker_.texture.Get();
    if (!sheet || frame_ < 0) return;
    const Vec2 cell = CellOf(sticker_);
    const Vec2 inner = cell - Vec2::One() * float(2 * sticker_.border);
    const Rect room = image_->ContentRect();
    if (inner.x < 1 || inner.y < 1 || !(room.width > 0 && room.height > 0)) return;
    const Vec2 middle = cell * Vec2{float(frame_ % sticker_.cols) + 0.5f, float(frame_ / sticker_.cols) + 0.5f};
    const float fit = std::min(room.width / inner.x, room.height / inner.y);
    const ui::MeshWriter mesh = painter.Mesh(4, 6, sheet);
    for (int k = 0; const Vec2 corner : {Vec2{-1, 1}, Vec2{-1, -1}, Vec2{1, -1}, Vec2{1, 1}}) {
        const Vec2 out = corner * inner / 2, pixel = middle + out;
        mesh.vertices[k++] = {
            room.Centre() + out * fit, {pixel.x / sheet->Width(), 1 - pixel.y / sheet->Height()}, Colour32(stickerTint_)};
    }
    std::ranges::copy(std::array{0, 1, 2, 2, 3, 0}, mesh.indices.begin());
}

}  // namespace game::overlays

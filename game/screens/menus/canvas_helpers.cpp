#include "game/screens/menus/canvas_helpers.h"

#include <algorithm>

#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/rect_transform.h"

using namespace engine;

namespace game {

// ---- TMP_BackgroundText

void TMP_BackgroundText::SetBackgroundVisible(bool visible) {
    backgroundVisible_ = visible;
    if (backgroundImage) backgroundImage->SetEnabled(visible);
}

void TMP_BackgroundText::OnEnable() {
    Label::OnEnable();
    resized_ = Rectangle().resized.Add([this] { ResizeBackground(); });
    ResizeBackground();
    SetBackgroundVisible(backgroundVisible_);
}

void TMP_BackgroundText::OnDisable() {
    Label::OnDisable();
    resized_.End();
    if (backgroundImage) backgroundImage->SetEnabled(false);
}

void TMP_BackgroundText::ResizeBackground() {
    if (!backgroundImage) return;
    backgroundImage->GetTransform().SetPosition(GetTransform().Position());
    Vec2 size = Rectangle().SizeDelta() + Vec2(horizontalPadding, verticalPadding) * 2;
    if (square) size.x = size.y = std::max(size.x, size.y);
    backgroundImage->Rectangle().SetSize(0, size.x);
    backgroundImage->Rectangle().SetSize(1, size.y);
}

void TMP_BackgroundText::Describe(Type<TMP_BackgroundText>& t) {
    using T = TMP_BackgroundText;
    t.Name("TMP_BackgroundText").Base<Label>();
    t.Field("backgroundImage", &T::backgroundImage);
    t.Field("horizontalPadding", &T::horizontalPadding);
    t.Field("verticalPadding", &T::verticalPadding);
    t.Field("backgroundVisible", &T::backgroundVisible_);
    t.Field("square", &T::square);
}

// ---- RectTransformCopySize

void RectTransformCopySize::OnAwake() {
    if (invokeFirstFrame) StartRoutine(AnnounceSoon());
}

Task<> RectTransformCopySize::AnnounceSoon() {
    co_await NextFrame();
    onChanged.Raise();
}

void RectTransformCopySize::OnUpdate() {
    if (!target) return;
    auto& own = *GetObject().Get<canvas::RectTransform>();
    const Vec2 size(target->Local().width, target->Local().height);
    if (own.SizeDelta() == size) return;
    own.SetSizeDelta(size);
    for (const auto& rectangle : forceRebuild)
        if (rectangle) canvas::RebuildLayout(*rectangle);
    onChanged.Raise();
}

void RectTransformCopySize::Describe(Type<RectTransformCopySize>& t) {
    using T = RectTransformCopySize;
    t.Name("RectTransformCopySize").Base<Behaviour>();
    t.Field("target", &T::target);
    t.Field("forceRebuild", &T::forceRebuild);
    t.Field("onChanged", &T::onChanged);
    t.Field("invokeFirstFrame", &T::invokeFirstFrame);
}

// ---- TextLimiter

static int Utf16Length(std::string_view utf8) {
    int length = 0;
    for (const unsigned char byte : utf8) length += byte >= 0xF0 ? 2 : (byte & 0xC0) != 0x80;
    return length;
}

void TextLimiter::OnAwake() {
    targetText_ = GetObject().Get<canvas::Label>();
    fullSize_ = targetText_->style.size;
}

void TextLimiter::OnUpdate() {
    if (!targetText_ || targetText_->text == lastText_) return;
    lastText_ = targetText_->text;
    const int length = Utf16Length(lastText_);
    targetText_->style.size = length > characterLimit ? fullSize_ * float(characterLimit) / float(length) : fullSize_;
}

void TextLimiter::Describe(Type<TextLimiter>& t) {
    t.Name("TextLimiter").Base<Behaviour>();
    t.Field("characterLimit", &TextLimiter::characterLimit);
}

// ---- ButtonOnOff

void ButtonOnOff::SetButtonState(bool on) {
    isOn_ = on;
    if (auto* image = GetObject().Get<canvas::Image>()) image->sprite = on ? onSprite : offSprite;
}

void ButtonOnOff::OnPointerClick(canvas::PointerEvent& event) {
    SetButtonState(!isOn_);
    Button::OnPointerClick(event);
}

void ButtonOnOff::Describe(Type<ButtonOnOff>& t) {
    t.Name("ButtonOnOff").Base<Button>();
    t.Field("isOn", &ButtonOnOff::isOn_);
    t.Field("onSprite", &ButtonOnOff::onSprite);
    t.Field("offSprite", &ButtonOnOff::offSprite);
}

}  // namespace game

#include "game/framework/ui/widgets/number_displays.h"

#include <algorithm>
#include <limits>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

using enum UVTimerEffect::Glyph;

// Hides the glyph itself and leaves its object active, or each new digit would make all layouts above be worked out anew.
void UVTimerEffect::SetOffset(int glyph) {
    SetEnabled(glyph != kHidden);
    offset_ = std::max(glyph, 0);
    const int cell = offset_ == COMMA ? 15 : offset_;
    part = {0.25f * float(cell % 4), 0.25f * float(3 - cell / 4), 0.25f, 0.25f};
}

// ---- What all lines of glyphs share

void UVDisplay::OnAwake() {
    if (!fontAsset) fontAsset = Assets::Load<UVTimerFontAsset>(defaultFont_);
    if (!fontAsset) throw InvalidOperation(std::string(defaultFont_) + " is missing");
    if (fontAsset->glyphWidths.size() <= COMMA) throw InvalidOperation(fontAsset->Name() + " lacks widths of glyphs");
    for (UVTimerEffect* copied : GetAll<UVTimerEffect>(Where::Below, Inactive::Include)) glyphs_.push_back(copied);
    while (int(glyphs_.size()) < glyphCount_)
        glyphs_.push_back(&SceneObject::Create("Quad", &GetTransform()).Add<UVTimerEffect>());
    for (const auto& glyph : glyphs_) glyph->raycasts = false;
    Get<canvas::RectTransform>()->resized.Add(this, &UVDisplay::Place);
    RebuildLayout();
}

void UVDisplay::SetTintColor(Colour colour) {
    tintColor_ = colour;
    for (const auto& glyph : glyphs_) glyph->colour = colour;
}
void UVDisplay::RebuildLayout() {
    if (glyphs_.empty()) return;  // glyphs exist only after this has woken up
    for (const auto& glyph : glyphs_) glyph->texture = fontAsset->fontAtlas, glyph->colour = tintColor_;
    Write();
    Place();
}

void UVDisplay::SetOffset(int position, int glyph) { glyphs_[std::size_t(position)]->SetOffset(glyph); }
void UVDisplay::WriteSign(bool isNegative) {
    const bool isMinus = isNegative && displaySign != SignDisplay::PositiveOnly;
    SetOffset(0, displaySign == SignDisplay::None ? kHidden : isMinus ? MINUS : PLUS);
}
float UVDisplay::WidthOf(const UVTimerEffect& glyph) const { return fontAsset->glyphWidths.at(std::size_t(glyph.Offset())); }

void UVDisplay::Place() {
    const Rect area = Get<canvas::RectTransform>()->Local();
    const float size = std::max(std::min(area.width / WidthInGlyphs(), area.height), 0.f);
    const auto takesRoom = [this](const Ref<UVTimerEffect>& glyph) {
        return glyph->Enabled() || (keepsRoomForSign_ && glyph == glyphs_[0]);
    };

    float length = -Spacing(), first = -1;  // in sizes of a glyph
    for (const auto& glyph : glyphs_)
        if (takesRoom(glyph)) {
            if (first < 0) first = WidthOf(*glyph);
            length += WidthOf(*glyph) + Spacing();
        }
    const float indent = (Indent(WidthOf(*glyphs_[0])) - first / 2) * size, spare = area.width - length * size;
    float pen = alignment == Alignment::Right ? spare : alignment == Alignment::Center ? spare / 2 : std::min(indent, spare);
    for (const auto& glyph : glyphs_) {
        if (!takesRoom(glyph)) continue;
        canvas::RectTransform& square = glyph->Rectangle();
        square.SetSizeDelta({size, size});
        square.SetAnchored({pen + WidthOf(*glyph) * size / 2 - area.width / 2, 0});
        pen += (WidthOf(*glyph) + Spacing()) * size;
    }
}

static bool IsShown(const Ref<UVTimerEffect>& glyph) { return glyph->Enabled(); }

int UVDisplay::ActiveGlyphCount() const { return int(std::ranges::count_if(glyphs_, &IsShown)); }
canvas::RectTransform& UVDisplay::FirstDigitTransform() const {
    const auto found = std::ranges::find_if(glyphs_, &IsShown);
    if (found == glyphs_.end()) throw InvalidOperation("Attempted to get first digit transform when none active");
    return (*found)->Rectangle();
}
canvas::RectTransform& UVDisplay::LastDigitTransform() const {
    const auto found = std::find_if(glyphs_.rbegin(), glyphs_.rend(), &IsShown);
    if (found == glyphs_.rend()) throw InvalidOperation("Attempted to get last digit transform when none active");
    return (*found)->Rectangle();
}

// ---- Scores

void UVScoreDisplay::SetScore(float now) {
    if (std::exchange(score_, now) != now) RebuildLayout();
}

// The positions: the sign, then 9,999,999,999.99
void UVScoreDisplay::Write() {
    constexpr double kMost = std::numeric_limits<int32_t>::max();
    const double amount = std::isnan(score_) ? 0 : std::min(double(std::abs(score_)), kMost);
    const auto whole = int64_t(amount);
    const auto glyphOf = [](DelimiterType delimiter) { return delimiter == DelimiterType::Comma ? COMMA : PERIOD; };

    WriteSign(score_ < 0);
    int position = 1;
    for (int64_t place = 1'000'000'000, digits = 9; place > 0; place /= 10, digits--) {
        const bool isShown = whole >= place || place == 1;
        SetOffset(position++, isShown ? int(whole / place % 10) : kHidden);
        if (digits > 0 && digits % 3 == 0) SetOffset(position++, isShown ? glyphOf(delimiterOneType) : kHidden);
    }
    constexpr double kRounding = 6e-8;  // of a float, as a share: 0.7 is a little less than that
    const int hundredths = int((amount - double(whole) + amount * kRounding) * 100);
    const bool hasTenths = fractionPrecision != FractionPrecision::None;
    SetOffset(position, hasTenths ? glyphOf(delimiterTwoType) : kHidden);
    SetOffset(position + 1, hasTenths ? hundredths / 10 : kHidden);
    SetOffset(position + 2, fractionPrecision == FractionPrecision::Hundredths ? hundredths % 10 : kHidden);
}

float UVScoreDisplay::WidthInGlyphs() const {
    float width = 0;
    for (const auto& glyph : Glyphs())
        if (glyph->Enabled()) width += WidthOf(*glyph) + Spacing();
    return width;
}

// ---- Times

UVTimer::UVTimer() : UVDisplay(10, "UI/Default_UVTimerFontAsset") {
    displaySign = SignDisplay::All;
    keepsRoomForSign_ = true;
}

void UVTimer::SetMilliSeconds(int64_t now) {
    if (now >= MAX_TIMER_TIME || now <= -MAX_TIMER_TIME)
        throw InvalidOperation("The timer only supports values of 99 minutes or less.");
    timeInMilliSeconds_ = now;
    RebuildLayout();
}

// The positions: the sign, then 99:59:999
void UVTimer::Write() {
    const int all = int(std::abs(timeInMilliSeconds_)), minutes = all / 60000;
    const int rest = showMinutes_ ? all % 60000 : std::min(all, 99'999);
    const auto glyphOf = [](DelimiterType delimiter) { return delimiter == DelimiterType::Colon ? COLON : PERIOD; };
    const int signs[] = {minutes / 10,    minutes % 10,     glyphOf(delimiterOneType),
                         rest / 10000,    rest / 1000 % 10, glyphOf(delimiterTwoType),
                         rest / 100 % 10, rest / 10 % 10,   rest % 10};
    const int first = showMinutes_ ? 1 : 4, last = showMilliseconds ? 10 - int(millisecondPrecision) : 5;

    WriteSign(timeInMilliSeconds_ < 0);
    for (int position = 1; position < 10; position++)
        SetOffset(position, position >= first && position <= last ? signs[position - 1] : kHidden);
}

float UVTimer::WidthInGlyphs() const {
    const auto count = float(Glyphs().size());
    return Spacing() * (count - 1) + std::max(std::ranges::max(fontAsset->glyphWidths), 0.f) * (count - 0.5f);
}

// ---- Names in scenes and templates

void UVTimerFontAsset::Describe(Type<UVTimerFontAsset>& t) {
    t.Name("VYRFramework.UVTimerFontAsset").Base<DataAsset>();
    t.Field("fontAtlas", &UVTimerFontAsset::fontAtlas);
    t.Field("glyphWidths", &UVTimerFontAsset::glyphWidths);
    t.Field("defaultSpacing", &UVTimerFontAsset::defaultSpacing);
}
void UVTimerEffect::Describe(Type<UVTimerEffect>& t) { t.Name("VYRFramework.UVTimerEffect").Base<RawImage>(); }

void Describe(Type<UVDisplay::Alignment>& t) {
    using enum UVDisplay::Alignment;
    t.Name("VYRFramework.UVDisplay+Alignment").Value("Left", Left).Value("Center", Center).Value("Right", Right);
}
void Describe(Type<UVDisplay::SignDisplay>& t) {
    using enum UVDisplay::SignDisplay;
    t.Name("VYRFramework.UVDisplay+SignDisplay").Value("All", All).Value("None", None);
    t.Value("MinusOnly", MinusOnly).Value("PositiveOnly", PositiveOnly);
}
void UVDisplay::Describe(Type<UVDisplay>& t) {
    t.Name("VYRFramework.UVDisplay").Base<Behaviour>();
    t.Field("alignment", &UVDisplay::alignment);
    t.Field("fontAsset", &UVDisplay::fontAsset);
    t.Field("fontSpacing", &UVDisplay::fontSpacing);
    t.Field("displaySign", &UVDisplay::displaySign);
    t.Field("tintColor", &UVDisplay::tintColor_);
}

void Describe(Type<UVScoreDisplay::DelimiterType>& t) {
    using enum UVScoreDisplay::DelimiterType;
    t.Name("VYRFramework.UVScoreDisplay+DelimiterType").Value("Comma", Comma).Value("Period", Period);
}
void Describe(Type<UVScoreDisplay::FractionPrecision>& t) {
    using enum UVScoreDisplay::FractionPrecision;
    t.Name("VYRFramework.UVScoreDisplay+FractionPrecision");
    t.Value("Hundredths", Hundredths).Value("Tenths", Tenths).Value("None", None);
}
void UVScoreDisplay::Describe(Type<UVScoreDisplay>& t) {
    t.Name("VYRFramework.UVScoreDisplay").Base<UVDisplay>();
    t.Field("delimiterOneType", &UVScoreDisplay::delimiterOneType);
    t.Field("delimiterTwoType", &UVScoreDisplay::delimiterTwoType);
    t.Field("fractionPrecision", &UVScoreDisplay::fractionPrecision);
    t.Field("score", &UVScoreDisplay::score_);
    t.Method("SetScore", &UVScoreDisplay::SetScore);
}

void Describe(Type<UVTimer::DelimiterType>& t) {
    using enum UVTimer::DelimiterType;
    t.Name("VYRFramework.UVTimer+DelimiterType").Value("Colon", Colon).Value("Period", Period);
}
void Describe(Type<UVTimer::MillisecondPrecision>& t) {
    using enum UVTimer::MillisecondPrecision;
    t.Name("VYRFramework.UVTimer+MillisecondPrecision").Value("Three", Three).Value("Two", Two).Value("One", One);
}
void UVTimer::Describe(Type<UVTimer>& t) {
    t.Name("VYRFramework.UVTimer").Base<UVDisplay>();
    t.Field("delimiterOneType", &UVTimer::delimiterOneType);
    t.Field("delimiterTwoType", &UVTimer::delimiterTwoType);
    t.Field("showMinutes", &UVTimer::showMinutes_);
    t.Field("showMilliseconds", &UVTimer::showMilliseconds);
    t.Field("millisecondPrecision", &UVTimer::millisecondPrecision);
    t.Property("Seconds", &UVTimer::Seconds, &UVTimer::SetSeconds);
}

}  // namespace game

#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/assets/data_asset.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/canvas_names.h"

// Scores and times from a picture of fifteen signs. They may change in every frame: no text is set, nothing is allocated.
namespace game {

class UVTimerFontAsset final : public engine::DataAsset {
public:
    engine::Ref<engine::Texture> fontAtlas;  // four rows from the top: 0123 4567 89:. +- ,
    std::vector<float> glyphWidths;          // by the number of the glyph, as shares of its square
    float defaultSpacing = 0;

    static void Describe(engine::Type<UVTimerFontAsset>&);
};

// Draws one character of a number display.
class UVTimerEffect final : public canvas::RawImage {
public:
    enum Glyph { COLON = 10, PERIOD, PLUS, MINUS, COMMA, kHidden = -1 };  // 0 to 9 are the digits

    int Offset() const { return offset_; }
    void SetOffset(int glyph);

    static void Describe(engine::Type<UVTimerEffect>&);

private:
    int offset_ = 0;
};

// A line of glyphs, as large as its rectangle allows. After changing a field, call RebuildLayout.
class UVDisplay : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;
    enum class Alignment { Left, Center, Right };
    enum class SignDisplay { All, None, MinusOnly, PositiveOnly };  // MinusOnly shows a plus too

    engine::Ref<UVTimerFontAsset> fontAsset;  // none: the default font
    Alignment alignment = Alignment::Left;
    SignDisplay displaySign = SignDisplay::None;
    float fontSpacing = 0;  // measured in widths of a character

    engine::Colour TintColor() const { return tintColor_; }
    void SetTintColor(engine::Colour);
    void RebuildLayout();

    std::span<const engine::Ref<UVTimerEffect>> Glyphs() const { return glyphs_; }  // hidden ones too
    int ActiveGlyphCount() const;
    canvas::RectTransform& FirstDigitTransform() const;  // both throw while nothing is shown
    canvas::RectTransform& LastDigitTransform() const;

    void OnAwake() override;
    static void Describe(engine::Type<UVDisplay>&);

protected:
    UVDisplay(int glyphCount, const char* defaultFont) : glyphCount_(glyphCount), defaultFont_(defaultFont) {}

    virtual void Write() = 0;                         // sets each position with SetOffset
    virtual float WidthInGlyphs() const = 0;          // the width that the rectangle must have room for, in characters
    virtual float Indent(float signWidth) const = 0;  // the middle of the first glyph, measured in glyphs from the left edge

    void SetOffset(int position, int glyph);
    void WriteSign(bool isNegative);
    float WidthOf(const UVTimerEffect&) const;
    float Spacing() const { return fontAsset->defaultSpacing + fontSpacing; }

    bool keepsRoomForSign_ = false;

private:
    void Place();

    const int glyphCount_;
    const char* const defaultFont_;
    engine::Colour tintColor_ = engine::Colour::White();
    std::vector<engine::Ref<UVTimerEffect>> glyphs_;
};
void Describe(engine::Type<UVDisplay::Alignment>&);
void Describe(engine::Type<UVDisplay::SignDisplay>&);

// 1,234,567.89: up to 2,147,483,647, and cut off, not rounded. Longer numbers are smaller.
class UVScoreDisplay final : public UVDisplay {
public:
    enum class DelimiterType { Comma, Period };
    enum class FractionPrecision { Hundredths = 1, Tenths = 2, None = 3 };

    DelimiterType delimiterOneType = DelimiterType::Comma, delimiterTwoType = DelimiterType::Period;  // thousands; the point
    FractionPrecision fractionPrecision = FractionPrecision::None;

    UVScoreDisplay() : UVDisplay(17, "UI/Monospace_UVScoreFontAsset") {}

    float Score() const { return score_; }
    void SetScore(float);

    static void Describe(engine::Type<UVScoreDisplay>&);

private:
    void Write() override;
    float WidthInGlyphs() const override;
    float Indent(float signWidth) const override { return 2.5f * signWidth; }

    float score_ = 0;
};
void Describe(engine::Type<UVScoreDisplay::DelimiterType>&);
void Describe(engine::Type<UVScoreDisplay::FractionPrecision>&);

// +01:23:456, always of the same size. Without minutes it stops at 99:999.
class UVTimer final : public UVDisplay {
public:
    enum class DelimiterType { Colon, Period };
    enum class MillisecondPrecision { Three = 1, Two = 2, One = 3 };

    static constexpr int64_t MAX_TIMER_TIME = 6'000'000;  // SetMilliSeconds throws from this time on

    DelimiterType delimiterOneType = DelimiterType::Colon, delimiterTwoType = DelimiterType::Colon;
    bool showMilliseconds = true;
    MillisecondPrecision millisecondPrecision = MillisecondPrecision::Three;

    UVTimer();

    int64_t MilliSeconds() const { return timeInMilliSeconds_; }
    void SetMilliSeconds(int64_t);
    float Seconds() const { return float(timeInMilliSeconds_ / 1000); }  // whole ones
    void SetSeconds(float seconds) { SetMilliSeconds(int64_t(seconds * 1000)); }
    float Minutes() const { return float(timeInMilliSeconds_ / 60000); }
    bool ShowMinutes() const { return showMinutes_; }
    void SetShowMinutes(bool shown) { showMinutes_ = shown, RebuildLayout(); }

    static void Describe(engine::Type<UVTimer>&);

private:
    void Write() override;
    float WidthInGlyphs() const override;
    float Indent(float signWidth) const override { return signWidth / 2; }

    int64_t timeInMilliSeconds_ = 0;
    bool showMinutes_ = true;
};
void Describe(engine::Type<UVTimer::DelimiterType>&);
void Describe(engine::Type<UVTimer::MillisecondPrecision>&);

}  // namespace game

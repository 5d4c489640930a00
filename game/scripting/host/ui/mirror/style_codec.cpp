#include "game/scripting/host/ui/mirror/style_codec.h"

#include "engine/core/time.h"
#include "engine/render/texture.h"
#include "engine/types/codec.h"
#include "engine/ui/doc/style_text.h"
#include "engine/ui/font.h"
#include "game/scripting/host/ui/markup.h"

namespace game {
namespace {

using namespace doc;
using engine::Ref;

static_assert(kProperties >= StyleProps::Count);
enum class AssetKind : uint8_t { None, Texture, Sprite };
enum class LengthTag : uint8_t { Value, Auto, None };

// The last value of each enumeration.
constexpr auto LastOf(Display) { return Display::None; }
constexpr auto LastOf(Visibility) { return Visibility::Hidden; }
constexpr auto LastOf(Position) { return Position::Absolute; }
constexpr auto LastOf(FlexDirection) { return FlexDirection::RowReverse; }
constexpr auto LastOf(FlexWrap) { return FlexWrap::WrapReverse; }
constexpr auto LastOf(FlexAlign) { return FlexAlign::Stretch; }
constexpr auto LastOf(Justify) { return Justify::SpaceEvenly; }
constexpr auto LastOf(Overflow) { return Overflow::Hidden; }
constexpr auto LastOf(ClipBox) { return ClipBox::Content; }
constexpr auto LastOf(engine::ui::FontStyle) { return engine::ui::FontStyle(3); }  // bold and italic
constexpr auto LastOf(TextAlign) { return TextAlign::LowerRight; }
constexpr auto LastOf(Direction) { return Direction::FromRight; }
constexpr auto LastOf(WhiteSpace) { return WhiteSpace::PreWrap; }
constexpr auto LastOf(TextOverflow) { return TextOverflow::Ellipsis; }
constexpr auto LastOf(OverflowSide) { return OverflowSide::Middle; }

struct StyleWriter : MirrorWriter {
    const MirrorFonts& fonts;
    bool sent = true;

    template <class E> requires std::is_enum_v<E> void Write(E value) { Put(int32_t(value)); }
    void Write(float value) { Put(value); }
    void Write(engine::Colour value) { Colour(value); }
    void Write(Length value) { Put(LengthTag::Value, value.value, value.percent); }
    void WriteSide(const Given<Length>& side) {
        if (side.keyword == Keyword::Value) Write(side.value);
        else Put(side.keyword == None ? LengthTag::None : LengthTag::Auto);
    }
    void Write(const Ref<engine::ui::Font>& font) {
        const auto found = std::ranges::find(fonts, font, &MirrorFonts::value_type::second);
        if ((sent = found != fonts.end())) String(found->first);
    }
    void Write(const engine::ui::Shadow& shadow) {
        Put(shadow.offset.x, shadow.offset.y, shadow.blur), Colour(shadow.colour);
    }
    void Write(Shift shift) { Write(shift.x), Write(shift.y), Put(0.f); }
    void Write(engine::Vec2 scale) { Put(scale.x, scale.y, 1.f); }
    void Write(const Picture& picture) { WriteAsset(*this, picture), sent = picture.texture || picture.sprite; }
    void Write(const PictureSize& size) { Put(uint8_t(size.kind)), WriteSide(size.x), WriteSide(size.y); }
    void Write(PicturePlace place) { Put(uint8_t(place.from)), Write(place.offset); }
    void Write(PictureRepeat repeat) { Put(uint8_t(repeat.x), uint8_t(repeat.y)); }

    void WriteItem(Word property) { String(property.Text()); }
    void WriteItem(float seconds) { Put(seconds, uint8_t(0)); }
    void WriteItem(Timing timing) { Put(uint8_t(timing)); }
    template <class T> void Write(const std::vector<T>& list) {
        const auto count = uint8_t(std::min<std::size_t>(list.size(), 255));
        Put(count);
        for (const T& item : std::span(list).first(count)) WriteItem(item);
    }

    template <class T> bool WriteGiven(const Given<T>& given) {
        Put(given.keyword);
        if (given.keyword == Keyword::Value) Write(given.value);
        return given && sent;
    }
};

// The host may be a stranger: numbers are held to what a sheet of a mod may say, and enumerations to their range.
struct StyleReader {
    MirrorReader& from;
    const MirrorFonts& fonts;
    Keyword keyword = Keyword::Value;

    float Number() { return from.Real(UiMarkup::LargestStyleNumber); }
    template <class E> E Small(E last) { return E(std::min(from.Get<uint8_t>(), uint8_t(last))); }
    Given<Length> Side() {
        if (const LengthTag tag = Small(LengthTag::None); tag != LengthTag::Value)
            return tag == LengthTag::Auto ? Auto : None;
        const float value = Number();
        return from.Bool() ? Percent(value) : Length(value);
    }

    template <class E> requires std::is_enum_v<E> void Read(E& to) {
        to = E(std::clamp(from.Get<int32_t>(), 0, int32_t(LastOf(to))));
    }
    void Read(float& to) { to = Number(); }
    void Read(engine::Colour& to) { to = from.Colour(); }
    void Read(Length& to) {
        const Given<Length> side = Side();
        to = side.value, keyword = side.keyword;
    }
    void Read(Ref<engine::ui::Font>& to) {
        if (const auto found = fonts.find(from.String()); found != fonts.end()) to = found->second;
        else keyword = Unset;
    }
    void Read(engine::ui::Shadow& to) { to.offset = {Number(), Number()}, to.blur = Number(), to.colour = from.Colour(); }
    void Read(Shift& to) { to = {Side().value, Side().value}, Number(); }
    void Read(engine::Vec2& to) { to = {Number(), Number()}, Number(); }
    void Read(Picture& to) {
        to = ReadAsset(from);
        if (!to.texture && !to.sprite) keyword = None;
    }
    void Read(PictureSize& to) { to = {Small(PictureSize::Contain), Side(), Side()}; }
    void Read(PicturePlace& to) { to = {Small(PicturePlace::Right), Side().value}; }
    void Read(PictureRepeat& to) { to = {Small(PictureRepeat::Yes), Small(PictureRepeat::Yes)}; }

    void ReadItem(Word& to) {
        const std::string_view name = PlainName(from.String());
        if (name == "all" || IsProperty(name)) to = name;  // the engine keeps each word for good
    }
    void ReadItem(float& seconds) { seconds = Number(), seconds /= from.Bool() ? 1000 : 1; }
    void ReadItem(Timing& to) { to = Small(Timing::InOutBounce); }
    template <class T> void Read(std::vector<T>& to) {
        to.resize(from.Get<uint8_t>());
        for (T& item : to) ReadItem(item);
    }

    template <class T> Given<T> ReadGiven() {
        if (const Keyword word = Small(Keyword::Initial); word != Keyword::Value) return word;
        T value{};
        Read(value);
        return keyword == Keyword::Value ? Given<T>(std::move(value)) : Given<T>(keyword);
    }
};

// All objects are looked through once a frame at most, however many names a block asks for.
template <class T> Ref<T> FindLoaded(std::string_view name) {
    static std::map<std::string, Ref<T>, std::less<>> byName;
    static double listedAt = -1;
    if (const auto found = byName.find(name); found != byName.end() && found->second) return found->second;
    if (std::exchange(listedAt, engine::Time::Unscaled()) == engine::Time::Unscaled()) return {};
    byName.clear();
    for (engine::Object* object : engine::Object::All())
        if (auto* asset = dynamic_cast<T*>(object)) byName.emplace(asset->Name(), asset);
    return FindLoaded<T>(name);
}

StyleProperty PropertyAt(int index) {
    if (index >= StyleProps::Count) throw engine::FormatError("unknown mirror style property " + std::to_string(index));
    return StyleProperty(index);
}

}  // namespace

bool StyleProps::Write(int property, const StyleSet& style, MirrorWriter to, const MirrorFonts& fonts) {
    StyleWriter writer{to, fonts};
    switch (PropertyAt(property)) {
#define PROPERTY(code, ...) \
    case StyleProperty::code: return writer.WriteGiven(style.code);
#include "engine/ui/doc/properties.def"
    }
    return false;
}

void StyleProps::Read(int property, Style& style, MirrorReader& from, const MirrorFonts& fonts) {
    StyleReader reader{from, fonts};
    switch (PropertyAt(property)) {
#define PROPERTY(code, ...) \
    case StyleProperty::code: style.code(reader.ReadGiven<decltype(style.code().value)>()); break;
#include "engine/ui/doc/properties.def"
    }
}

void StyleProps::Clear(int property, Style& style) {
    switch (PropertyAt(property)) {
#define PROPERTY(code, ...) \
    case StyleProperty::code: style.code(Unset); break;
#include "engine/ui/doc/properties.def"
    }
}

void WriteAsset(MirrorWriter to, const Picture& picture) {
    if (picture.texture) to.Put(AssetKind::Texture), to.String(picture.texture->Name());
    else if (picture.sprite) to.Put(AssetKind::Sprite), to.String(picture.sprite->Name());
    else to.Put(AssetKind::None);
}

Picture ReadAsset(MirrorReader& from) {
    const auto kind = from.Get<AssetKind>();
    if (kind == AssetKind::None) return {};
    const std::string_view name = from.String();
    if (kind == AssetKind::Texture) return FindLoaded<engine::Texture>(name);
    return kind == AssetKind::Sprite ? Picture(FindLoaded<engine::Sprite>(name)) : Picture();
}

}  // namespace game

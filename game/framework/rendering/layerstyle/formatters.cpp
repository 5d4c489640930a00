// How styles are stored: as a row of values without names. One list of fields for each effect serves both directions.
#include <concepts>
#include <span>

#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/framework/rendering/layerstyle/layer_style.h"

using namespace engine;

namespace game {
namespace {

// Within a style, curves and gradients are spelled out. In an effect alone they are one value each, and textures are missing.
enum class Layout { Style, Alone };

// A field that holds an enumeration, and the last member that it may have.
template <class E> struct UpTo {
    E& value;
    E last;
};

struct Writer {
    Layout layout;
    List<Value> row{};

    template <class T> void Plain(const T& value) { row.push_back(value); }
    template <class E> void Plain(UpTo<E> choice) { row.push_back(uint8_t(choice.value)); }
    void Plain(Colour colour) {
        const Colour32 bytes(colour);
        for (const uint8_t channel : {bytes.r, bytes.g, bytes.b, bytes.a}) row.push_back(channel);
    }
    void Guid(const std::string& guid) { row.push_back(guid.empty() ? Value() : Value(guid)); }
    template <class T> void Count(const std::vector<T>& keys) { row.push_back(int(keys.size())); }
};

struct Reader {
    Layout layout;
    std::span<const Value> row;

    const Value& Next() {
        if (row.empty()) throw FormatError("The layer style ends early");
        return std::exchange(row, row.subspan(1)).front();
    }
    template <class T> T Next() {
        if (const T* value = Next().As<T>()) return *value;
        throw FormatError("The layer style holds a value of another kind");
    }

    template <class T> void Plain(T& value) { value = Next<T>(); }
    template <class E> void Plain(UpTo<E> choice) {
        choice.value = E(Next<uint8_t>());
        if (choice.value > choice.last) throw FormatError("The layer style holds an unknown mode");
    }
    void Plain(Colour& colour) { colour = Colour32{Next<uint8_t>(), Next<uint8_t>(), Next<uint8_t>(), Next<uint8_t>()}; }
    void Guid(std::string& guid) {
        if (!row.empty() && row.front().IsNone()) Next();
        else Plain(guid);
    }
    template <class T> void Count(std::vector<T>& keys) {
        const int count = Next<int>();
        if (count < 0 || std::size_t(count) > row.size()) throw FormatError("The layer style counts more keys than it has");
        keys.resize(std::size_t(count));
    }
};

void Field(auto& io, auto&& value) { io.Plain(value); }
void Fields(auto& io, auto&&... values);

void Field(auto& io, std::string& guid) {
    if (io.layout == Layout::Style) io.Guid(guid);
}

void Field(auto& io, Curve& curve) {
    if (io.layout == Layout::Alone) return io.Plain(curve);
    io.Count(curve.keys);
    for (Curve::Key& key : curve.keys) Fields(io, key.time, key.value, key.in, key.out, key.inWeight, key.outWeight);
}

void Field(auto& io, Gradient& gradient) {
    if (io.layout == Layout::Alone) return io.Plain(gradient);
    io.Count(gradient.alphas);
    for (Gradient::AlphaKey& key : gradient.alphas) Fields(io, key.alpha, key.time);
    io.Count(gradient.colours);
    for (Gradient::ColourKey& key : gradient.colours) Fields(io, key.colour, key.time);
    io.Plain(UpTo{gradient.stepped, true});
}

void Fields(auto& io, auto&&... values) { (Field(io, values), ...); }

// ---- The effects

void Body(auto& io, CloseShadowOptions& o) { Fields(io, o.blur, o.color, o.angle, o.offset, o.spread, o.contour, o.noise); }

void Body(auto& io, OuterGlowOptions& o) {
    Fields(io, o.size, o.spread, o.range, UpTo{o.method, GlowMethod::Precize}, UpTo{o.blendMode, BlendMode::Overlay},
           UpTo{o.fillType, FillType::Gradient}, o.color, o.gradient, o.contour);
}

void Body(auto& io, StrokeOptions& o) {
    Fields(io, o.size, UpTo{o.pos, Side::Outside}, UpTo{o.blendMode, BlendMode::Overlay},
           UpTo{o.fillType, FillType::Gradient}, UpTo{o.gradType, GradientType::ShapeBurst}, o.color, o.pattern, o.gradient,
           o.angle);
}

void Body(auto& io, BevelOptions& o) {
    Fields(io, o.size, o.depth, o.smoothing, UpTo{o.bTechnique, BevelOptions::BevelTechnique::Smooth},
           UpTo{o.bStyle, Side::Outside}, o.angle, o.lightAltitude, UpTo{o.lightBlendMode, LightBlendMode::Overlay},
           o.lightColor, UpTo{o.shadowBlendMode, BevelOptions::BShadowMode::Multiplay}, o.shadowColor, o.contour);
}

void Body(auto& io, InnerGlowOptions& o) {
    Fields(io, o.size, o.spread, o.range, UpTo{o.method, GlowMethod::Precize}, UpTo{o.blendMode, LightBlendMode::Overlay},
           UpTo{o.fillType, FillType::Gradient}, o.color, o.gradient, o.contour, o.contourTexture,
           UpTo{o.position, InnerGlowOptions::Position::FromCenter});
}

void Body(auto& io, InnerShadowOptions& o) {
    Fields(io, o.size, o.choke, o.distance, o.angle, UpTo{o.blendMode, InnerShadowOptions::ISBlendMode::Normal}, o.color,
           o.contour);
}

void Body(auto& io, FaceGradientOptions& o) {
    Fields(io, UpTo{o.gradType, GradientType::ShapeBurst}, UpTo{o.gBlendMode, FillBlendMode::Multiplay}, o.gradient, o.angle,
           o.scale);
}

// Of an effect that is off, nothing else is stored.
void Record(auto& io, std::derived_from<Options> auto& effect) {
    io.Plain(effect.use);
    if (effect.use) Body(io, effect);
}

void Record(auto& io, LayerStyle& s) {
    const auto effects = [&](auto&... all) { (Record(io, all), ...); };
    effects(s.closeShadow1, s.closeShadow2, s.outerGlow, s.stroke, s.bevel, s.innerGlow, s.innerShadow, s.gradientFill);
    bool overlay = s.useColorOverlay();  // follows from the rest; reading it changes nothing
    Fields(io, s.usePattern, UpTo{s.patternBlendMode, FillBlendMode::Multiplay}, s.patternTexture, s.patternOpacity,
           s.patternScale, overlay, UpTo{s.colorOverlayBlendMode, FillBlendMode::Multiplay}, s.colorOverlayColor);
}

template <class T> constexpr Layout kLayoutOf = std::same_as<T, LayerStyle> ? Layout::Style : Layout::Alone;

template <class T> List<Value> Write(const T& record) {
    Writer writer{kLayoutOf<T>};
    T copy = record;
    Record(writer, copy);
    return std::move(writer.row);
}

template <class T> T Read(std::span<const Value> row) {
    Reader reader{kLayoutOf<T>, row};
    T record;
    Record(reader, record);
    return record;
}

template <class T> void StoreAsRow(Type<T>& t) { t.Storable().template Coded<&Write<T>, &Read<T>>(); }

}  // namespace

void LayerStyle::Describe(Type<LayerStyle>& t) { StoreAsRow(t.Name("VYRFramework.LayerStyle")); }
void CloseShadowOptions::Describe(Type<CloseShadowOptions>& t) { StoreAsRow(t.Name("VYRFramework.CloseShadowOptions")); }
void OuterGlowOptions::Describe(Type<OuterGlowOptions>& t) { StoreAsRow(t.Name("VYRFramework.OuterGlowOptions")); }
void InnerGlowOptions::Describe(Type<InnerGlowOptions>& t) { StoreAsRow(t.Name("VYRFramework.InnerGlowOptions")); }
void StrokeOptions::Describe(Type<StrokeOptions>& t) { StoreAsRow(t.Name("VYRFramework.StrokeOptions")); }
void BevelOptions::Describe(Type<BevelOptions>& t) { StoreAsRow(t.Name("VYRFramework.BevelOptions")); }
void InnerShadowOptions::Describe(Type<InnerShadowOptions>& t) { StoreAsRow(t.Name("VYRFramework.InnerShadowOptions")); }
void FaceGradientOptions::Describe(Type<FaceGradientOptions>& t) { StoreAsRow(t.Name("VYRFramework.FaceGradientOptions")); }

}  // namespace game

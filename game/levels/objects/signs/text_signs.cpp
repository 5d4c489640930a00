#include "game/levels/objects/signs/text_signs.h"

#include "engine/physics/collider.h"
#include "engine/render/texture.h"
#include "engine/ui/font.h"
#include "engine/ui/sprite/label.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/editor/scopes/plot_data.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/util/profanity_filter.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/signs/solid_letters.h"

namespace game {

// ---- Flat

void Text2DData::SetText(std::string shown) {
    text = std::move(shown);
    if (textMesh) textMesh->Set(share_.Take(OnlineChat::OnSign(text), PlotData::Around(*this)));
}

void Text2DData::FilterProfanity() { SetText(LocalProfanityFilter::CleanProfanities(text)); }

void Text2DData::ApplyPropertyChanges() {
    if (!CheckArgument(fonts, "m_fonts", this) || !CheckArgument(textMesh, "textMesh", this)) return;
    fonts->ValidateKey(fontKey, fonts->At(0).key);
    ui::TextStyle look = textMesh->Style();
    look.font = (*fonts)[fontKey].data.Load<ui::Font>(*this, "main");
    look.colour = color;
    look.style = ui::FontStyle(style);
    look.align = ui::Align(horizontalAlignment) | ui::Align(verticalAlignment);
    look.letters = float(characterSpacing), look.words = float(wordSpacing);
    look.lines = float(lineSpacing), look.paragraphs = float(paragraphSpacing);
    textMesh->SetStyle(look);
    textMesh->Set(share_.Take(OnlineChat::OnSign(text), PlotData::Around(*this)));
}

void Text2DData::CreateControlsUI(SceneObject& parent) {
    const RangeOptions fineAtFirst{.easing = ui::Ease::InCirc};
    TextProperty(*this, "Text", "text", parent, {.onValueChange = [this] { FilterProfanity(); }});
    PresetProperty(*this, "Font", "m_fontKey", fonts.Get(), parent);
    ColorProperty(*this, "Color", "color", parent);
    EnumProperty(*this, "Style", "style", parent);
    EnumProperty(*this, "Horizontal Alignment", "horizontalAlignment", parent);
    EnumProperty(*this, "Vertical Alignment", "verticalAlignment", parent);
    RangeProperty(*this, "Character Spacing", "characterSpacing", 0, 500, parent, fineAtFirst);
    RangeProperty(*this, "Word Spacing", "wordSpacing", 0, 500, parent, fineAtFirst);
    RangeProperty(*this, "Line Spacing", "lineSpacing", 0, 500, parent, fineAtFirst);
    RangeProperty(*this, "Paragraph Spacing", "paragraphSpacing", 0, 500, parent, fineAtFirst);
    EnumProperty(*this, "Challenge Role", "m_challengeRole", parent);
}

void Text2DData::Describe(Type<Text2DData>& t) {
    t.Name("Text2DData").Base<BaseInspectableData>();
    t.Field("text", &Text2DData::text).With(Saveable{"text"});
    t.Field("m_fontKey", &Text2DData::fontKey).With(Saveable{"font"});
    t.Field("color", &Text2DData::color).With(Saveable{"color"});
    t.Field("style", &Text2DData::style).With(Saveable{"style"});
    t.Field("horizontalAlignment", &Text2DData::horizontalAlignment).With(Saveable{"horizontalAlignment"});
    t.Field("verticalAlignment", &Text2DData::verticalAlignment).With(Saveable{"verticalAlignment"});
    t.Field("characterSpacing", &Text2DData::characterSpacing).With(Saveable{"characterSpacing"});
    t.Field("wordSpacing", &Text2DData::wordSpacing).With(Saveable{"wordSpacing"});
    t.Field("lineSpacing", &Text2DData::lineSpacing).With(Saveable{"lineSpacing"});
    t.Field("paragraphSpacing", &Text2DData::paragraphSpacing).With(Saveable{"paragraphSpacing"});
    t.Field("m_challengeRole", &Text2DData::challengeRole).With(Saveable{"challengeRole"});
    t.Field("textMesh", &Text2DData::textMesh);
    t.Field("m_fonts", &Text2DData::fonts);
}

// ---- Solid

void Text3DData::SetText(std::string shown) {
    text = std::move(shown);
    if (textMesh) Build(builtFont_.Get());
}

void Text3DData::FilterProfanity() { SetText(LocalProfanityFilter::CleanProfanities(text)); }

void Text3DData::Build(ui::Font* font) {
    constexpr float kSize = 6, kDepth = 1.2f;  // metres: a capital is a little taller than a truck
    const std::string_view whole = OnlineChat::OnSign(text);
    if (letters_ && builtText_ == whole && builtFont_ == font) return;
    builtText_ = whole, builtFont_ = font;
    const std::string_view shown = share_.Take(ui::FirstUnits(whole, kMostSolidLetters), PlotData::Around(*this));
    Destroy(std::exchange(letters_, &Mesh::Create("Letters", SolidLetters(shown, font, kSize, kDepth))).Get());
    textMesh->SetSharedMesh(letters_.Get());
    if (meshCollider) meshCollider->SetSharedMesh(letters_->Data().points.empty() ? nullptr : letters_.Get());
}

void Text3DData::ApplyPropertyChanges() {
    static const Property _MainTex{"_MainTex"}, _TintColor{"_TintColor"};
    if (!CheckArgument(textures, "m_textures", this) || !CheckArgument(fonts, "m_fonts", this) ||
        !CheckArgument(textMesh, "textMesh", this))
        return;
    textures->ValidateKey(textureKey, textures->At(0).key);
    fonts->ValidateKey(fontKey, fonts->At(0).key);
    Build((*fonts)[fontKey].data.Load<ui::Font>(*this, "font"));
    if (meshCollider) meshCollider->SetEnabled(isColliderOn);

    Renderer* const renderer = textMesh->Get<Renderer>();
    MaterialCache::Assign(renderer, _MainTex, (*textures)[textureKey].data.LoadTextureOption(*this, "texture"));
    MaterialPropertyBlockPool::Get(renderer)->Set(_TintColor, color);
}

void Text3DData::CreateControlsUI(SceneObject& parent) {
    TextProperty(*this, "Text", "m_text", parent, {.onValueChange = [this] { FilterProfanity(); }});
    PresetProperty(*this, "Font", "m_fontKey", fonts.Get(), parent);
    ColorProperty(*this, "Color", "m_color", parent);
    PresetProperty(*this, "Texture", "m_textureKey", textures.Get(), parent);
    ToggleProperty(*this, "Collider", "isColliderOn", parent);
    EnumProperty(*this, "Challenge Role", "m_challengeRole", parent);
}

void Text3DData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    Destroy(letters_.Get());
}

void Text3DData::Describe(Type<Text3DData>& t) {
    t.Name("Text3DData").Base<BaseInspectableData>();
    t.Field("m_text", &Text3DData::text).With(Saveable{"text"});
    t.Field("m_fontKey", &Text3DData::fontKey).With(Saveable{"fontKey"});
    t.Field("m_color", &Text3DData::color).With(Saveable{"color"});
    t.Field("m_textureKey", &Text3DData::textureKey).With(Saveable{"textureKey"});
    t.Field("isColliderOn", &Text3DData::isColliderOn).With(Saveable{"collidertoggle"});
    t.Field("m_challengeRole", &Text3DData::challengeRole).With(Saveable{"challengeRole"});
    t.Field("textMesh", &Text3DData::textMesh);
    t.Field("meshCollider", &Text3DData::meshCollider);
    t.Field("m_textures", &Text3DData::textures);
    t.Field("m_fonts", &Text3DData::fonts);
}

// ---- Choices

void Describe(Type<ChallengeDisplayRole>& t) {
    using enum ChallengeDisplayRole;
    t.Name("ChallengeDisplayRole").Value("None", None).Value("Score", Score).Value("Timer", Timer);
}

void Describe(Type<Text2DData::Style>& t) {
    using enum Text2DData::Style;
    t.Name("Text2DData+Style").Value("Normal", Normal).Value("Bold", Bold).Value("Italic", Italic);
    t.Value("Underline", Underline)
        .Value("LowerCase", LowerCase)
        .Value("UpperCase", UpperCase)
        .Value("SmallCaps", SmallCaps);
    t.Value("Strikethrough", Strikethrough).Value("Superscript", Superscript).Value("Subscript", Subscript);
    t.Value("Highlight", Highlight);
}

void Describe(Type<Text2DData::Horizontal>& t) {
    using enum Text2DData::Horizontal;
    t.Name("Text2DData+Horizontal").Value("Left", Left).Value("Center", Center).Value("Right", Right);
    t.Value("Justified", Justified).Value("Flush", Flush).Value("Geometry", Geometry);
}

void Describe(Type<Text2DData::Vertical>& t) {
    using enum Text2DData::Vertical;
    t.Name("Text2DData+Vertical").Value("Top", Top).Value("Middle", Middle).Value("Bottom", Bottom);
    t.Value("Baseline", Baseline).Value("Geometry", Geometry).Value("Capline", Capline);
}

}  // namespace game

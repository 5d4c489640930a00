#include "game/levels/objects/scenery/stadium_data.h"

#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "game/driving/hud/crowd.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/framework/util/profanity_filter.h"
#include "game/levels/objects/data_component.h"

namespace KRB::RuntimeEditor {

static const Property _TintColor{"_TintColor"};

static void Show(const std::vector<Ref<SceneObject>>& objects, bool shown) {
    for (const Ref<SceneObject>& object : objects)
        if (object) object->SetActive(shown);
}

void StadiumData::OnEnable() {
    BaseInspectableData::OnEnable();
    if (!m_audienceObjects.empty() && !m_disableAudience && Crowd::Instance()) Crowd::Instance()->SetEnabled(true);
}

void StadiumData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    Destroy(m_msgTexture.Get());
}

void StadiumData::ApplyPropertyChanges() {
    const std::pair<Renderer*, Colour> tints[] = {{m_concreteMesh.Get(), m_colorConcrete},
                                                  {m_roofMesh.Get(), m_colorRoof},
                                                  {m_seatMesh.Get(), m_colorSeat},
                                                  {m_tarpMesh.Get(), m_colorTarp}};
    for (const auto& [renderer, colour] : tints)
        if (renderer) MaterialPropertyBlockPool::Get(renderer)->Set(_TintColor, colour);
    RefreshFlags();
    if (m_bannerMesh) ApplyBanner();
    Show(m_roofObjects, !m_disableRoof);
    Show(m_audienceObjects, !m_disableAudience);
}

void StadiumData::RefreshFlags() {
    m_isTextMode.SetValue(CanShowLedText() && m_bannerMode == BannerContent::Text);
    m_showBannerPreset.SetValue(!m_isTextMode.Value() && m_bannerMesh);
}

// ---- The banner

void StadiumData::ApplyBanner() {
    if (m_bannerTextures) {
        m_bannerTextures->ValidateKey(m_bannerTextureKey, "none");
        MaterialCache::Assign(m_bannerMesh.Get(), Property("_MainTex"),
                              (*m_bannerTextures)[m_bannerTextureKey].Data.LoadTextureOption(*this, "banner"));
    }
    const auto block = MaterialPropertyBlockPool::Get(m_bannerMesh.Get());
    block->Set(_TintColor, m_colorBanner);
    block->Set(Property("_TextMode"), float(m_isTextMode.Value()));
    block->Set(Property("_ScrollSpeed"), m_bannerScrollSpeed);
    if (m_isTextMode.Value()) ApplyMessage(*block);
}

std::vector<uint8_t> StadiumData::Encode(std::string_view text) {
    constexpr std::string_view kCells = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ ";
    std::vector<uint8_t> codes;
    for (const unsigned char c : text)
        if (const std::size_t code = kCells.find(char(std::toupper(c))); code != kCells.npos && codes.size() < MsgMax)
            codes.push_back(uint8_t(code));
    return codes;
}

static float USpan(const Renderer& banner) {
    const MeshFilter* const filter = banner.Get<MeshFilter>();
    if (!filter || !filter->SharedMesh() || filter->SharedMesh()->Data().uv.empty()) return 1;
    const auto [least, most] = std::ranges::minmax(filter->SharedMesh()->Data().uv, {}, &Vec2::x);
    return most.x - least.x > 0.001f ? most.x - least.x : 1;
}

void StadiumData::ApplyMessage(Values& block) {
    std::vector<uint8_t> codes = Encode(m_bannerText);
    block.Set(Property("_CharCount"), float(codes.size()));
    codes.resize(MsgMax, BlankCode);
    if (!m_msgTexture) {
        m_msgTexture = &Texture::Create("LedBannerMsg", MsgMax, 1, Format::R8);
        m_msgTexture->SetSmoothing(Smooth::None);
        m_msgTexture->SetWrapping(Wrap::Clamp);
    }
    std::ranges::transform(codes, m_msgTexture->Edit().bytes.begin(), [](uint8_t code) { return std::byte(code); });
    m_msgTexture->Upload();

    // So many letters that the lamps are round, however the stand is stretched.
    const Material& material = *m_bannerMesh->SharedMaterial();
    const Vec3 half = m_bannerMesh->WorldBounds().half;
    const float lamps = material.Get(Property("_DotRows"), 11.f) / std::max(material.Get(Property("_DotCols"), 8.f), 1.f);
    const float span = USpan(*m_bannerMesh);
    const float visible =
        std::clamp(lamps * std::max(half.x, half.z) / std::max(half.y, 0.0005f) / span, 2.f, float(MsgMax));
    block.Set(Property("_VisibleChars"), visible);
    block.Set(Property("_GapCells"), std::min(material.Get(Property("_GapCells"), 4.f), std::max(span * visible - 1, 1.f)));
    block.Set(Property("_TextColor"), m_bannerTextColor);
    block.Set(Property("_MsgTex"), static_cast<const Texture*>(m_msgTexture.Get()));
    block.Set(Property("_FontAtlas"), static_cast<const Texture*>(m_bannerFontAtlas.Get()));
}

void StadiumData::SetLedText(std::string_view text) {
    if (!CanShowLedText() || (m_bannerMode == BannerContent::Text && m_bannerText == text)) return;
    m_bannerMode = BannerContent::Text;
    m_bannerText = text;
    Apply(ApplyChangeReason::Inspector);
}

// ---- In the editor

void StadiumData::CreateControlsUI(SceneObject& parent) {
    RefreshFlags();
    ColorProperty(*this, "Roof Color", "m_colorRoof", parent);
    ColorProperty(*this, "Concrete Color", "m_colorConcrete", parent);
    ColorProperty(*this, "Seat Color", "m_colorSeat", parent);
    ColorProperty(*this, "Tarp Color", "m_colorTarp", parent);
    ColorProperty(*this, "Banner Color", "m_colorBanner", parent);
    if (!m_roofObjects.empty()) ToggleProperty(*this, "Disable Roof", "m_disableRoof", parent);
    if (!m_audienceObjects.empty()) ToggleProperty(*this, "Disable Audience", "m_disableAudience", parent);
    if (CanShowLedText()) {
        const auto filter = [this] { SetLedText(LocalProfanityFilter::CleanProfanities(m_bannerText)); };
        EnumProperty(*this, "Banner Content", "m_bannerMode", parent);
        TextProperty(*this, "LED Text", "m_bannerText", parent, {.onValueChange = filter});
        ColorProperty(*this, "LED Text Color", "m_bannerTextColor", parent);
        RangeProperty(*this, "LED Scroll Speed", "m_bannerScrollSpeed", -8, 8, parent);
        EnumProperty(*this, "Challenge Role", "m_challengeRole", parent);
    }
    PresetProperty(*this, "Banner", "m_bannerTextureKey", m_bannerTextures.Get(), parent);
}

void Describe(Type<BannerContent>& t) {
    t.Name("KRB.RuntimeEditor.BannerContent").Value("Image", BannerContent::Image).Value("Text", BannerContent::Text);
}

void StadiumData::Describe(Type<StadiumData>& t) {
    const auto with = [](std::string_view mesh) {
        return InspectableConditionalAttribute{mesh, InspectableConditionType::NotNull};
    };
    const InspectableConditionalAttribute asText{"m_isTextMode"}, asImage{"m_showBannerPreset"};
    t.Name("KRB.RuntimeEditor.StadiumData")
        .Base<BaseInspectableData>()
        .With(InspectableGroupingAttribute{"stadium_data_properties"});
    t.Field("m_colorRoof", &StadiumData::m_colorRoof).With(Saveable{"colorroof"}, with("m_roofMesh"));
    t.Field("m_colorConcrete", &StadiumData::m_colorConcrete).With(Saveable{"colorconcrete"}, with("m_concreteMesh"));
    t.Field("m_colorSeat", &StadiumData::m_colorSeat).With(Saveable{"colorseat"}, with("m_seatMesh"));
    t.Field("m_colorTarp", &StadiumData::m_colorTarp).With(Saveable{"colortarp"}, with("m_tarpMesh"));
    t.Field("m_colorBanner", &StadiumData::m_colorBanner).With(Saveable{"colorbanner"}, with("m_bannerMesh"));
    t.Field("m_bannerTextureKey", &StadiumData::m_bannerTextureKey).With(Saveable{"textureKey"}, asImage);
    t.Field("m_bannerMode", &StadiumData::m_bannerMode).With(Saveable{"bannermode"}, with("m_bannerMesh"));
    t.Field("m_bannerText", &StadiumData::m_bannerText).With(Saveable{"bannertext"}, asText);
    t.Field("m_bannerTextColor", &StadiumData::m_bannerTextColor).With(Saveable{"bannertextcolor"}, asText);
    t.Field("m_bannerScrollSpeed", &StadiumData::m_bannerScrollSpeed).With(Saveable{"bannerscroll"});
    t.Field("m_challengeRole", &StadiumData::m_challengeRole).With(Saveable{"challengeRole"});
    t.Field("m_disableRoof", &StadiumData::m_disableRoof).With(Saveable{"disableroof"});
    t.Field("m_disableAudience", &StadiumData::m_disableAudience).With(Saveable{"disableAudience"});
    t.Field("m_concreteMesh", &StadiumData::m_concreteMesh);
    t.Field("m_roofMesh", &StadiumData::m_roofMesh);
    t.Field("m_seatMesh", &StadiumData::m_seatMesh);
    t.Field("m_tarpMesh", &StadiumData::m_tarpMesh);
    t.Field("m_bannerMesh", &StadiumData::m_bannerMesh);
    t.Field("m_roofObjects", &StadiumData::m_roofObjects);
    t.Field("m_audienceObjects", &StadiumData::m_audienceObjects);
    t.Field("m_bannerTextures", &StadiumData::m_bannerTextures);
    t.Field("m_bannerFontAtlas", &StadiumData::m_bannerFontAtlas);
    t.Field("m_isTextMode", &StadiumData::m_isTextMode).Passing();
    t.Field("m_showBannerPreset", &StadiumData::m_showBannerPreset).Passing();
}

}  // namespace KRB::RuntimeEditor

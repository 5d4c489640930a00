#include "game/levels/objects/scenery/stadium_data.h"

#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "game/driving/hud/crowd.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/util/profanity_filter.h"
#include "game/levels/objects/data_component.h"

namespace game {

static const Property _TintColor{"_TintColor"};

static void Show(const std::vector<Ref<SceneObject>>& objects, bool shown) {
    for (const Ref<SceneObject>& object : objects)
        if (object) object->SetActive(shown);
}

void StadiumData::OnEnable() {
    BaseInspectableData::OnEnable();
    if (!audienceObjects.empty() && !disableAudience && Crowd::Instance()) Crowd::Instance()->SetEnabled(true);
}

void StadiumData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    Destroy(msgTexture_.Get());
}

void StadiumData::ApplyPropertyChanges() {
    const std::pair<Renderer*, Colour> tints[] = {{concreteMesh.Get(), colorConcrete},
                                                  {roofMesh.Get(), colorRoof},
                                                  {seatMesh.Get(), colorSeat},
                                                  {tarpMesh.Get(), colorTarp}};
    for (const auto& [renderer, colour] : tints)
        if (renderer) MaterialPropertyBlockPool::Get(renderer)->Set(_TintColor, colour);
    RefreshFlags();
    if (bannerMesh) ApplyBanner();
    Show(roofObjects, !disableRoof);
    Show(audienceObjects, !disableAudience);
}

void StadiumData::RefreshFlags() {
    isTextMode_.SetValue(CanShowLedText() && bannerMode == BannerContent::Text);
    showBannerPreset_.SetValue(!isTextMode_.Value() && bannerMesh);
}

// ---- The banner

void StadiumData::ApplyBanner() {
    if (bannerTextures) {
        bannerTextures->ValidateKey(bannerTextureKey, "none");
        MaterialCache::Assign(bannerMesh.Get(), Property("_MainTex"),
                              (*bannerTextures)[bannerTextureKey].data.LoadTextureOption(*this, "banner"));
    }
    const auto block = MaterialPropertyBlockPool::Get(bannerMesh.Get());
    block->Set(_TintColor, colorBanner);
    block->Set(Property("_TextMode"), float(isTextMode_.Value()));
    block->Set(Property("_ScrollSpeed"), bannerScrollSpeed);
    if (isTextMode_.Value()) ApplyMessage(*block);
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
    std::vector<uint8_t> codes = Encode(OnlineChat::OnSign(bannerText));
    block.Set(Property("_CharCount"), float(codes.size()));
    codes.resize(MsgMax, BlankCode);
    if (!msgTexture_) {
        msgTexture_ = &Texture::Create("LedBannerMsg", MsgMax, 1, Format::R8);
        msgTexture_->SetSmoothing(Smooth::None);
        msgTexture_->SetWrapping(Wrap::Clamp);
    }
    std::ranges::transform(codes, msgTexture_->Edit().bytes.begin(), [](uint8_t code) { return std::byte(code); });
    msgTexture_->Upload();

    // As many letters as keep the lamps round, however the stand is stretched.
    const Material& material = *bannerMesh->SharedMaterial();
    const Vec3 half = bannerMesh->WorldBounds().half;
    const float lamps = material.Get(Property("_DotRows"), 11.f) / std::max(material.Get(Property("_DotCols"), 8.f), 1.f);
    const float span = USpan(*bannerMesh);
    const float visible =
        std::clamp(lamps * std::max(half.x, half.z) / std::max(half.y, 0.0005f) / span, 2.f, float(MsgMax));
    block.Set(Property("_VisibleChars"), visible);
    block.Set(Property("_GapCells"), std::min(material.Get(Property("_GapCells"), 4.f), std::max(span * visible - 1, 1.f)));
    block.Set(Property("_TextColor"), bannerTextColor);
    block.Set(Property("_MsgTex"), static_cast<const Texture*>(msgTexture_.Get()));
    block.Set(Property("_FontAtlas"), static_cast<const Texture*>(bannerFontAtlas.Get()));
}

void StadiumData::SetLedText(std::string_view text) {
    if (!CanShowLedText() || (bannerMode == BannerContent::Text && bannerText == text)) return;
    bannerMode = BannerContent::Text;
    bannerText = text;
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
    if (!roofObjects.empty()) ToggleProperty(*this, "Disable Roof", "m_disableRoof", parent);
    if (!audienceObjects.empty()) ToggleProperty(*this, "Disable Audience", "m_disableAudience", parent);
    if (CanShowLedText()) {
        const auto filter = [this] { SetLedText(LocalProfanityFilter::CleanProfanities(bannerText)); };
        EnumProperty(*this, "Banner Content", "m_bannerMode", parent);
        TextProperty(*this, "LED Text", "m_bannerText", parent, {.onValueChange = filter});
        ColorProperty(*this, "LED Text Color", "m_bannerTextColor", parent);
        RangeProperty(*this, "LED Scroll Speed", "m_bannerScrollSpeed", -8, 8, parent);
        EnumProperty(*this, "Challenge Role", "m_challengeRole", parent);
    }
    PresetProperty(*this, "Banner", "m_bannerTextureKey", bannerTextures.Get(), parent);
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
    t.Field("m_colorRoof", &StadiumData::colorRoof).With(Saveable{"colorroof"}, with("m_roofMesh"));
    t.Field("m_colorConcrete", &StadiumData::colorConcrete).With(Saveable{"colorconcrete"}, with("m_concreteMesh"));
    t.Field("m_colorSeat", &StadiumData::colorSeat).With(Saveable{"colorseat"}, with("m_seatMesh"));
    t.Field("m_colorTarp", &StadiumData::colorTarp).With(Saveable{"colortarp"}, with("m_tarpMesh"));
    t.Field("m_colorBanner", &StadiumData::colorBanner).With(Saveable{"colorbanner"}, with("m_bannerMesh"));
    t.Field("m_bannerTextureKey", &StadiumData::bannerTextureKey).With(Saveable{"textureKey"}, asImage);
    t.Field("m_bannerMode", &StadiumData::bannerMode).With(Saveable{"bannermode"}, with("m_bannerMesh"));
    t.Field("m_bannerText", &StadiumData::bannerText).With(Saveable{"bannertext"}, asText);
    t.Field("m_bannerTextColor", &StadiumData::bannerTextColor).With(Saveable{"bannertextcolor"}, asText);
    t.Field("m_bannerScrollSpeed", &StadiumData::bannerScrollSpeed).With(Saveable{"bannerscroll"});
    t.Field("m_challengeRole", &StadiumData::challengeRole).With(Saveable{"challengeRole"});
    t.Field("m_disableRoof", &StadiumData::disableRoof).With(Saveable{"disableroof"});
    t.Field("m_disableAudience", &StadiumData::disableAudience).With(Saveable{"disableAudience"});
    t.Field("m_concreteMesh", &StadiumData::concreteMesh);
    t.Field("m_roofMesh", &StadiumData::roofMesh);
    t.Field("m_seatMesh", &StadiumData::seatMesh);
    t.Field("m_tarpMesh", &StadiumData::tarpMesh);
    t.Field("m_bannerMesh", &StadiumData::bannerMesh);
    t.Field("m_roofObjects", &StadiumData::roofObjects);
    t.Field("m_audienceObjects", &StadiumData::audienceObjects);
    t.Field("m_bannerTextures", &StadiumData::bannerTextures);
    t.Field("m_bannerFontAtlas", &StadiumData::bannerFontAtlas);
    t.Field("m_isTextMode", &StadiumData::isTextMode_).Passing();
    t.Field("m_showBannerPreset", &StadiumData::showBannerPreset_).Passing();
}

}  // namespace game

#pragma once

#include "game/framework/ui/binding/observable_value.h"
#include "game/levels/objects/signs/text_signs.h"

namespace engine {
class Renderer;
class Values;
}  // namespace engine

namespace KRB::RuntimeEditor {

using namespace game;

enum class BannerContent { Image, Text };
void Describe(engine::Type<BannerContent>&);

// The colours of a grandstand, and what its banner shows: a picture, or a text that runs through a field of lamps.
class StadiumData final : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Colour = engine::Colour;
    static constexpr int MsgMax = 64, BlankCode = 36;

    Colour m_colorRoof{0.5f, 0.5f, 0.5f}, m_colorConcrete = m_colorRoof, m_colorSeat = m_colorRoof,
                                          m_colorTarp = m_colorRoof;
    Colour m_colorBanner = Colour::White(), m_bannerTextColor{1, 0.55f, 0.05f};
    std::string m_bannerTextureKey, m_bannerText;
    BannerContent m_bannerMode = BannerContent::Image;
    float m_bannerScrollSpeed = 2;  // letters a second
    ChallengeDisplayRole m_challengeRole = ChallengeDisplayRole::None;
    bool m_disableRoof = false, m_disableAudience = false;

    Ref<engine::Renderer> m_concreteMesh, m_roofMesh, m_seatMesh, m_tarpMesh, m_bannerMesh;  // each may be missing
    std::vector<Ref<engine::SceneObject>> m_roofObjects, m_audienceObjects;
    Ref<TexturePropertyOptions> m_bannerTextures;
    Ref<engine::Texture> m_bannerFontAtlas;  // a row of cells, by their codes

    bool CanShowLedText() const { return bool(m_bannerFontAtlas); }
    void SetLedText(std::string_view);
    // Digits are 0 to 9, letters 10 to 35. What the lamps cannot show is left out, and so is all beyond MsgMax.
    static std::vector<uint8_t> Encode(std::string_view);

    std::string DataGuid() const override { return "stadium_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnEnable() override;
    void OnDestroy() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<StadiumData>&);

private:
    void RefreshFlags();
    void ApplyBanner();
    void ApplyMessage(engine::Values&);

    Ref<engine::Texture> m_msgTexture;
    VYRGames::ObservableBool m_isTextMode{false}, m_showBannerPreset{true};
};

}  // namespace KRB::RuntimeEditor

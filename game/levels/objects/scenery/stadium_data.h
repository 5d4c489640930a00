#pragma once

#include "game/framework/ui/binding/observable_value.h"
#include "game/levels/objects/signs/text_signs.h"

namespace engine {
class Renderer;
class Values;
}  // namespace engine

namespace game {

enum class BannerContent { Image, Text };
void Describe(engine::Type<BannerContent>&);

// The colours of a grandstand, and what its banner shows: a picture, or a text that runs through a field of lamps.
class StadiumData final : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Colour = engine::Colour;
    static constexpr int MsgMax = 64, BlankCode = 36;

    Colour colorRoof{0.5f, 0.5f, 0.5f}, colorConcrete = colorRoof, colorSeat = colorRoof, colorTarp = colorRoof;
    Colour colorBanner = Colour::White(), bannerTextColor{1, 0.55f, 0.05f};
    std::string bannerTextureKey, bannerText;
    BannerContent bannerMode = BannerContent::Image;
    float bannerScrollSpeed = 2;  // letters a second
    ChallengeDisplayRole challengeRole = ChallengeDisplayRole::None;
    bool disableRoof = false, disableAudience = false;

    Ref<engine::Renderer> concreteMesh, roofMesh, seatMesh, tarpMesh, bannerMesh;  // any of them may be missing
    std::vector<Ref<engine::SceneObject>> roofObjects, audienceObjects;
    Ref<TexturePropertyOptions> bannerTextures;
    Ref<engine::Texture> bannerFontAtlas;  // a row of cells, by their codes

    bool CanShowLedText() const { return bool(bannerFontAtlas); }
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

    Ref<engine::Texture> msgTexture_;
    ObservableBool isTextMode_{false}, showBannerPreset_{true};
};

}  // namespace game

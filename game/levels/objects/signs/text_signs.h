#pragma once

#include "engine/core/colour.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/levels/objects/signs/letter_share.h"

namespace engine {
class Mesh;
class MeshCollider;
class MeshFilter;
}  // namespace engine
namespace engine::ui {
class Font;
}
namespace engine::ui::sprite {
class Label;
}

namespace game {

enum class ChallengeDisplayRole { None, Score, Timer };  // what a challenge writes on a sign
void Describe(engine::Type<ChallengeDisplayRole>&);

// A flat text.
class Text2DData final : public BaseInspectableData {
public:
    // The numbers are those of the engine's text styles.
    enum class Style {
        Normal,
        Bold,
        Italic,
        Underline = 4,
        LowerCase = 8,
        UpperCase = 16,
        SmallCaps = 32,
        Strikethrough = 64,
        Superscript = 128,
        Subscript = 256,
        Highlight = 512
    };
    enum class Horizontal { Left = 1, Center = 2, Right = 4, Justified = 8, Flush = 16, Geometry = 32 };
    enum class Vertical { Top = 256, Middle = 512, Bottom = 1024, Baseline = 2048, Geometry = 4096, Capline = 8192 };

    std::string text, fontKey;
    engine::Colour color = engine::Colour::White();
    Style style = Style::Normal;
    Horizontal horizontalAlignment = Horizontal::Center;
    Vertical verticalAlignment = Vertical::Middle;
    int characterSpacing = 0, wordSpacing = 0, lineSpacing = 0, paragraphSpacing = 0;  // hundredths of the size
    ChallengeDisplayRole challengeRole = ChallengeDisplayRole::None;
    engine::Ref<engine::ui::sprite::Label> textMesh;
    engine::Ref<AssetReferencePropertyOptions> fonts;

    void SetText(std::string);  // sets the text without the filter for typed texts
    void FilterProfanity();

    std::string DataGuid() const override { return "text_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<Text2DData>&);

private:
    LetterShare<Budgets::kFlatLetters> share_;
};
void Describe(engine::Type<Text2DData::Style>&);
void Describe(engine::Type<Text2DData::Horizontal>&);
void Describe(engine::Type<Text2DData::Vertical>&);

// Solid letters, which trucks can run into.
class Text3DData final : public BaseInspectableData {
public:
    std::string text, fontKey, textureKey;
    engine::Colour color = engine::Colour::White();
    bool isColliderOn = true;
    ChallengeDisplayRole challengeRole = ChallengeDisplayRole::None;
    engine::Ref<engine::MeshFilter> textMesh;
    engine::Ref<engine::MeshCollider> meshCollider;
    engine::Ref<TexturePropertyOptions> textures;
    engine::Ref<AssetReferencePropertyOptions> fonts;

    void SetText(std::string);  // sets the text without the filter for typed texts
    void FilterProfanity();

    std::string DataGuid() const override { return "text_3d_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnDestroy() override;
    static void Describe(engine::Type<Text3DData>&);

private:
    void Build(engine::ui::Font*);

    engine::Ref<engine::Mesh> letters_;
    LetterShare<Budgets::kSolidLetters> share_;
    std::string builtText_;
    engine::Ref<engine::ui::Font> builtFont_;
};

}  // namespace game

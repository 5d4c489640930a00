#pragma once

#include <array>

#include "game/editor/inspector/presets/preset_options.h"
#include "game/screens/customisation/flag_pole.h"
#include "game/screens/customisation/truck_reward.h"

namespace engine {
class Texture;
}  // namespace engine

namespace game {

// A picture for flags, or a mask that cuts their outline.
struct RewardFlagPresetData {
    bool flip = false;
    float yRatio = 1;  // the share of its height that the cloth shows, around its middle
    std::string textureReference;

    const engine::Texture* LoadFlagTexture(ResourceOwner&, std::string_view handleKey) const;  // nullptr: it names none
    bool operator==(const RewardFlagPresetData&) const = default;

    static constexpr const char* kEntryName = "RewardFlagPresetData+Entry";
    static void Describe(engine::Type<RewardFlagPresetData>&);
};

class RewardFlagPresetOption final : public PresetPropertyOptionsOf<RewardFlagPresetData> {
public:
    static void Describe(engine::Type<RewardFlagPresetOption>&);
};

enum class FlagPosition { Center, Right, Left };

// Up to three flags on the tail of a truck.
class Reward_Flag final : public CollectionTruckReward {
public:
    using Colour = engine::Colour;

    bool flagEnabledCenter = false, flagEnabledRight = false, flagEnabledLeft = false;
    std::string flagTextureKeyCenter = "None", flagTextureKeyRight = "None", flagTextureKeyLeft = "None";
    std::string maskTextureKeyCenter = "None", maskTextureKeyRight = "None", maskTextureKeyLeft = "None";
    Colour backgroundColorCenter = Colour::White(), backgroundColorRight = Colour::Black(),
           backgroundColorLeft = Colour::Black();
    Colour colorCenter = Colour::White(), colorRight = Colour::White(), colorLeft = Colour::White();

    std::string DataGuid() const override { return "reward_flag"; }
    std::string DisplayName() const override { return "Flags"; }
    int TrucksToUnlock() const override { return 15; }
    bool IsUnlocked() const override;  // on painted trucks always
    void ApplyPropertyChanges() override;
    void FocusCamera() override { LookAtFlag(FlagPosition::Center); }
    engine::List<engine::Transform*> LooseObjects() override;

    FlagPole* SlotObject(FlagPosition position) const { return SlotAt(position).pole; }
    void Reset();  // after the body was moved on its chassis: the poles are fixed anew

    // For events that hand out flags of their own. Nothing of this is saved.
    void SetTemporaryFlag(FlagPosition, const engine::Texture&);
    void HideTemporaryFlag(FlagPosition);
    void ClearTemporaryFlags() { ApplyPropertyChanges(); }

    static void Describe(engine::Type<Reward_Flag>&);

private:
    struct Slot {
        std::string name;  // as the names of its members end
        FlagPole* pole;
        bool enabled;
        std::string textureKey, maskKey;
        Colour background, colour;
    };

    Slot SlotAt(FlagPosition) const;
    void Show(const Slot&);
    void CreateRows(RowParent) override;
    void LookAtFlag(FlagPosition);

    engine::Ref<FlagPole> flagCenter_, flagRight_, flagLeft_;
    engine::Ref<RewardFlagPresetOption> flagTextures_, flagMasks_;
};

}  // namespace game

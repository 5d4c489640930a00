#pragma once

#include <array>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"
#include "game/editor/inspector/presets/preset_options.h"
#include "game/framework/ui/binding/observable_value.h"
#include "game/screens/customisation/flag_pole.h"
#include "game/screens/customisation/kept_flags.h"
#include "game/screens/customisation/truck_reward.h"

namespace engine {
class Texture;
}  // namespace engine

namespace game {

// A picture for flags, or a mask for their outline.
struct RewardFlagPresetData {
    bool flip = false;
    float yRatio = 1;  // the share of its height that the cloth shows, around its middle
    std::string textureReference;

    // nullptr: the preset has no texture
    const engine::Texture* LoadFlagTexture(ResourceOwner&, std::string_view handleKey) const;
    bool operator==(const RewardFlagPresetData&) const = default;

    static constexpr const char* kEntryName = "RewardFlagPresetData+Entry";
    static void Describe(engine::Type<RewardFlagPresetData>&);
};

class RewardFlagPresetOption final : public PresetPropertyOptionsOf<RewardFlagPresetData> {
public:
    static void Describe(engine::Type<RewardFlagPresetOption>&);
};

class ParseQueryPresetOptions;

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
    bool IsUnlocked() const override;  // always true on painted trucks
    void ApplyPropertyChanges() override;
    void FocusCamera() override { LookAtFlag(FlagPosition::Center); }
    void OnDefaultCameraMode() override;
    engine::List<engine::Transform*> LooseObjects() override;

    FlagPole* SlotObject(FlagPosition position) const { return SlotAt(position).pole; }
    void Reset();  // call it when the body moves on its chassis: the poles are fixed anew

    // For events that give players special flags. None of this is saved.
    void SetTemporaryFlag(FlagPosition, const engine::Texture&);
    void HideTemporaryFlag(FlagPosition);
    void ClearTemporaryFlags() { ApplyPropertyChanges(); }

    // ---- Generated flags, in generated_flags.cpp. An event id names one; until its picture is there, the slot shows its
    // built-in flag.
    std::string aiFlagEventIdCenter, aiFlagEventIdRight, aiFlagEventIdLeft;
    std::string aiFlagUrlCenter, aiFlagUrlRight, aiFlagUrlLeft;
    struct SlotSnapshot {
        std::string eventId, url;
        bool enabled = false;
    };

    const std::string& GetAIFlagEventId(FlagPosition position) const { return (this->*Generated(position).eventId); }
    bool HasAnyAIFlag() const;
    void ApplyAIFlag(FlagPosition, std::string eventId, std::string url);
    void ClearAIFlag(FlagPosition);
    SlotSnapshot CaptureSlotSnapshot(FlagPosition) const;
    void RestoreSlotSnapshot(FlagPosition, const SlotSnapshot&);
    // nullptr: the slot is empty, or its picture isn't there yet
    const engine::Texture* GetSlotPreviewTexture(FlagPosition);
    bool AreAIFlagsReady() const;  // true once none is being loaded; flags that can't be loaded count as ready
    bool IsLoading() const override { return flagTextures_ && !AreAIFlagsReady(); }
    bool IsApplied() const override;

    // Where the two sides of the cloth lie on the picture, as the backend says. False: it does not.
    static bool TryGetServerRects(const engine::Parse::Map& metadata, engine::Vec4& front, engine::Vec4& back);

    PresetPropertyOptions& GetOrCreateAIOptions(FlagPosition);  // choices among the player's own generated flags

    void OnDestroy() override;

    static void Describe(engine::Type<Reward_Flag>&);

private:
    struct GeneratedNames {  // the saved members of a slot
        std::string Reward_Flag::*eventId, Reward_Flag::*url;
        bool Reward_Flag::* enabled;
    };
    struct GeneratedPicture {
        engine::Ref<engine::Texture> texture;
        std::string eventId;  // the event that the picture belongs to, or that was tried last
        bool loading = false;
        double triedAt = 0;
        KeptFlags::Sides sides;
    };
    static GeneratedNames Generated(FlagPosition);
    void ClearAIOverride(FlagPosition);
    void LoadGenerated(FlagPosition);
    static engine::Task<> Fetch(engine::Ref<Reward_Flag>, FlagPosition);
    static engine::Task<> FitSides(engine::Ref<Reward_Flag>, FlagPosition);
    bool ShowGenerated(const FlagPole&, FlagPosition);

    struct Slot {
        std::string name;  // the end of the names of its saved members
        FlagPole* pole;
        bool enabled;
        std::string textureKey, maskKey;
        Colour background, colour;
    };

    Slot SlotAt(FlagPosition) const;
    void Show(const Slot&);
    void CreateRows(RowParent) override;
    void LookAtFlag(FlagPosition);  // shows the flag from near, and keeps it still
    void LookAtTruck();
    void LetFlutter() const;

    engine::Ref<FlagPole> flagCenter_, flagRight_, flagLeft_;
    engine::Ref<RewardFlagPresetOption> flagTextures_, flagMasks_;
    std::array<GeneratedPicture, 3> generated_;                      // by flag position
    std::array<engine::Ref<ParseQueryPresetOptions>, 3> aiOptions_;  // by flag position
    ObservableBool isBuiltinFlagCenter_, isBuiltinFlagRight_, isBuiltinFlagLeft_;
};

}  // namespace game

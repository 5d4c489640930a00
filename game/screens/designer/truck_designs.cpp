#include "game/screens/designer/truck_designs.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/truck_pictures.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/generation/generic_client.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/designer/browsing/generation_browser.h"
#include "game/screens/designer/dialogs/flag_dialog.h"
#include "game/screens/designer/dialogs/poster_dialog.h"
#include "game/screens/designer/dialogs/poster_sharing.h"
#include "game/screens/designer/dialogs/texture_position_picker.h"
#include "game/screens/designer/posters/poster_assignment.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/screens/menus/floating_back_button.h"
#include "game/screens/posing/truck_pose_preview.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

using Screen = ZOZizizaGeneratorUI;

AIGenerationDialog::OpenHistory HistoryOf(std::string targetKey, LanguageKey title) {
    return [targetKey, title](AIContentBrowserController::Picked picked, std::function<void()> closed) {
        AIContentBrowserController::Create({.targetKey = targetKey, .title = title}, std::move(picked), std::move(closed));
    };
}

void ComeBack(const Ref<Screen>& screen) {
    if (screen) screen->StepAside(false);
}

// ---- Flags

// Chooses the pole for a flag. False if this truck has no poles.
bool ChoosePole(Screen& screen, const AIGenerationResult& result) {
    const TruckRoot* const truck = screen.Stage().Truck();
    const Ref<Reward_Flag> flags = truck ? truck->Get<Reward_Flag>(Where::Below, Inactive::Include) : nullptr;
    if (!flags) {
        Log::Warning("No Reward_Flag found on truck — cannot apply AI flag.", &screen);
        return false;
    }
    static constexpr FlagPosition kOrder[] = {FlagPosition::Left, FlagPosition::Center, FlagPosition::Right};
    static const LanguageKey kTitles[] = {{"LEFT", "LEFT"}, {"CENTER", "CENTER"}, {"RIGHT", "RIGHT"}};
    TexturePositionPicker::Config config{
        .titleText = Language::GetTranslation(LanguageKey("livery_assign_to_flag_position", "ASSIGN TO FLAG POSITION")),
        .newTexture = result.cachedTexture,
        .newId = result.eventId,
        .isFlag = true};
    for (std::size_t i = 0; i < 3; i++)
        config.slots[i] = {Language::GetTranslation(kTitles[i]), flags->GetAIFlagEventId(kOrder[i]),
                           flags->GetSlotPreviewTexture(kOrder[i])};
    config.apply = [flags, result](int slot) { flags->ApplyAIFlag(kOrder[slot], result.eventId, result.imageUrl); };
    config.clear = [flags](int slot) { flags->ClearAIFlag(kOrder[slot]); };
    config.capture = [flags](int slot) { return std::any(flags->CaptureSlotSnapshot(kOrder[slot])); };
    config.restore = [flags](int slot, const std::any& before) {
        flags->RestoreSlotSnapshot(kOrder[slot], std::any_cast<const Reward_Flag::SlotSnapshot&>(before));
    };
    config.closed = [screen = Ref(&screen), texture = result.cachedTexture](bool) {
        Destroy(texture.Get());
        if (screen) screen->PersistCurrentTruckIfLoaded();
        ComeBack(screen);
    };
    TexturePositionPicker::Open(std::move(config));
    return true;
}

// ---- Posters

Parse::Map PosterContext(Screen& screen) {
    Parse::Map context;
    if (screen.HasLivery()) context.Set("liveryEventId", screen.Stage().Livery()->eventObjectId);
    if (const std::string name = screen.TruckName(); !name.empty()) context.Set("truckName", name);
    if (const TruckRoot* truck = screen.Stage().Truck(); truck && truck->truckInfo)
        context.Set("truckOid", truck->truckInfo->oid);
    return context;
}

// Shows the wall while the player chooses a place for the poster.
void HangUpPoster(Screen& screen, const AIGenerationResult& result, std::function<void()> done) {
    auto slots = Find::All<PosterAssignment>();
    std::ranges::sort(slots, {}, [](const PosterAssignment* slot) { return slot->GetTransform().SiblingIndex(); });
    if (slots.size() != 3) return done();
    screen.Stage().ShowWall(slots[1]->GetTransform());
    const auto at = [slots](int slot) { return Ref(slots[std::size_t(slot)]); };
    TexturePositionPicker::Config config{
        .titleText = Language::GetTranslation(LanguageKey("livery_assign_to_poster", "ASSIGN TO POSTER")),
        .newTexture = result.cachedTexture,
        .newId = result.eventId};
    for (int i = 0; i < 3; i++)
        config.slots[std::size_t(i)] = {Said(at(i)->DisplayTitle()), at(i)->EventId(), at(i)->CurrentTexture()};
    config.apply = [at, result](int slot) { at(slot)->Apply(result.eventId, result.imageUrl); };
    config.clear = [at](int slot) { at(slot)->Clear(); };
    config.capture = [at](int slot) { return std::any(std::pair(at(slot)->EventId(), at(slot)->Url())); };
    config.restore = [at](int slot, const std::any& before) {
        const auto& [id, url] = std::any_cast<const std::pair<std::string, std::string>&>(before);
        id.empty() ? at(slot)->Clear() : at(slot)->Apply(id, url);
    };
    const auto leave = [screen = Ref(&screen), done = std::move(done)] {
        if (screen) screen->Stage().LeaveWall();
        done();
    };
    config.closed = [leave](bool committed) {  // whoever has hung up a poster may go on looking at it
        committed ? void(FloatingBackButton::Show("", leave)) : leave();
    };
    TexturePositionPicker::Open(std::move(config));
}

// Sends a picture of the truck in the pose that the player has chosen. Without it, the backend uses the truck's icon.
Task<> AddPictureOfTruck(Ref<Screen> screen, std::shared_ptr<Parse::Map> context) {
    const TruckRoot* const truck = screen ? screen->Stage().Truck() : nullptr;
    if (!truck) co_return;
    const ZOZizizaData* const livery = screen->Stage().Livery();
    Renderer* const body = livery && livery->targetRenderer ? livery->targetRenderer.Get()
                                                            : truck->Get<MeshRenderer>(Where::Below, Inactive::Include);
    if (!body) co_return;
    ZOZizizaClient::SingleView view;
    if (const TruckPosePreview* const pose = TruckPosePreview::Instance())
        view = {.rotationOffset = pose->Current().euler,
                .anchorRotation = pose->OriginalRotation(),
                // a camera that is nearer would cut off the truck
                .distanceMul = std::max(pose->Current().distanceMul, 1.f)};
    else view.rotationOffset = AIGenericClient::SelectedRotation.value_or(Vec3());
    const std::string subject = screen->HasLivery() ? livery->eventObjectId
                                : truck->truckInfo  ? fmt::format("truck_{}", truck->truckInfo->oid)
                                                    : "truck";
    Bytes picture = co_await ZOZizizaClient::CaptureSingleViewReferenceAsync(body, &truck->GetObject(), view);
    if (picture.empty()) co_return Log::Warning("[Poster] The truck could not be pictured — falling back to icon");
    const auto file = co_await ZOZizizaClient::SaveFileResilientAsync(
        fmt::format("poster_ref_{}_{}.png", subject, DateTime::Now().ticks), std::move(picture), "image/png");
    if (file) context->Set("posterReferenceFile", *file);
    else Log::Warning("[Poster] poster reference upload timed out — falling back to icon");
}

}  // namespace

void DesignFlag(Screen& screen) {
    SoundManager::Play("TAP");
    screen.StepAside(true);
    const auto handedOver = std::make_shared<bool>(false);
    AIFlagGenerationDialog::Open(
        {.displayName = Language::GetTranslation(LanguageKey("livery_flag_designer", "Flag Designer")),
         .outputSize = {1024, 1024},
         .targetKey = "flag",
         .promptTemplate = "flag_generate",
         .openHistory = HistoryOf("flag", {"livery_flags", "FLAGS"}),
         .onApply = [screen = Ref(&screen),
                     handedOver](const AIGenerationResult& result) { *handedOver = screen && ChoosePole(*screen, result); },
         .onClose =
             [screen = Ref(&screen), handedOver] {
                 if (!*handedOver) ComeBack(screen);
             },
         .skipEditScreen = true,
         .acceptLabel = Said("ACCEPT"),
         .closeAfterAccept = true,
         .transferTextureOnApply = true,
         .promptPlaceholder = Language::GetTranslation(
             LanguageKey("livery_checkered_finish_line_flag_with_a", "checkered finish line flag with a flaming skull"))});
}

void DesignPoster(Screen& screen) {
    SoundManager::Play("TAP");
    if (screen.SayIfOffline({"livery_poster_internet_required", "Internet connection required to generate a poster."},
                            {"livery_please_log_in_to_generate_a", "Please log in to generate a poster."}))
        return;
    if (!screen.Stage().Truck())
        return DialogUtil::ShowInfoDialog(
            {"livery_load_a_truck_before_generating_a", "Load a truck before generating a poster."});
    const auto context = std::make_shared<Parse::Map>(PosterContext(screen));
    TruckPosePreview::Begin(screen.Stage().Truck()->GetTransform());
    screen.StepAside(true);
    AIPosterGenerationDialog::Open(
        {.displayName = Language::GetTranslation(LanguageKey("livery_poster_designer", "Poster Designer")),
         .outputSize = {1080, 1350},
         .targetKey = "poster",
         .promptTemplate = "poster_generate",
         .openHistory = HistoryOf("poster", {"livery_posters", "POSTERS"}),
         .onApply =
             [](const AIGenerationResult& result) {
                 if (result.cachedTexture) SharePoster(*result.cachedTexture).Forget();
             },
         .onClose =
             [screen = Ref(&screen)] {
                 TruckPosePreview::End();
                 ComeBack(screen);
             },
         .onAssign =
             [screen = Ref(&screen)](const AIGenerationResult& result, std::function<void()> done) {
                 if (screen) HangUpPoster(*screen, result, std::move(done));
             },
         .context = context,
         .skipEditScreen = true,
         .promptPlaceholder = Language::GetTranslation(LanguageKey("livery_midnight_rally_under_neon_lightning_smoke",
                                                                   "midnight rally under neon lightning, smoke and dirt")),
         .prepareDispatchAsync = [screen = Ref(&screen), context] { return AddPictureOfTruck(screen, context); }});
}

}  // namespace game

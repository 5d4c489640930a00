#include "game/modes/menus/game_mode_livery_designer.h"

#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/livery/livery_restore.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/loading_background.h"
#include "game/framework/ui/menu_keys.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/online/generation/moderation_client.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/go_to.h"
#include "game/shell/jukebox.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Mode = GameModeLiveryDesigner;

static const GoTo::Leads kDesigner{GoTo::LiveryDesigner,
                                   [](const TruckAsset* truck) { return std::make_shared<Mode>(truck); }};

static constexpr const char* kScene = "liverydesigner";

Mode::GameModeLiveryDesigner(const TruckAsset* truck, bool returnToGarage)
    : GameModeBase("GameModeLiveryDesigner"), truckAsset_(truck), returnToGarage_(returnToGarage) {
    LevelAsset::current = nullptr;
    ChampionshipInfo::current = nullptr;
}
Mode::~GameModeLiveryDesigner() { Log::Info("GameModeLiveryDesigner Destroyed"); }

// ---- Coming in. The loading picture stays until the screen shows its truck

void Mode::ShowLoading() {
    LoadingBackground::Show();
    loadingSpinner_ = DialogUtil::ShowSpinner(
        {"LOADING...", "LOADING..."}, {.opacity = SpinnerDialogOpacityOption::Invisible, .canvasSortingOrder = 1000});
}
void Mode::HideLoading() {
    if (const auto spinner = std::exchange(loadingSpinner_, nullptr)) {
        spinner->Dispose();
        LoadingBackground::Hide();
    }
}

Task<> Mode::Open(GameModeMachine&) {
    ShowLoading();
    Database::RestoreLiveryTrucksAsync().Forget();
    ZOZizizaModerationClient::CheckAndShowAsync(1600).Forget();
    Jukebox::SetVolume(100);
    Snagwire::MemoryMark("load: scene liverydesigner");
    try {
        const Scene scene = co_await Scenes::Load(kScene, LoadMode::Add);
        if (CancellationToken().Requested()) co_return HideLoading();
        Scenes::SetActive(scene);
        SuppressForeignSceneLights();
        OpenScreen();
    } catch (...) {
        HideLoading();
        throw;
    }
}

void Mode::OpenScreen() {
    liveryGeneratorUI_ = Find::First<ZOZizizaGeneratorUI>(Inactive::Include);
    Snagwire::Goal("The livery designer opens", "", "").Category("Core Gameplay").IsTrue(bool(liveryGeneratorUI_), "");
    const SceneObject* const mark = Find::ByName("AIGeneratorTarget");
    if (!liveryGeneratorUI_ || !mark) throw Error("The scene of the designer lacks its screen or its mark");
    const auto here = [self = weak_from_this()] { return std::static_pointer_cast<Mode>(self.lock()); };
    ZOZizizaGeneratorUI::Show(
        liveryGeneratorUI_,
        {.targetPosition = mark->GetTransform().Position(),
         .targetRotation = mark->GetTransform().Rotation(),
         .truck = truckAsset_,
         .closed =
             [here] {
                 if (const auto mode = here()) mode->Back();
             },
         .ready =
             [here] {
                 if (const auto mode = here()) mode->HideLoading();
             },
         .customize =
             [](const TruckAsset& truck) { GameModeMachine::Instance()->SetMode(std::make_shared<GameModeGarage>(truck)); }})
        .Forget();
}

void Mode::SuppressForeignSceneLights() {
    for (Light* const light : Find::All<Light>()) {
        if (!light->Enabled() || light->GetObject().InScene().Name() == kScene) continue;
        light->SetEnabled(false);
        suppressedSceneLights_.emplace_back(light);
    }
}
void Mode::RestoreForeignSceneLights() {
    for (const Ref<Light>& light : std::exchange(suppressedSceneLights_, {}))
        if (light) light->SetEnabled(true);
}

// ---- Going out

// Whether the truck is a body that the player only looked at, and doesn't want to own.
bool Mode::DropsTruck() const {
    return truckAsset_ && !returnToGarage_ && Database::Truck(truckAsset_->oid) == truckAsset_ &&
           Database::IsOnlyLookedAt(truckAsset_->oid);
}

void Mode::Back() {
    if (truckAsset_ && Database::Truck(truckAsset_->oid) && !DropsTruck()) Database::profile->truck = truckAsset_->oid;
    returnToGarage_ ? GoTo::Garage() : GoTo::MainMenu();
}

void Mode::OnKeyDown() {
    const Ref<ZOZizizaGeneratorUI>& screen = liveryGeneratorUI_;
    if (!PlayerActions::cancel.IsDown() || !ScreenIsFree() || (screen && screen->IsGenerating())) return;
    if (screen && screen->ActiveAndEnabled()) return screen->RequestClose();
    SoundManager::Play("TAP");
    Back();
}

void Mode::OnApplicationPause(bool paused) {
    if (paused && liveryGeneratorUI_) liveryGeneratorUI_->PersistCurrentTruckIfLoaded();
}

Task<> Mode::Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) {
    HideLoading();
    RestoreForeignSceneLights();
    if (liveryGeneratorUI_) liveryGeneratorUI_->PersistCurrentTruckIfLoaded();
    Database::Save();
    if (const TruckRoot* const truck = Generator::Trucks::playerTruck.Get()) Generator::Cameras::ClearAllFromOwner(*truck);
    // The truck was built without its damage, so that mustn't be saved as it is here.
    if (liveryGeneratorUI_) liveryGeneratorUI_->Stage().Clear();
    Generator::UI::ClearAllFromType(typeName);
    Generator::Trucks::ClearAll();
    if (const Scene scene = Scenes::Find(kScene); scene.Valid() && scene.IsLoaded()) co_await Scenes::Unload(scene);
    const bool showsIt = dynamic_cast<GameModeGarage*>(next.get());
    if (DropsTruck() && !showsIt) Database::DeleteLiveryUnlockedRecord(*Database::GetLiveryUnlockedRecord(truckAsset_->oid));
}

}  // namespace game

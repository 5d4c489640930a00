#include "game/screens/collection/truck_info.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/render/render_texture.h"
#include "engine/render/renderer.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "game/driving/livery/livery_icons.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/collection/truck_purchase.h"
#include "game/screens/garage/tier_stats.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

UITruckInfo& UITruckInfo::Create(const TruckAsset& truck, Options options) {
    UITruckInfo& panel = Spawn<UITruckInfo>();
    panel.truckInfo_ = &truck;
    panel.options_ = std::move(options);
    Log::Info("[TRUCKINFO] Created Truck Info Panel");
    return panel;
}

UITruckInfo& UITruckInfo::CreatePreview(const TruckAsset& truck, Preview preview) {
    UITruckInfo& panel = Create(truck, {});
    panel.truckInfo_ = &(panel.previewed_ = truck);
    panel.preview_ = std::move(preview);
    return panel;
}

UITruckInfo& UITruckInfo::CreateForLiveryPurchase(const TruckAsset& body, Taken onPurchaseSuccess,
                                                  std::function<void()> onClose) {
    UITruckInfo& panel = Create(body, {.onClose = std::move(onClose)});
    panel.onBodyTaken_ = std::move(onPurchaseSuccess);
    return panel;
}

// ---- The document

doc::PanelSettings* UITruckInfo::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool UITruckInfo::WireUI(doc::Element& root) {
    truckRawImage_ = root.Find<doc::Image>("truckRawImage");
    if (!truckRawImage_ || !truckInfo_) return false;
    LocalizeTree(root);
    const std::pair<const char*, std::function<void()>> buttons[] = {
        {"closeButton", [this] { Close(); }},
        {"xOfYCloseButton", [this] { Close(); }},
        {"selectTruckButton", [this] { SelectTruck(); }},
        {"buyTruckButton", [this] { onBodyTaken_ ? TakeBody() : Buy(); }},
    };
    for (const auto& [name, action] : buttons)
        WireClick(root.Find<doc::Button>(name), [action] { SoundManager::Play("TAP"), action(); });
    WireTurning(truckRawImage_);
    return true;
}

void UITruckInfo::OnWired() {
    UXMLDialog::OnWired();
    doc::Element& root = *Root();
    const auto [place, count] = options_.xOfYLabel;
    const bool oneOfSeveral = place != 0 || count != 0;
    ShowElement(root, "closeButton", !oneOfSeveral);
    ShowElement(root, "xOfYCloseButton", oneOfSeveral);
    WriteText(root, "xOfYCloseButton", fmt::format("{0} {1}/{2}", GarageText("NEXT"), place, count));
    root.Find<doc::Label>("truckName")->SetMarkup(false);
    if (preview_) ShowPreviewStats();
    else SetTruckStats();
    if (onBodyTaken_) {
        for (const char* name :
             {"horsepowerText", "horsepowerTrack", "upgradesUnlockedText", "fullPowerText", "priceLabel", "cashInventory"})
            ShowElement(root, name, false);
        WriteText(root, "buyTruckButton", GarageText("CUSTOMIZE"));
    }
    StartRoutine(RenderTruckTexture());
}

void UITruckInfo::OnUnwire() {
    Log::Info("[TRUCKINFO] Closed Truck Info Panel");
    studio_.reset();
    Destroy(render_.Get());
    UXMLDialog::OnUnwire();
    if (IsClosing() && options_.onClose) options_.onClose();
    if (madeOfBody_) onBodyTaken_(*madeOfBody_);
}

// ---- Figures

static std::string SoManyOf(std::string_view what, int some, int all) {
    return Language::GetTranslation(
        LanguageKey(LanguageKey::kRawFormat)
            .With("{0}: <color=white>{1}</color> / <color=yellow>{2}</color>", LanguageKey::FromData(what), some, all));
}

void UITruckInfo::ShowPower(int now, int most) {
    WriteText(*Root(), "horsepowerText", SoManyOf("Truck Power", now, most));
    FindElement("horsepowerMeter")->Inline().Width(doc::Percent(most < 1 ? 0 : 100 * Clamp01(float(now) / float(most))));
}

void UITruckInfo::SetTruckStats() {
    doc::Element& root = *Root();
    const TruckAsset& truck = *truckInfo_;
    const bool unlocked = !truck.isTemplate && Database::IsTruckUnlocked(truck.oid);
    const int power = Database::FindTruckHorsePower(truck), most = Database::FindTruckMaxHorsePower(&truck);
    const int parts = int(Database::Upgrades().size());  // a truck that the player owns can have any of them

    WriteText(root, "truckName", Database::GetTruckNameOverride(truck.oid).value_or(truck.displayName));
    ShowElement(root, "newLogo", truck.IsNew(Version(Database::profile->latestTruckSeenVersion)));
    ShowPower(power, most);
    WriteText(root, "upgradesUnlockedText", SoManyOf("Parts Collected", unlocked ? parts : 0, parts));
    WriteText(root, "fullPowerText", SoManyOf("FULL POWER", power >= most, 1));
    WriteText(root, "priceLabel", CashText(truck.cost));
    WriteText(root, "cashInventory", CashText(Database::profile->cash()));
    for (const char* name : {"priceLabel", "cashInventory", "buyTruckButton"}) ShowElement(root, name, !unlocked);
    ShowElement(root, "selectTruckButton", unlocked);
    FindElement(unlocked ? "selectTruckButton" : "buyTruckButton")->Focus();
}

void UITruckInfo::ShowPreviewStats() {
    doc::Element& root = *Root();
    WriteText(root, "truckName", preview_->displayName);
    ShowPower(preview_->horsepower, preview_->maxHorsepower);
    root.Find<doc::Label>("upgradesUnlockedText")->SetMarkup(false);
    WriteText(root, "upgradesUnlockedText", preview_->username);
    for (const char* name :
         {"newLogo", "fullPowerText", "priceLabel", "cashInventory", "buyTruckButton", "selectTruckButton"})
        ShowElement(root, name, false);
    // whoever has only the truck's paint doesn't know its power
    for (const char* name : {"horsepowerText", "horsepowerTrack"}) ShowElement(root, name, preview_->maxHorsepower > 0);
    FindElement("closeButton")->Focus();
}

// ---- Choosing and buying

void UITruckInfo::SelectTruck() {
    if (!std::exchange(selected_, true)) HandOver(onTruckSelected);
}

void UITruckInfo::Buy() {
    UITruckPurchase::CreatePrompt(*truckInfo_, [panel = Ref(this)] {
        if (panel) panel->BuySuccess();
    });
}

void UITruckInfo::TakeBody() {
    if (std::exchange(selected_, true)) return;
    madeOfBody_ = Database::Truck(Database::SetUnlockedLivery(*truckInfo_, {}, false));
    Database::Save();
    Close();
}

void UITruckInfo::BuySuccess() {
    SetTruckStats();
    if (options_.onUnlock) options_.onUnlock();
    HandOver(onTruckBought);
}

void UITruckInfo::HandOver(const Handler& handler) {
    if (options_.onSelect) options_.onSelect();
    if (!handler) return Close();
    Handler{handler}(*truckInfo_, [panel = Ref(this)] {  // a copy, since the handler may set another one
        if (panel) panel->Close();
    });
}

// ---- The truck

Task<> UITruckInfo::RenderTruckTexture() {
    if (truckInfo_->chassis.empty()) {  // this game can't build the truck, but its owner may have sent a picture
        Ref<Texture> picture = co_await ZOZizizaClient::LoadHdIcon(preview_->liveryId);
        if (!picture) picture = co_await ZOZizizaClient::LoadIcon(preview_->liveryId);
        if (picture) {
            truckRawImage_->Set(doc::Picture(picture));
            TrackUnwire([picture] { Destroy(picture.Get()); });
        }
        co_return;
    }
    co_await TruckStudio::Prepare(*truckInfo_);
    studio_ = std::make_unique<TruckStudio>(*truckInfo_, preview_ || onBodyTaken_);
    if (onBodyTaken_) ShowBodyOnly();
    if (!preview_) co_return;
    if (preview_->looks) Dress(*studio_->Truck(), *preview_->looks);
    else if (auto* livery = studio_->Truck()->Get<ZOZizizaData>(Where::Below, Inactive::Include))
        livery->LoadFromEventId(preview_->liveryId, "");
    ApplyPreviewReward(previewReward_);
}

void UITruckInfo::ShowBodyOnly() {
    const TruckRoot& truck = *studio_->Truck();
    const auto body = truck.truckBody->GetAll<Renderer>(Where::Below);
    for (Renderer* part : truck.GetAll<Renderer>(Where::Below))
        if (std::ranges::find(body, part) == body.end()) part->SetEnabled(false);
}

void UITruckInfo::ApplyPreviewReward(std::string blob) {
    previewReward_ = std::move(blob);
    if (studio_ && !previewReward_.empty()) studio_->Truck()->fitted->ApplyRewardBlob(previewReward_);
}

void UITruckInfo::WireTurning(const doc::Ptr<doc::Element>& stage) {
    constexpr float kDegreesPerUnit = 0.35f;
    const auto last = std::make_shared<Vec2>();
    WireCallback<doc::PointerDown>(stage, [last, &held = *stage](doc::PointerDown& press) {
        *last = press.at;
        held.Capture(press.pointer);
    });
    WireCallback<doc::PointerMove>(stage, [this, last, &held = *stage](doc::PointerMove& move) {
        if (!held.Holds(move.pointer)) return;
        const Vec2 way = (move.at - std::exchange(*last, move.at)) * kDegreesPerUnit;
        view_.yaw += way.x;
        view_.pitch = std::clamp(view_.pitch + way.y, -10.f, 80.f);
        turnsByItself_ = false;
    });
    WireCallback<doc::PointerUp>(stage, [&held = *stage](doc::PointerUp& lift) { held.Release(lift.pointer); });
}

// Draws the truck with as many pixels as its picture has on the screen, up to a limit.
void UITruckInfo::SizeRenderToSlot() {
    constexpr float kMostPixels = 1280, kLeastPixels = 64;
    const Rect slot = truckRawImage_->World(), screen = DialogRoot()->World();
    if (!(slot.width >= 1 && slot.height >= 1 && screen.height >= 1)) return;
    const float scale = std::min(float(Screen::Height()) / screen.height, kMostPixels / std::max(slot.width, slot.height));
    const auto pixels = [&](float units) { return int(std::max(std::round(units * scale), kLeastPixels)); };
    const TargetLook look{pixels(slot.width), pixels(slot.height), Format::Colour, 24};
    if (render_ && render_->Look() == look) return;
    Destroy(render_.Get());
    render_ = &RenderTexture::Create("TruckInfoRender", look);
    truckRawImage_->Set(static_cast<Texture*>(render_.Get()), doc::Image::Fit::Stretch);
}

std::span<const PadHint> UITruckInfo::PadHints() const {
    static constexpr PadHint kHints[] = {kPadNavigates, kPadSelects, {"LB / RB", "Turn the truck"}, kPadGoesBack};
    return kHints;
}

void UITruckInfo::OnLateUpdate() {
    constexpr float kOwnTurn = 14, kKeyTurn = 120;  // degrees a second
    if (!studio_ || !IsWired()) return;
    const auto held = [](Key one, Key other) { return float(Hands::Hold(one) || Hands::Hold(other)); };
    const float asked = held(Key::E, Key::PadRightShoulder) - held(Key::Q, Key::PadLeftShoulder);
    if (asked != 0) turnsByItself_ = false;
    view_.yaw += (turnsByItself_ ? kOwnTurn : asked * kKeyTurn) * Time::UnscaledDelta();
    view_.zoom = std::clamp(view_.zoom + 0.1f * Input::Scroll().y, 0.7f, 2.f);
    SizeRenderToSlot();
    if (render_) studio_->Draw(*render_, view_);
}

void UITruckInfo::Describe(Type<UITruckInfo>& t) { t.Name("UITruckInfo").Base<UXMLDialog>(); }

}  // namespace game

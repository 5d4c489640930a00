// Parts by kind. The one that is chosen in the list is tried on at once, and stays only when it is fitted.
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/input/input.h"
#include "engine/render/particles.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/data/store/player.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/screens/customisation/suspension.h"
#include "game/screens/garage/garage_screen.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

struct Category {
    UpgradeType type;
    const char* label;
};
constexpr Category Categories[] = {
    {UpgradeType::Engine, "ENGINES"},     {UpgradeType::Intake, "INTAKES"},    {UpgradeType::Exhaust, "EXHAUSTS"},
    {UpgradeType::Transmission, "TRANS"}, {UpgradeType::Suspension, "SHOCKS"}, {UpgradeType::Axle, "AXLES"},
    {UpgradeType::Tyres, "TYRES"},
};

constexpr std::pair<Key, int> kCategoryKeys[] = {
    {Key::LeftArrow, -1}, {Key::PadLeft, -1}, {Key::PadLeftShoulder, -1},
    {Key::RightArrow, 1}, {Key::PadRight, 1}, {Key::PadRightShoulder, 1},
};

constexpr double kSparkSeconds = 2;

// Until the player has fitted a part, the garage says that all parts are free.
constexpr const char* kHasFitted = "HAS_FITTED_PART";

// The icon that was drawn for the part, or else the picture that is made from its recipe.
Texture* PartIcon(const UpgradeAsset& tier) {
    for (const char* folder : {"UI/PartIcons/", "Upgrades/Icons/"})
        if (auto* icon = Assets::Load<Texture>(folder + tier.PrefabIcon())) return icon;
    return nullptr;
}

}  // namespace

// ---- Kinds

void GarageScreenController::BuildCategoryTabs() {
    screen_->Class("parts-are-news", !Preferences::Int(kHasFitted));
    categoryTabs_->Clear();
    for (const auto& [type, label] : Categories) {
        const auto tab = categoryTabs_->AddNew<doc::Button>(GarageText(label));
        tab->Class("cattab");
        tab->data = type;
        WireClick(tab, [this, type] { SoundManager::Play("TAP"), SelectCategory(type); });
    }
    SelectCategory(category_);
}

void GarageScreenController::StepCategoryByKeys() {
    constexpr int count = std::size(Categories);
    for (const auto& [key, step] : kCategoryKeys) {
        if (!Input::Pressed(key)) continue;
        Input::Consume(key);
        const auto now = std::ranges::find(Categories, category_, &Category::type) - Categories;
        SoundManager::Play("TAP");
        SelectCategory(Categories[(now + step + count) % count].type);
    }
}

void GarageScreenController::SelectCategory(UpgradeType type) {
    TruckRoot* const truck = Truck();
    if (!truck || !truck->truckInfo) return;
    RestoreMount();
    category_ = type;
    if (type != UpgradeType::Suspension) StopFlexTest();
    else if (!flexReward_) ShowFlexTest(truck->Get<Reward_CustomSuspension>(Where::Below, Inactive::Include));
    for (const auto& tab : categoryTabs_->Children())
        tab->Class("is-selected", std::any_cast<UpgradeType>(tab->data) == type);

    tiers_ = Database::Upgrades(int(type));
    mountedIndex_ = attachedIndex_ = Database::FindAttachedUpgrade(int(type), *truck->truckInfo).index;
    const auto attached = std::ranges::find(tiers_, attachedIndex_, &UpgradeAsset::index);
    selected_ = attached == tiers_.end() ? 0 : std::size_t(attached - tiers_.begin());
    BuildPartsList();
    ShowSelected();
}

// ---- The list

void GarageScreenController::BuildPartsList() {
    partsList_->Clear();
    rows_.clear();
    const UpgradeAsset* const fitted = Database::Upgrade(int(category_), attachedIndex_);
    for (std::size_t place = 0; place < tiers_.size(); place++) {
        rows_.push_back(MakePartRow(place, fitted));
        partsList_->Content().Insert(0, rows_.back());  // the best on top
    }
    if (rows_.empty()) return;
    doc::Element* const row = rows_[selected_].get();
    row->Focus();
    if (auto* list = dynamic_cast<doc::ScrollView*>(partsList_.get())) row->After(1, [list, row] { list->Reveal(*row); });
}

doc::Ptr<doc::Button> GarageScreenController::MakePartRow(std::size_t place, const UpgradeAsset* fitted) {
    const UpgradeAsset& tier = *tiers_[place];
    const bool equipped = &tier == fitted;
    const auto row = std::make_shared<doc::Button>();
    row->SetClasses("partrow");
    AddElement(*row, "partrow__icon").Inline().BackgroundImage(doc::Picture(PartIcon(tier)));
    doc::Element& text = AddElement(*row, "partrow__text");
    AddLabel(text, "partrow__name", GarageText(tier.PartName()));
    doc::Element& meta = AddElement(text, "partrow__meta");
    if (equipped) AddLabel(meta, "partrow__state partrow__state--equipped", GarageText("EQUIPPED"));
    else AddLabel(meta, "partrow__state partrow__state--owned", GarageText("OWNED"));
    if (const auto delta = DeltaText(tier, fitted))
        AddLabel(meta, delta->better ? "partrow__delta partrow__delta--up" : "partrow__delta partrow__delta--down",
                 delta->text);

    // With keys, a part is tried on when the focus reaches it, and fitted by pressing it.
    WireClick(row, [this, place] { Select(place); });
    row->On<doc::FocusIn>([this, place](doc::FocusIn&) {
        if (!Input::Held(Key::MouseLeft) && Input::Touches().empty()) Select(place);
    });
    row->On<doc::Submit>([this](doc::Submit&) { screen_->After(0, [this] { BuySelected(); }); });
    return row;
}

void GarageScreenController::Select(std::size_t place) {
    if (std::exchange(selected_, place) == place) return;
    SoundManager::Play("TAP");
    ShowSelected();
}

void GarageScreenController::ShowSelected() {
    if (tiers_.empty()) return;
    const UpgradeAsset& tier = *tiers_[selected_];
    for (const auto& row : rows_) row->Class("is-selected", row == rows_[selected_]);
    doc::Element& stats = Named("stats-list").Content();
    stats.Clear();
    for (const StatRow& stat : BuildStats(tier, tiers_)) AddStat(stats, stat);

    Mount(tier);
    view_.FocusPart(category_, Truck()->truckUpgrades->TryGetMount(category_));

    const bool equipped = tier.index == attachedIndex_;
    Named("action-button").Enable(!equipped);
    SetText("action-label", GarageText(equipped ? "EQUIPPED" : "EQUIP"));
}

// ---- On the truck

void GarageScreenController::Mount(const UpgradeAsset& tier) {
    if (std::exchange(mountedIndex_, tier.index) != tier.index) Truck()->truckUpgrades->ChangeUpgrade(tier);
}

void GarageScreenController::RestoreMount() {
    if (const UpgradeAsset* attached = Database::Upgrade(int(category_), attachedIndex_); attached && Truck())
        Mount(*attached);
}

void GarageScreenController::RebuildForCategory() const {
    if (Truck()->fitted->RebuildForPart(category_)) garage_.seatTruck(*Truck());
}

void GarageScreenController::BuySelected() {
    if (mode_ != Mode::Upgrade || tiers_.empty() || !Truck()) return;
    const UpgradeAsset& tier = *tiers_[selected_];
    if (std::exchange(attachedIndex_, tier.index) == tier.index) return;
    Database::SetAttachedUpgrade(Truck()->truckInfo->oid, tier.type, tier.index);
    RebuildForCategory();
    Database::Save();
    Preferences::Set(kHasFitted, 1);
    SoundManager::Play("UPGRADE");
    const TruckUpgrade* const mount = Truck()->truckUpgrades->TryGetMount(category_);
    PlayInstallSpark(mount ? mount->loadedObject.Get() : nullptr);
    SelectCategory(category_);
    RefreshPower();
    RefreshCash();
}

void GarageScreenController::PlayInstallSpark(const SceneObject* anchor) {
    if (!anchor && Truck() && Truck()->truckBody) anchor = &Truck()->truckBody->GetObject();
    const auto* const original = Assets::Load<SceneObject>("Assets/Objects/UpgradeParticle");
    if (!anchor || !original) return;
    const auto bounds = SolidBounds(*anchor);
    SceneObject& sparks = Instantiate(*original, bounds ? bounds->centre : anchor->GetTransform().Position(),
                                      original->GetTransform().Rotation());
    for (const Transform* each : sparks.GetAll<Transform>(Where::Below)) each->GetObject().SetLayer(anchor->Layer());
    if (auto* system = sparks.Get<ParticleSystem>()) system->Play();
    Destroy(&sparks, kSparkSeconds);
}

}  // namespace game

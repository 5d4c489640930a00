#include <fmt/format.h>

#include <charconv>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/net/parse/fault.h"
#include "engine/net/parse/query.h"
#include "engine/render/skinned.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "game/editor/inspector/presets/parse_query_preset_options.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/generic_images.h"
#include "game/online/generation/pictures_here.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/customisation/styling.h"

using namespace engine;

namespace game {

static constexpr double kTryAgainAfter = 15;  // seconds after which a missing picture is asked for again
static constexpr FlagPosition kPositions[] = {FlagPosition::Center, FlagPosition::Right, FlagPosition::Left};

Reward_Flag::GeneratedNames Reward_Flag::Generated(FlagPosition position) {
    using T = Reward_Flag;
    if (position == FlagPosition::Right) return {&T::aiFlagEventIdRight, &T::aiFlagUrlRight, &T::flagEnabledRight};
    if (position == FlagPosition::Left) return {&T::aiFlagEventIdLeft, &T::aiFlagUrlLeft, &T::flagEnabledLeft};
    return {&T::aiFlagEventIdCenter, &T::aiFlagUrlCenter, &T::flagEnabledCenter};
}

bool Reward_Flag::HasAnyAIFlag() const {
    return std::ranges::any_of(kPositions, [this](FlagPosition each) { return !GetAIFlagEventId(each).empty(); });
}

// ---- Choosing

void Reward_Flag::ApplyAIFlag(FlagPosition position, std::string eventId, std::string url) {
    const GeneratedNames names = Generated(position);
    if (!eventId.empty()) this->*names.enabled = true;
    this->*names.eventId = std::move(eventId);
    this->*names.url = std::move(url);
    ApplyPropertyChanges();
}
void Reward_Flag::ClearAIFlag(FlagPosition position) { RestoreSlotSnapshot(position, {}); }

// Removes the generated picture, since a built-in one takes its place.
void Reward_Flag::ClearAIOverride(FlagPosition position) {
    RestoreSlotSnapshot(position, {{}, {}, this->*Generated(position).enabled});
}

Reward_Flag::SlotSnapshot Reward_Flag::CaptureSlotSnapshot(FlagPosition position) const {
    const GeneratedNames names = Generated(position);
    return {this->*names.eventId, this->*names.url, this->*names.enabled};
}
void Reward_Flag::RestoreSlotSnapshot(FlagPosition position, const SlotSnapshot& before) {
    const GeneratedNames names = Generated(position);
    this->*names.eventId = before.eventId;
    this->*names.url = before.url;
    this->*names.enabled = before.enabled;
    ApplyPropertyChanges();
}

const Texture* Reward_Flag::GetSlotPreviewTexture(FlagPosition position) {
    const Slot slot = SlotAt(position);
    if (!GetAIFlagEventId(position).empty()) return generated_[std::size_t(position)].texture.Get();
    const auto* const preset = slot.enabled && flagTextures_ ? flagTextures_->TryFind(slot.textureKey) : nullptr;
    return preset ? preset->data.LoadFlagTexture(*this, "main_" + slot.name) : nullptr;
}

static Task<Ref<Sprite>> LoadAIThumbnail(std::shared_ptr<AIGenericEvent> event, std::string eventId, Cancel cancel) {
    const auto thumb =
        event ? co_await AIGenericClient::LoadThumb(event, cancel) : co_await AIGenericClient::LoadThumb(eventId, cancel);
    if (!thumb.Success()) co_return nullptr;
    Texture& texture = *thumb.Value();
    co_return &Sprite::Create(texture, {0, 0, float(texture.Width()), float(texture.Height())});
}

// Flags that other players of this machine had made can be chosen, too.
static std::vector<Parse::Data> FlagsOfOthers() {
    std::vector<Parse::Data> ids;
    for (const std::string& maker : PicturesHere::Makers("flag"))
        for (std::string& id : PicturesHere::Of(maker, "flag")) ids.emplace_back(std::move(id));
    return ids;
}
static std::string MakerOf(const std::string& id) {
    for (const std::string& maker : PicturesHere::Makers("flag"))
        if (std::ranges::count(PicturesHere::Of(maker, "flag"), id)) return Ownership::NameOf(maker);
    return id;
}

PresetPropertyOptions& Reward_Flag::GetOrCreateAIOptions(FlagPosition position) {
    Ref<ParseQueryPresetOptions>& made = aiOptions_[std::size_t(position)];
    if (made) return *made;
    ParseQueryPresetOptions& options = ParseQueryPresetOptions::Create();
    made = &options;
    const auto eventOf = [&options](const std::string& id) {
        return std::static_pointer_cast<AIGenericEvent>(options.GetObject(id));
    };
    options.Configure("Designer")
        .ClassName<AIGenericEvent>("AIGenericEvent")
        .NameField("userPrompt")
        .Filter([](Parse::Query& query) {
            if (const auto user = ParseAccountAPI::User()) query.Equal("user", user);
            else query.In("objectId", {});  // finds none, instead of everybody's
            query.Equal("targetKey", "flag").Equal("status", "complete").Exists("resultImageKtx2").Newest("createdAt");
        })
        .Filter([](Parse::Query& query) {
            query.In("objectId", FlagsOfOthers()).Equal("status", "complete").Exists("resultImageKtx2").Newest("createdAt");
        });
    options.nameOfNameless = &MakerOf;
    options.whenEmpty = "Flags that you design for your trucks will be listed here.";
    options.currentSelectionKey = [this, position] { return GetAIFlagEventId(position); };
    options.thumbnailLoader = [eventOf](std::string id, Cancel cancel) { return LoadAIThumbnail(eventOf(id), id, cancel); };
    options.onItemSelected = [this, position, eventOf](const std::string& id) {
        const auto event = eventOf(id);
        ApplyAIFlag(position, id, event ? event->resultImageKtx2().url : "");
        DirtyInspectorForMember("m_flagEnabled" + SlotAt(position).name);
    };
    return options;
}

// ---- Showing

void Reward_Flag::LoadGenerated(FlagPosition position) {
    GeneratedPicture& picture = generated_[std::size_t(position)];
    const std::string& wanted = GetAIFlagEventId(position);
    const bool isLost = !wanted.empty() && !picture.texture && Time::Real() - picture.triedAt > kTryAgainAfter;
    if ((picture.eventId == wanted && !isLost) || picture.loading) return;
    if (!wanted.empty()) return Fetch(this, position).Forget();
    Destroy(picture.texture.Get());
    picture = {};
}

// Fetches a flag's picture. If another flag is chosen meanwhile, that one is fetched next, and this one isn't shown.
Task<> Reward_Flag::Fetch(Ref<Reward_Flag> self, FlagPosition position) {
    GeneratedPicture* const picture = &self->generated_[std::size_t(position)];
    const std::string wanted = self->GetAIFlagEventId(position), url = self.Get()->*Generated(position).url;
    const Cancel life = self->Life();
    picture->loading = true;
    const bool isSure = KeptFlags::IsSure(wanted);
    Ref<Texture> texture = isSure ? co_await KeptFlags::Load(wanted, life) : nullptr;
    if (!texture) {
        const auto loaded = co_await AIGenericClient::LoadKtx2(wanted, life, 0, url);
        if (loaded.Success()) texture = loaded.Value(), KeptFlags::Keep(wanted).Forget();
        else if (!isSure) texture = co_await KeptFlags::Load(wanted, life);
        if (!texture && self) Log::Warning("[Reward_Flag] AI flag load failed for " + wanted, self.Get());
    }
    if (!self) co_return Destroy(texture.Get());
    Destroy(picture->texture.Get());
    *picture = {.texture = texture, .eventId = wanted, .triedAt = Time::Real(), .sides = KeptFlags::SidesOf(wanted)};
    self->ApplyPropertyChanges();
    if (texture && !picture->sides.told) co_await FitSides(self, position);
}

Task<> Reward_Flag::FitSides(Ref<Reward_Flag> self, FlagPosition position) {
    const std::string id = self->GetAIFlagEventId(position);
    try {
        const auto event = co_await Parse::Query::Get<AIGenericEvent>(id, self->Life());
        KeptFlags::Sides sides;
        sides.told = TryGetServerRects(event->transparentDebug(), sides.front, sides.back);
        if (!sides.told) co_return;
        KeptFlags::KeepSides(id, sides);
        if (!self) co_return;
        GeneratedPicture& picture = self->generated_[std::size_t(position)];
        if (picture.eventId != id) co_return;
        picture.sides = sides;
        self->ApplyPropertyChanges();
    } catch (const Parse::Fault& fault) {
        Log::Info(fmt::format("[Reward_Flag] Nothing known of the sides of {}: {}", id, fault.what()));
    }
}

bool Reward_Flag::ShowGenerated(const FlagPole& pole, FlagPosition position) {
    const GeneratedPicture& picture = generated_[std::size_t(position)];
    if (!picture.texture || picture.eventId != GetAIFlagEventId(position)) return false;
    const Slot slot = SlotAt(position);
    pole.GetObject().SetActive(true);
    Style(pole.cloth.Get(), {{"_MainTex", static_cast<const Texture*>(picture.texture.Get())},
                             {"_MaskTex", (*flagMasks_)[slot.maskKey].data.LoadFlagTexture(*this, "mask_" + slot.name)},
                             {"_Flip", 0.f},
                             {"_MainTex_ST", Vec4{1, 1, 0, 0}},
                             {"_BackgroundColor", slot.background},
                             {"_Color", slot.colour},
                             {"_FrontUVRect", picture.sides.front},
                             {"_BackUVRect", picture.sides.back},
                             {"_MirrorBack", 1.f},
                             {"_AIFlagMode", 1.f}});
    return true;
}

bool Reward_Flag::AreAIFlagsReady() const {
    return std::ranges::all_of(
        kPositions, [this](FlagPosition each) { return generated_[std::size_t(each)].eventId == GetAIFlagEventId(each); });
}

bool Reward_Flag::IsApplied() const {
    return std::ranges::all_of(kPositions, [this](FlagPosition each) {
        return GetAIFlagEventId(each).empty() || generated_[std::size_t(each)].texture;
    });
}

void Reward_Flag::OnDestroy() {
    for (const GeneratedPicture& picture : generated_) Destroy(picture.texture.Get());
    for (const Ref<ParseQueryPresetOptions>& options : aiOptions_) Destroy(options.Get());
    CollectionTruckReward::OnDestroy();
}

// ---- Where the two sides of a flag lie in its picture, as the backend says for each size: the largest counts

static bool ReadUvRect(const Parse::Data& panel, Vec4& rect) {
    const Parse::Data& uv = panel["uvRect"];
    rect = {float(uv["x"].Number()), float(uv["y"].Number()), float(uv["z"].Number()), float(uv["w"].Number())};
    return rect.z > 0 && rect.w > 0 && rect.x > -0.001f && rect.y > -0.001f && rect.x + rect.z < 1.001f &&
           rect.y + rect.w < 1.001f;
}

bool Reward_Flag::TryGetServerRects(const Parse::Map& metadata, Vec4& front, Vec4& back) {
    int largest = -1;
    const Parse::Data* alpha = nullptr;
    for (const auto& [size, told] : metadata["sizes"].Map()) {
        int pixels = -1;
        std::from_chars(size.data(), size.data() + size.size(), pixels);
        if (pixels > largest) largest = pixels, alpha = &told["alpha"];
    }
    if (!alpha) return false;
    for (const char* bounds : {"regionsAtThreshold", "panelBoundsAt50"})
        if (ReadUvRect((*alpha)[bounds]["front"], front) && ReadUvRect((*alpha)[bounds]["back"], back)) return true;
    return false;
}

}  // namespace game

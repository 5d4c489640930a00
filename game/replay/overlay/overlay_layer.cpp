#include "game/replay/overlay/overlay_layer.h"

#include <numeric>

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "game/framework/collections/stable_sort.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/overlay/fixtures.h"
#include "game/replay/overlay/logos.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/overlay/widgets/widgets.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game {
namespace {

using namespace overlays;
using Kind = ReplayOverlayKind;

constexpr std::size_t kMostMovingLetters = 2000;  // each of them takes 5 us in a frame

// Whether an entry that was built for one of these overlays can show the other.
bool BuiltAlike(const ReplayOverlay& a, const ReplayOverlay& b) {
    const auto built = [](const ReplayOverlay& o) {
        return std::tie(o.kind, o.templateName, o.text, o.subtext, o.media, o.stat, o.logo, o.theme, o.style, o.logoShape,
                        o.logoFit, o.logoScale, o.logoBacking, o.truck, o.in, o.out, o.loop, o.layer, o.automatic);
    };
    return built(a) == built(b) && (a.templateName != CommentaryTemplate || a.color == b.color);
}

// A document that is drawn into a texture as large as the camera's picture.
class Surface {
public:
    explicit Surface(SceneObject& owner)
        : document_(&SceneObject::Create("ReplayOverlay_UIDoc", &owner.GetTransform()).Add<doc::Document>()),
          settings_(&doc::PanelSettings::Create("ReplayOverlay")) {
        settings_->scale = {.reference = {1920, ReferenceHeight}, .match = 1};
        settings_->order = -1000, settings_->clear = Colour{};
        settings_->target = &target_.As({1, 1});
        document_->settings = settings_;
        tree.Inline().FlexGrow(1.f);
    }

    ~Surface() {
        if (document_) Destroy(&document_->GetObject());
        Destroy(settings_.Get());
    }

    // While the window is being resized, the texture keeps its size until the window has the same one for two frames.
    RenderTexture& Fit(const Camera& camera) {
        const Size size{std::max(camera.PixelPart().width, 1), std::max(camera.PixelPart().height, 1)};
        if (std::exchange(lastSize_, size).value_or(size) == size || camera.Target())
            settings_->target = &target_.As({size.width, size.height});
        if (const auto root = document_->Root(); root && tree.Parent() != root.get()) root->Add(holder_);
        return *target_.Get();
    }

private:
    Ref<doc::Document> document_;
    Ref<doc::PanelSettings> settings_;
    OwnedTexture target_{"ReplayOverlay"};
    std::optional<Size> lastSize_;
    doc::Ptr<Element> holder_ = std::make_shared<Element>();

public:
    Element& tree = *holder_;  // can be filled before the document has its root
};

}  // namespace

class ReplayOverlayLayer::Canvas {
public:
    Canvas(SceneObject& owner, ReplayPlayer& player, ReplayCamera& director)
        : broadcast_(player, director),
          pictures_(!ReplayLibrary::Contains(player.Recording().meta.id), player.Recording().meta.leagueLogoUrl),
          surface_(owner),
          root_(Part(CloneInto(surface_.tree, "ReplayOverlay"), "overlay-root")),
          fixtures_(surface_.tree) {}

    Ref<Texture> logo;

    Texture* LogoFor(const std::string& id) { return pictures_.LogoFor(id); }
    int MissingStickers() const { return pictures_.MissingStickers(); }
    bool IsReady(const ReplayEdit& edit) const { return !pictures_.Loading() && IsBuiltFor(edit) && root_.OnPanel(); }

    // nullptr if nothing can be seen.
    Texture* Draw(const ReplayPlayer& player, const Camera& camera) {
        static const doc::Word kPortrait = "is-portrait", kSquare = "is-square";
        RenderTexture& target = surface_.Fit(camera);
        if (!IsBuiltFor(player.Edit())) Rebuild(player.Edit());
        frameWidth_ = ReferenceHeight * float(target.Width()) / float(target.Height());
        root_.Class(kPortrait, frameWidth_ < ReferenceHeight);
        root_.Class(kSquare, frameWidth_ >= ReferenceHeight && frameWidth_ < ReferenceHeight * 1.2f);
        bool visible = fixtures_.EvaluateStinger(player, frameWidth_);
        visible |= fixtures_.EvaluateReplayBug(player);
        for (const auto& entry : entries_) visible |= entry->Evaluate(player, frameWidth_);
        return visible ? &target : nullptr;
    }

    std::optional<Rect> PlaceOf(const ReplayEdit& edit, int overlay) const {
        const auto entry = std::ranges::find(entries_, overlay, [](const auto& each) { return each->index; });
        if (entry == entries_.end() || std::size_t(overlay) >= edit.overlays.size()) return {};
        const Rect place = (*entry)->PlaceOf(edit.overlays[std::size_t(overlay)], frameWidth_);
        return place.width > 0 && place.height > 0 ? std::optional(place) : std::nullopt;
    }

private:
    struct Built {
        std::vector<ReplayOverlay> overlays;
        ReplayBranding branding;
        bool commentaryOn;
        int pictures;
    };

    bool IsBuiltFor(const ReplayEdit& edit) const {
        return built_ && built_->pictures == pictures_.Version() && built_->commentaryOn == edit.commentaryOn &&
               built_->branding == edit.branding && std::ranges::equal(built_->overlays, edit.overlays, BuiltAlike);
    }

    void Rebuild(const ReplayEdit& edit) {
        entries_.clear();
        built_ = {edit.overlays, edit.branding, edit.commentaryOn, pictures_.Version()};
        logo = pictures_.LogoFor(edit.branding.logo);
        fixtures_.Brand(edit.branding, logo.Get());

        std::vector<int> order(edit.overlays.size());
        std::iota(order.begin(), order.end(), 0);
        StableSort(order, {}, [&](int index) { return edit.overlays[index].layer; });
        std::set<std::string> used{edit.branding.logo};
        std::size_t letters = 0;
        for (const int index : order) {
            const ReplayOverlay& overlay = edit.overlays[index];
            used.insert({overlay.logo, overlay.media});
            auto entry = std::make_unique<Entry>(root_, edit, index);
            entry->mayMoveLetters = letters < kMostMovingLetters;
            const bool isFilled = Fill(*entry, overlay, edit);
            letters += entry->labels.size();
            if (isFilled) entries_.push_back(std::move(entry));
        }
        pictures_.KeepOnly(used);
    }

    // False if there is nothing to show.
    bool Fill(Entry& entry, const ReplayOverlay& overlay, const ReplayEdit& edit) {
        const auto brand = [&] {
            Texture* own = pictures_.LogoFor(overlay.logo.empty() ? edit.branding.logo : overlay.logo);
            SetLogo(entry.root, own, LogoScale(edit.branding, overlay));
            return own != nullptr;
        };
        switch (overlay.kind) {
            case Kind::Image: return FillPicture(entry, overlay.media);
            case Kind::Stat: return FillStat(entry, overlay);
            case Kind::Logo: entry.ShowLogo(); return brand();
            case Kind::Live: BuildLive(broadcast_, entry, overlay), brand(); return true;
            case Kind::Board: BuildBoard(broadcast_, entry, overlay), brand(); return true;
            case Kind::Camera: BuildInset(broadcast_, entry, overlay); return true;
            default: return FillText(entry, overlay, edit.commentaryOn);
        }
    }

    // False if no text is shown. The director's captions, for instance, only go into the subtitles.
    static bool FillText(Entry& entry, const ReplayOverlay& overlay, bool commentaryOn) {
        const bool spoken = overlay.templateName == CommentaryTemplate;
        if (overlay.text.empty() || (spoken && (overlay.automatic || !commentaryOn))) return false;
        const auto* persona = spoken ? ReplayCommentary::FindPersona(overlay.subtext) : nullptr;
        entry.ShowText(overlay, persona ? persona->name : "", overlay.text, TypedCounter(overlay));
        return true;
    }

    bool FillStat(Entry& entry, const ReplayOverlay& overlay) const {
        const ReplayMeta& meta = broadcast_.Recording().meta;
        const auto [label, value] = StatParts(meta, overlay.stat);
        if (IsOneOf(CaptionedTemplates, overlay.templateName))
            entry.ShowText(overlay, label, value, StatCounter(meta, overlay.stat));
        else entry.ShowText(overlay, "", StatText(meta, overlay.stat));
        return !value.empty();
    }

    bool FillPicture(Entry& entry, const std::string& media) {
        const StickerFrames* sheet = media.empty() ? nullptr : pictures_.Media(media);
        if (sheet) sheet->frames > 1 || IsSticker(media) ? entry.ShowSticker(*sheet) : entry.ShowPicture(*sheet->texture);
        return sheet;
    }

    Broadcast broadcast_;
    Pictures pictures_;
    Surface surface_;
    Element& root_;
    Fixtures fixtures_;
    float frameWidth_ = ReferenceHeight;
    std::optional<Built> built_;
    std::vector<std::unique_ptr<Entry>> entries_;  // in the order in which they are drawn
};

ReplayOverlayLayer::ReplayOverlayLayer() = default;
ReplayOverlayLayer::~ReplayOverlayLayer() = default;

ReplayOverlayLayer& ReplayOverlayLayer::Attach(ReplayPlayer& player, ReplayCamera& director, ReplayCompositor& compositor) {
    auto& layer = compositor.GetObject().Add<ReplayOverlayLayer>();
    layer.player_ = &player, layer.compositor_ = &compositor;
    layer.canvas_ = std::make_unique<Canvas>(layer.GetObject(), player, director);
    return layer;
}

bool ReplayOverlayLayer::IsReady() const { return !player_ || !canvas_ || canvas_->IsReady(player_->Edit()); }
int ReplayOverlayLayer::MissingStickers() const { return canvas_ ? canvas_->MissingStickers() : 0; }
Texture* ReplayOverlayLayer::LogoFor(const std::string& logo) const { return canvas_ ? canvas_->LogoFor(logo) : nullptr; }
std::optional<Rect> ReplayOverlayLayer::PlaceOf(int overlay) const {
    return canvas_ && player_ ? canvas_->PlaceOf(player_->Edit(), overlay) : std::nullopt;
}
Texture* ReplayOverlayLayer::StingerLogo() const { return canvas_ ? canvas_->logo.Get() : nullptr; }

void ReplayOverlayLayer::OnLateUpdate() {
    if (compositor_) compositor_->overlay = player_ ? canvas_->Draw(*player_, *GetObject().Get<Camera>()) : nullptr;
}

void ReplayOverlayLayer::OnDestroy() { canvas_.reset(); }

void ReplayOverlayLayer::Describe(Type<ReplayOverlayLayer>& t) { t.Name("ReplayOverlayLayer").Base<Behaviour>(); }

}  // namespace game

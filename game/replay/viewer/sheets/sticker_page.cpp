// Stickers of the server, those of GIPHY, and stickers and sounds that are made from a few words.
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/online/backend/failures.h"
#include "game/replay/assets/replay_ai.h"
#include "game/replay/assets/replay_assets.h"
#include "game/replay/assets/replay_giphy.h"
#include "game/replay/library/cloud.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using GameEntities::ReplayAIAsset;
using ReplayAI::Kind;
using enum Sheet::Format;

enum class Tab { Catalog, Giphy, Ai };
constexpr std::pair<Tab, const char*> kTabs[] = {
    {Tab::Catalog, "sticker-tab-catalog"}, {Tab::Giphy, "sticker-tab-giphy"}, {Tab::Ai, "sticker-tab-ai"}};

struct Tile {
    std::string media, label;
    std::function<Sheet::PictureTask()> load;
};

// The page, and what it shows now. Answers to earlier questions are dropped.
class StickerPage final : public std::enable_shared_from_this<StickerPage> {
public:
    StickerPage(Desk& desk, Sheet& sheet) : desk_(desk), sheet_(sheet), grid_(desk.Get("sticker-grid")) {}

    void Wire() {
        const auto self = shared_from_this();
        desk_.OnClick("tool-sticker", [self] {
            self->sheet_.OpenSheet("stickers", Loc("replay_add_sticker"));
            self->OfferGiphy();
            self->Show(self->tab_);
        });
        for (const auto& [tab, button] : kTabs) desk_.OnClick(button, [self, tab] { self->Show(tab); });
        desk_.OnClick("giphy-search-btn", [self] { self->Submit(); });
        desk_.OnClick("giphy-more-btn", [self] { self->Append(); });
        desk_.On<doc::KeyDown>(
            desk_.Get("giphy-search"),
            [self](doc::KeyDown& press) {
                if (press.key == Key::Enter || press.key == Key::NumpadEnter) self->Submit();
            },
            doc::Phase::Down);
        for (const auto& [button, kind] :
             {std::pair("sticker-create-btn", Kind::Sticker), {"sound-create-btn", Kind::Sound}})
            desk_.OnClick(button, [self, kind] { self->OpenAI(kind); });
        for (const auto& [button, kind] : {std::pair("ai-kind-sticker", Kind::Sticker), {"ai-kind-sound", Kind::Sound}})
            desk_.OnClick(button, [self, kind] { self->OpenAI(kind); });
        desk_.OnClick("ai-generate-btn", [self] { self->Generate(); });
    }

private:
    void Show(Tab tab) {
        tab_ = tab;
        for (const auto& [each, button] : kTabs) desk_.Get(button).Class("is-active", each == tab);
        desk_.Get("page-stickers").Class("show-giphy", tab == Tab::Giphy);
        desk_.Get("page-stickers").Class("show-ai", tab == Tab::Ai);
        desk_.Get("giphy-more-btn").Class("is-spent");
        Clear();
        if (tab == Tab::Catalog) ShowCatalog();
        else if (tab == Tab::Ai) Sync(), ShowMade(grid_, Kind::Sticker);
        else if (query_.empty()) ShowThemes();
        else offset_ = 0, Sheet::Activate(themeTabs_, -1), Append();
    }

    void Clear() {
        asked_++;
        grid_.Clear();
        SetStatus("");
    }

    void SetStatus(const char* key) { desk_.Get<doc::Label>("sticker-status").Set(*key ? Loc(key) : ""); }

    template <class T> void Ask(Task<Response<T>> task, std::function<void(const Response<T>&)> then) {
        sheet_.Await<T>(std::move(task), [self = shared_from_this(), then, asked = asked_](const Response<T>& answer) {
            if (asked == self->asked_) then(answer);
        });
    }

    void AddTiles(doc::Element& grid, std::vector<Tile> tiles) {
        const auto pick = [this, tiles](int i) {
            AddOverlay(desk_, sheet_, {.kind = ReplayOverlayKind::Image, .media = tiles[i].media});
        };
        const auto buttons =
            sheet_.BuildGrid(grid, "replay-pick--sticker",
                             {int(tiles.size()), 4, [&](int i) { return EscapeRichText(tiles[i].label); }, pick});
        for (std::size_t i = 0; i < buttons.size(); i++)
            sheet_.ShowArt(*buttons[i]->Find({}, "replay-pick__art"), tiles[i].media, tiles[i].load);
    }

    // ---- Stickers of the server

    void ShowCatalog() {
        if (!ReplayAssets::IsLoaded())
            return Ask<void>(ReplayAssets::Catalog(), [this](const Response<>& loaded) {
                loaded.Success() ? ShowCatalog() : SetStatus("replay_giphy_error");
            });
        std::vector<std::pair<std::string, std::vector<Tile>>> groups;
        for (const ReplayAssets::Asset& asset : ReplayAssets::Loaded()) {
            if (asset.kind != "sticker") continue;
            auto group = std::ranges::find(groups, asset.category, [](const auto& each) { return each.first; });
            if (group == groups.end()) group = groups.insert(group, {asset.category, {}});
            group->second.push_back({asset.MediaId(), asset.DisplayName(),
                                     [asset, life = desk_.life] { return ReplayAssets::LoadThumb(asset, life); }});
        }
        for (auto& [category, tiles] : groups) {
            grid_.AddNew<doc::Label>(CategoryName(category))->Class("replay-section");
            AddTiles(grid_, std::move(tiles));
        }
        if (groups.empty()) SetStatus("replay_giphy_empty");
    }

    // ---- Stickers of GIPHY

    void AddFound(const std::vector<ReplayGiphy::Sticker>& stickers) {
        std::vector<Tile> tiles;
        for (const ReplayGiphy::Sticker& sticker : stickers)
            tiles.push_back({sticker.MediaId(), sticker.title,
                             [id = sticker.id, life = desk_.life] { return ReplayGiphy::LoadThumb(id, life); }});
        AddTiles(grid_, std::move(tiles));
    }

    // Shows the tab only if the server has themes for it.
    void OfferGiphy() {
        doc::Element& tab = desk_.Get("sticker-tab-giphy");
        tab.Class("hidden");
        sheet_.Await<std::vector<ReplayGiphy::Theme>>(ReplayGiphy::Themes(), [&tab](const auto& themes) {
            tab.Class("hidden", !themes.Success() || themes.Value().empty());
        });
    }

    void ShowThemes() {
        Ask<std::vector<ReplayGiphy::Theme>>(ReplayGiphy::Themes(), [this](const auto& themes) {
            if (themes.Value().empty()) return SetStatus("replay_giphy_error");
            if (themeTabs_.empty()) BuildThemeTabs(themes.Value());
            Sheet::Activate(themeTabs_, theme_);
            AddFound(themes.Value()[theme_].stickers);
        });
    }

    void BuildThemeTabs(const std::vector<ReplayGiphy::Theme>& themes) {
        themeTabs_ =
            sheet_.BuildChips(desk_.Get("giphy-themes"),
                              {int(themes.size()), 3, [&](int i) { return Loc("replay_giphy_theme_" + themes[i].key); },
                               [this](int i) {
                                   theme_ = i;
                                   query_.clear();
                                   desk_.Get<doc::TextField>("giphy-search").SetQuietly("");
                                   Show(Tab::Giphy);
                               }});
    }

    void Submit() {
        query_ = Trim(desk_.Get<doc::TextField>("giphy-search").Value());
        Show(Tab::Giphy);
    }

    void Append() {
        if (query_.empty()) return;
        doc::Element& more = desk_.Get("giphy-more-btn");
        more.Class("is-spent");
        Ask<ReplayGiphy::Page>(ReplayGiphy::Search(query_, offset_), [this, &more](const auto& page) {
            if (!page.Success()) return SetStatus("replay_giphy_error");
            if (offset_ == 0 && page.Value().stickers.empty()) SetStatus("replay_giphy_empty");
            offset_ = page.Value().nextOffset;
            more.Class("is-spent", !page.Value().hasMore);
            AddFound(page.Value().stickers);
        });
    }

    // ---- Stickers and sounds that are made from a few words

    void ShowMade(doc::Element& grid, Kind kind) {
        const std::vector<ReplayAIAsset> made = ReplayAI::History(kind);
        if (kind == Kind::Sticker) {
            std::vector<Tile> tiles;
            for (const ReplayAIAsset& asset : made)
                tiles.push_back({"ai:" + asset.eventId, asset.prompt,
                                 [asset, life = desk_.life] { return ReplayAI::LoadThumb(asset, life); }});
            AddTiles(grid, std::move(tiles));
        } else {
            const auto tiles =
                sheet_.BuildGrid(grid, "replay-pick--song",
                                 {int(made.size()), 1, [&](int i) { return EscapeRichText(made[i].prompt); },
                                  [this, made](int i) { PickSound(desk_, sheet_, "ai:" + made[i].eventId); }});
            for (std::size_t i = 0; i < tiles.size(); i++)
                if (made[i].duration > 0)
                    tiles[i]->Find<doc::Label>({}, "replay-pick__sub")->Set(Sheet::Formatted(made[i].duration, Seconds));
        }
        if (made.empty()) grid.AddNew<doc::Label>(Loc("replay_ai_empty"))->Class("replay-section");
    }

    // Fetches what the player had made elsewhere, once, unless that fails.
    void Sync() {
        if (synced_ || !ReplayLibrary::CanShare()) return;
        synced_ = true;
        sheet_.Await<void>(ReplayAI::SyncHistory(desk_.life), [self = shared_from_this()](const Response<>& done) {
            self->synced_ = done.Success();
            if (!done.Success()) return;
            if (self->sheet_.IsOpen("ai")) self->RefreshAI();
            else if (self->sheet_.IsOpen("stickers") && self->tab_ == Tab::Ai) self->Show(Tab::Ai);
        });
    }

    void OpenAI(Kind kind) {
        kind_ = kind;
        Sync();
        RefreshAI();
        sheet_.OpenSheet("ai", Loc("replay_ai_create"));
    }

    void RefreshAI() {
        desk_.Get("ai-kind-sticker").Class("is-active", kind_ == Kind::Sticker);
        desk_.Get("ai-kind-sound").Class("is-active", kind_ == Kind::Sound);
        desk_.Get("ai-history").Clear();
        ShowMade(desk_.Get("ai-history"), kind_);
    }

    void Generate() {
        auto& field = desk_.Get<doc::TextField>("ai-prompt");
        const std::string prompt(Trim(field.Value()));
        if (generating_ || prompt.empty()) return;
        if (!ReplayLibrary::CanShare())
            return DialogUtil::ShowInfoDialog({"replay_ai_sign_in", "Sign in to create stickers and sounds with AI."});
        generating_ = true;
        desk_.Get("page-ai").Class("is-generating");
        sheet_.Await<ReplayAIAsset>(ReplayAI::Generate(kind_, prompt, desk_.life),
                                    [this, self = shared_from_this(), &field, kind = kind_](const auto& made) {
                                        generating_ = false;
                                        desk_.Get("page-ai").Class("is-generating", false);
                                        const auto* const told = ParseUtil::FindParseException(made.Exception());
                                        if (told && told->Code() == engine::Parse::Code::OperationForbidden)
                                            return DialogUtil::ShowInfoDialog(LanguageKey::Raw(told->what()));
                                        if (!made.Success())
                                            return DialogUtil::ShowReportableError(
                                                {"replay_ai_failed", "Couldn't create that. Try a different description."},
                                                made.Typeless(), "ReplayAI.Generate");
                                        field.SetQuietly("");
                                        RefreshAI();
                                        const std::string media = "ai:" + made.Value().eventId;
                                        sheet_.replacing = false;
                                        if (kind == Kind::Sound) PickSound(desk_, sheet_, media);
                                        else AddOverlay(desk_, sheet_, {.kind = ReplayOverlayKind::Image, .media = media});
                                    });
    }

    Desk& desk_;
    Sheet& sheet_;
    doc::Element& grid_;
    Tab tab_ = Tab::Catalog;
    int asked_ = 0, offset_ = 0;
    int theme_ = 0;
    Sheet::Buttons themeTabs_;
    std::string query_;
    Kind kind_ = Kind::Sticker;
    bool generating_ = false, synced_ = false;
};

}  // namespace

void WireStickerPage(Desk& desk, Sheet& sheet) { std::make_shared<StickerPage>(desk, sheet)->Wire(); }

}  // namespace game::ReplayEditing

#include "game/screens/replay/explore_list.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/replay/overlay/stat_texts.h"
#include "game/screens/levels/store_dialog.h"

using namespace engine;

namespace game {
namespace {

constexpr float kRowHeight = 120;

// The replay's figures, without those that are 0.
std::string ExploreStats(const ReplayLibrary::CloudResult& replay) {
    const std::tuple<const char*, LanguageKey, const char*> kStats[] = {
        {"biggestDamage", {"replay_stat_damage", "DAMAGE {0}"}, "N0"},
        {"highestJump", {"replay_stat_jump", "JUMP {0} M"}, "N1"},
        {"bestCombo", {"replay_stat_combo", "BEST COMBO {0}"}, "N0"},
        {"score", {"replay_stat_score", "SCORE {0}"}, "N0"}};
    std::vector<std::string> stats;
    for (const auto& [key, text, format] : kStats)
        if (const double value = replay[key].Number(); value > 0)
            stats.push_back(Language::GetTranslation(text.With(FormatNumber(value, format, Language::FormattingCulture()))));
    return overlays::InOneLine(stats);
}

std::string ExploreInfo(const ReplayLibrary::CloudResult& replay) {
    std::vector<std::string> parts;
    if (const std::string& owner = replay["ownerName"].Text(); !owner.empty())
        parts.push_back(Language::GetTranslation(LanguageKey("replay_by_owner", "BY {0}").With(owner)));
    parts.push_back(FormatDate(replay["createdAt"].Text()));
    parts.push_back(ReplayLibrary::FormatDuration(float(replay["durationSec"].Number())));
    parts.push_back(Language::GetTranslation(
        LanguageKey("replay_stat_views", "{0} VIEWS").With(overlays::Grouped(replay["views"].Int()))));
    parts.push_back(replay["code"].Text());
    return overlays::InOneLine(parts);
}

}  // namespace

ExploreList::ExploreList(ui::doc::Ptr<Element> dialog, Watch watch)
    : dialog_(std::move(dialog)), list_(*dialog_->Find<ui::doc::ListView>("explore-list")), watch_(std::move(watch)) {
    list_.rowHeight = kRowHeight;
    list_.make = [this] { return MakeRow(); };
    list_.bind = [this](Element& row, int index) { BindRow(row, index); };
}

ExploreList::~ExploreList() {
    list_.make = {}, list_.bind = {};
    ClearThumbs();
}

void ExploreList::ShowFilter() const {
    for (const auto& button : dialog_->FindAll({}, "replay-explore__sort"))
        button->Class("is-active", button->Name() == "sort-" + sort_);
    for (const auto& button : dialog_->FindAll({}, "replay-explore__days"))
        button->Class("is-active", button->Name() == fmt::format("days-{}", days_));
}

void ExploreList::SetFilter(std::string sort, int days) {
    if (sort.empty()) sort = sort_;
    if (days == 0) days = days_;
    if (sort == sort_ && days == days_) return;
    sort_ = std::move(sort), days_ = days;
    ShowFilter();
    Load(false);
}

void ExploreList::Load(bool append) { LoadAsync(append).Forget(); }

Task<> ExploreList::LoadAsync(bool append) {
    if (!HasBackend()) co_return ShowStatus(BackendMissing());
    if (append && (loading_ || !more_)) co_return;
    if (!append) {
        query_++;
        explored_.clear();
        ClearThumbs();
        list_.SetCount(0);
        ShowStatus(LanguageKey::FromData("replay_explore_loading"));
    }
    const int query = query_;
    loading_ = true;
    const auto page = co_await ReplayLibrary::ExploreAsync(sort_, days_, int(explored_.size()));
    if (query != query_ || !dialog_->OnPanel()) co_return;
    loading_ = false;
    if (page.Success()) {  // after a failure, the next page is asked for when the last row comes into view again
        more_ = page.Value().more;
        const auto codeOf = [](const ReplayLibrary::CloudResult& replay) { return replay["code"].Text(); };
        for (const auto& replay : page.Value().replays)  // newer replays may have pushed known ones onto this page
            if (!std::ranges::count(explored_, codeOf(replay), codeOf)) explored_.push_back(replay);
        list_.SetCount(int(explored_.size()));
    }
    const char* const nothing = page.Success() ? "replay_explore_empty" : "replay_explore_failed";
    ShowStatus(explored_.empty() ? std::optional(LanguageKey::FromData(nothing)) : std::nullopt);
    if (!page.Success())
        DialogUtil::ShowReportableError(
            {"replay_explore_failed", "Couldn't load replays."}, page.Typeless(),
            fmt::format("ReplayLibrary.ExploreAsync {} {}d skip {}", sort_, days_, explored_.size()));
}

void ExploreList::ShowStatus(const std::optional<LanguageKey>& text) {
    const auto status = dialog_->Find<ui::doc::Label>("explore-status");
    status->Class("hidden", !text), list_.Class("hidden", text.has_value());
    if (text) status->Set(Language::GetTranslation(*text));
}

ui::doc::Ptr<ui::doc::Element> ExploreList::MakeRow() {
    const auto row = std::make_shared<Element>();
    Assets::Load<ui::doc::Markup>("UI/ReplayExploreRow")->CloneInto(*row);
    LocalizeTree(*row);
    row->Find<ui::doc::Button>("watch-btn")
        ->clicked
        .Add([this, row = std::weak_ptr(row)] {
            if (const auto held = row.lock()) WatchAsync(held).Forget();
        })
        .Forget();
    return row;
}

void ExploreList::BindRow(Element& row, int index) {
    const Shared& replay = explored_[std::size_t(bound_[&row] = index)];
    const std::string &id = replay["objectId"].Text(), &url = replay["thumbnailUrl"].Text();
    row.Class("is-loading", false);
    const auto set = [&](const char* label, const std::string& text) {
        row.Find<ui::doc::Label>(label)->Set(EscapeRichText(text));
    };
    set("level", replay["levelName"].Text()), set("stats", ExploreStats(replay)), set("info", ExploreInfo(replay));
    const auto thumb = thumbs_.find(id);
    row.Find("thumb")->Inline().BackgroundImage(ui::doc::Picture(thumb == thumbs_.end() ? nullptr : thumb->second.Get()));
    if (thumb == thumbs_.end() && !url.empty()) LoadThumbAsync(id, url).Forget();
    if (index + 1 == int(explored_.size())) Load(true);
}

Task<> ExploreList::LoadThumbAsync(std::string id, std::string url) {
    const int query = query_;
    thumbs_[id] = {};
    const auto picture = co_await ReplayLibrary::FetchThumbnailAsync(std::move(url));
    if (query != query_ || !dialog_->OnPanel()) co_return Destroy(picture.Value());
    thumbs_[id] = picture.Value();
    const auto shown = std::ranges::find(explored_, id, [](const Shared& replay) { return replay["objectId"].Text(); });
    if (shown != explored_.end()) list_.Refresh(int(shown - explored_.begin()));
}

void ExploreList::ClearThumbs() {
    for (const auto& [id, picture] : std::exchange(thumbs_, {})) Destroy(picture.Get());
}

Task<> ExploreList::WatchAsync(ui::doc::Ptr<Element> row) {
    if (row->Has("is-loading")) co_return;
    const Shared replay = explored_.at(std::size_t(bound_.at(row.get())));
    row->Class("is-loading");
    const auto recording = co_await ReplayLibrary::DownloadSharedAsync(replay);
    if (!dialog_->OnPanel()) co_return;
    row->Class("is-loading", false);
    if (recording.Success()) co_return watch_(recording.Value());
    DialogUtil::ShowReportableError({"replay_fetch_failed", "Couldn't download that replay."}, recording.Typeless(),
                                    "ReplayLibrary.DownloadAsync explore " + replay["objectId"].Text());
}

}  // namespace game

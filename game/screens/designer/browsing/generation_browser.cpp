#include "game/screens/designer/browsing/generation_browser.h"

#include <fmt/format.h>

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/data/livery/livery_trucks.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/livery_client.h"
#include "game/online/generation/pictures_here.h"
#include "game/screens/designer/browsing/generated_content.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

std::string FormatTimeAgo(DateTime created, DateTime now) {
    const double minutes = now.SecondsSince(created) / 60;
    const auto told = [](double count, const char* unit) {
        const std::string text = fmt::format("{{0}}{} ago", unit);
        return Language::GetTranslation(LanguageKey(text, text).With(int(count)));
    };
    if (minutes < 1) return Said("just now");
    if (minutes < 60) return told(minutes, "m");
    if (minutes < 1440) return told(minutes / 60, "h");
    if (minutes < 1440 * 30) return told(minutes / 1440, "d");
    if (minutes < 1440 * 365) return told(minutes / 1440 / 30, "mo");
    return told(minutes / 1440 / 365, "y");
}

// ---- For both browsers

static const LanguageKey kNothingMade{"livery_nothing_made_yet", "Nothing has been made yet."};

void GenerationBrowser::Fill() {
    Write("title", title_);
    OnClick("close-browser", [this] { Close(); });
    grid_.emplace(Root(), kNothingMade, [this](const Content& content) {
        SoundManager::Play("TAP");
        const Ref<GenerationBrowser> self = this;
        Chosen(content);
        if (self) Close();
    });
    TrackUnwire([this] { grid_.reset(); });
    Restart();
}

void GenerationBrowser::Restart() { grid_->SetQuery(MakeQuery()); }

void GenerationBrowser::OnUpdate() {
    StoreDialog::OnUpdate();
    if (!IsGone() && grid_ && State() == VisualState::Shown) grid_->Update();
}

void GenerationBrowser::OnDestroy() {
    StoreDialog::OnDestroy();
    if (const auto closed = std::exchange(closed_, {})) closed();
}

void GenerationBrowser::Describe(Type<GenerationBrowser>& t) { t.Name("GenerationBrowser").Base<StoreDialog>(); }

// ---- Flags, posters, logos, tyres

AIContentBrowserController& AIContentBrowserController::Create(Kind kind, Picked picked, std::function<void()> closed) {
    auto& browser = Spawn<AIContentBrowserController>();
    browser.title_ = kind.title;
    browser.kind_ = std::move(kind);
    browser.picked_ = std::move(picked);
    browser.closed_ = std::move(closed);
    return browser;
}

void AIContentBrowserController::Fill() {
    GenerationBrowser::Fill();
    grid_->fit = doc::Image::Fit::Whole;  // posters are high and logos wide
    ShowPart("search", false);
    ShowPart("show-edits", false);
    ShowPart("show-archived", false);
    auto& order = Part<doc::Dropdown>("filter");
    std::vector<std::string> choices = {Language::GetTranslation(LanguageKey("sort_by_created", "Newest")),
                                        Language::GetTranslation(LanguageKey("sort_by_name", "By Name"))};
    const std::vector<std::string> others = PicturesHere::Makers(kind_.targetKey);
    for (const std::string& other : others)
        choices.push_back(Language::GetTranslation(LanguageKey("replay_by_owner", "BY {0}").With(Ownership::NameOf(other))));
    order.SetChoices(std::move(choices));
    order.SetQuietly(order.Choices()[0]);
    WireValueChanged<std::string>(FindElement("filter"), [this, others](doc::Changed<std::string>&) {
        const int chosen = Part<doc::Dropdown>("filter").Index();
        alphabetical_ = chosen == 1;
        maker_ = chosen < 2 ? "" : others.at(chosen - 2);
        Restart();
    });
}

std::shared_ptr<IPagedQuery<Content>> AIContentBrowserController::MakeQuery() const {
    return QueryGenericEvents(
        {.targetKey = kind_.targetKey, .userPrompt = kind_.userPrompt, .alphabetical = alphabetical_, .maker = maker_});
}
void AIContentBrowserController::Chosen(const Content& content) {
    const auto* made = dynamic_cast<const AIGenericEventContent*>(content.get());
    if (made && picked_) picked_(made->event);
}

void AIContentBrowserController::Describe(Type<AIContentBrowserController>& t) {
    t.Name("AIContentBrowserController").Base<GenerationBrowser>();
}

// ---- Paint

LiveryBrowserController& LiveryBrowserController::Create(std::string body, std::string activeEventId, Picked picked) {
    auto& browser = Spawn<LiveryBrowserController>();
    browser.title_ = {"LIVERIES", "LIVERIES"};
    browser.prefabName_ = std::move(body);
    browser.activeEventId_ = std::move(activeEventId);
    browser.picked_ = std::move(picked);
    return browser;
}

static bool IsOwn(const Content& content) {
    const auto* made = dynamic_cast<const LiveryContent*>(content.get());
    const auto maker = made ? (*made->event)["user"].As<Parse::Record>() : nullptr;
    const auto player = ParseAccountAPI::User();
    return maker && player && maker->Id() == player->Id();
}

void LiveryBrowserController::Fill() {
    GenerationBrowser::Fill();
    ShowPart("filter", false);
    grid_->fit = doc::Image::Fit::Whole;  // icons of trucks are square, and cards are wide
    grid_->decorate = [this](doc::Button& card, const Content& content) {
        const std::string id = content->ContentObjectID();
        if (showArchived_ || id == activeEventId_ || Database::IsLiveryOwnedByEventId(id) || !IsOwn(content)) return;
        const auto bin = card.AddNew<doc::Button>();
        bin->SetClasses("ui-button flat archive");
        AddBox(*bin, "icon icon--bin");
        bin->clicked.Add([this, id] { ConfirmArchive(id); }).Forget();
    };
    WireValueChanged<std::string>(FindElement("search"), [this](doc::Changed<std::string>& change) {
        searchFilter_ = change.now;
        grid_->whenEmpty = Trim(searchFilter_).empty()
                               ? kNothingMade
                               : LanguageKey("Nothing found. Try another word.", "Nothing found. Try another word.");
        typingPause_.Stop();
        typingPause_ = Root()->After(400, [this] { Restart(); });
    });
    Part<doc::Toggle>("show-edits").SetQuietly(showEdits_);
    WireValueChanged<bool>(FindElement("show-edits"), [this](doc::Changed<bool>& change) {
        showEdits_ = change.now;
        Restart();
    });
    ShowPart("show-archived", ParseAccountAPI::User() != nullptr);
    WireValueChanged<bool>(FindElement("show-archived"), [this](doc::Changed<bool>& change) {
        showArchived_ = change.now;
        Restart();
    });
}

std::shared_ptr<IPagedQuery<Content>> LiveryBrowserController::MakeQuery() const {
    return QueryLiveries({.prefabName = prefabName_,
                          .search = std::string(Trim(searchFilter_)),
                          .showEdits = showEdits_,
                          .archived = showArchived_});
}
void LiveryBrowserController::Chosen(const Content& content) {
    const auto* made = dynamic_cast<const LiveryContent*>(content.get());
    if (!made) return;
    if (showArchived_) ZOZizizaClient::ArchiveLivery(made->event->Id(), false).Forget();
    if (picked_) picked_(made->event);
}

void LiveryBrowserController::ConfirmArchive(const std::string& eventId) {
    SoundManager::Play("TAP");
    DialogUtil::ShowConfirmationDialog(
        {"livery_archive_confirm", "Archive this livery? Archived liveries are permanently deleted after 7 days."},
        [self = Ref(this), eventId] {
            if (self) self->ArchiveAsync(eventId).Forget();
        });
}

Task<> LiveryBrowserController::ArchiveAsync(std::string eventId) {
    const Ref<LiveryBrowserController> self = this;
    const auto archived = co_await ZOZizizaClient::ArchiveLivery(eventId);
    if (!self || IsGone()) co_return;
    if (archived.Success()) co_return Restart();
    const LanguageKey failed =
        archived.Exception() ? LanguageKey::FromData(ParseUtil::WhyFailed(archived))
                             : LanguageKey("livery_archive_failed", "Could not archive this livery. Please try again.");
    DialogUtil::ShowReportableError(failed, archived, "ArchiveLivery(" + eventId + ") failed");
}

void LiveryBrowserController::Describe(Type<LiveryBrowserController>& t) {
    t.Name("LiveryBrowserController").Base<GenerationBrowser>();
}

}  // namespace game

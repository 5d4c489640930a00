#include "game/qa/support/report_chooser.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/util/trim.h"
#include "game/qa/reports/managed_reporter.h"
#include "game/qa/reports/short_text.h"
#include "game/qa/support/draft.h"
#include "game/qa/support/inbox_board.h"
#include "game/qa/support/pressable.h"
#include "game/screens/designer/references/picture_edits.h"

using namespace engine;

namespace game {
namespace {

std::string TextOf(const SnagwireReport& report) {
    const bool isWhole = report.title.empty() || report.description.starts_with(report.title);
    return isWhole ? report.description : std::string(Trim(report.title + "\n" + report.description));
}

// Waits until these screens are gone, since a picture of the game goes with the report.
Task<> SubmitSoon(SnagwireReport report) {
    for (int frame = 0; frame < 3; frame++) co_await NextFrame();
    SnagwireManagedReporter::Submit(std::move(report));
}

}  // namespace

void SnagwireReportChooser::Show(SnagwireReport pending, Recent recent) {
    if (recent.empty()) return SnagwireManagedReporter::Submit(std::move(pending));
    bool created = false;
    auto& chooser = Spawn<SnagwireReportChooser>(&created);
    if (!created) return SnagwireManagedReporter::Submit(std::move(pending));  // one question at a time
    chooser.pending_ = std::move(pending), chooser.recent_ = std::move(recent);
}

bool SnagwireReportChooser::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    if (!dialog) return false;
    LocalizeTree(root);
    const auto list = root.Find<doc::ScrollView>("recent");
    for (const SnagwireRecentReports::Entry& entry : recent_) AddRow(*list, entry);
    WireClick(root.Find<doc::Button>("new"), [this] { OnFileNew(); });
    WireClick(root.Find<doc::Button>("close"), [this] { Close(); });
    dialog->Class("hidden", false);
    return true;
}

void SnagwireReportChooser::AddRow(doc::Element& list, const SnagwireRecentReports::Entry& entry) {
    doc::Element& row = *list.AddNew();
    row.Class("support-row"), row.Class("row");
    const auto thumb = row.AddNew<doc::Image>();
    thumb->Class("thumb");
    if (auto picture = ReadImage(entry.preview)) {
        thumbs_.push_back(&TextureOf("recent report", *std::move(picture)));
        thumb->Set(doc::Picture(thumbs_.back().Get()), doc::Image::Fit::Crop);
    }
    doc::Element& middle = *row.AddNew();
    middle.Class("grow"), middle.Class("shrink");
    const std::string_view text = Trim(entry.description);
    const auto words = middle.AddNew<doc::Label>(text.empty() ? Said("(no description)") : std::string(text));
    words->SetMarkup(false);
    words->Class("words");
    middle.AddNew<doc::Label>(Said("Tap to comment on this →"))->SetClasses("small accent");
    MakePressable(row, [this, entry] { OnComment(entry); });
}

// What the player wrote goes along as the beginning of their comment.
void SnagwireReportChooser::OnComment(const SnagwireRecentReports::Entry& entry) {
    const std::string written = pending_ ? TextOf(*std::exchange(pending_, {})) : "";
    Close();
    SnagwireInboxBoard::OpenBug(entry.issueId, FirstLine(entry.description), written);
}

void SnagwireReportChooser::OnFileNew() {
    if (!pending_) return;
    SnagwireReport report = *std::exchange(pending_, {});
    Close();
    SubmitSoon(std::move(report)).Forget();
}

// Closed without a choice: nothing is sent, and the text is kept for the next bug report.
void SnagwireReportChooser::OnUnwire() {
    for (const Ref<Texture>& thumb : thumbs_) Destroy(thumb.Get());
    thumbs_.clear();
    if (pending_) SupportDraft::At("bug")->Append(TextOf(*pending_));
    pending_.reset();
    UXMLDialog::OnUnwire();
}

std::string SnagwireReportChooser::FirstLine(std::string_view description) {
    constexpr std::size_t kTitle = 80;  // letters
    const std::string_view text = Trim(description), line = Trim(text.substr(0, text.find('\n')));
    if (line.empty()) return "Bug report";
    const std::string title = FirstLetters(line, kTitle);
    return title.size() == line.size() ? title : title + "…";
}

void SnagwireReportChooser::Describe(Type<SnagwireReportChooser>& t) { t.Name("SnagwireReportChooser").Base<UXMLDialog>(); }

}  // namespace game

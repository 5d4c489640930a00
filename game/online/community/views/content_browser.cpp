#include "game/online/community/views/content_browser.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/failures.h"

using namespace engine;

namespace game {
namespace {

constexpr double kFirstPause = 0.1, kLongestPause = 5;  // seconds; it doubles, to spare a server that is too slow already

bool IsTimeout(const std::exception_ptr& failure) {
    const auto* fault = ExceptionAs<BackendFault>(failure);
    return fault && fault->Code() == Parse::Code::Timeout;
}

}  // namespace

void ContentPreviewButton::OnAwake() {
    if (button) button->clicked.Add(this, &ContentPreviewButton::Click);
}

// ---- The grid of cells

void CommunityContentBrowser::OnAwake() { controller_ = Get<ContentBrowserController>(Where::Above); }

void CommunityContentBrowser::EnsureVirtualizer() {
    if (virtualizer_ || !scrollArea || !scrollArea->content) return;
    virtualizer_ = &scrollArea->content->GetObject().GetOrAdd<ContentPreviewButtonVirtualizer>();
    virtualizer_->prefetchRows = prefetchRows;
    virtualizer_->approachingEnd.Add(this, &CommunityContentBrowser::TryLoadNextPage);
    virtualizer_->Configure(*scrollArea, ResolveTemplate(), [this](ContentPreviewButton& cell) {
        cell.onClicked.Add(this, &CommunityContentBrowser::HandleContentButtonClick);
    });
}

const ContentPreviewButton& CommunityContentBrowser::ResolveTemplate() {
    if (itemPrefab) return *itemPrefab;
    auto& fallback = Assets::Instantiate<ContentPreviewButton>("UI/Components/LevelPreviewListItem", &GetTransform());
    fallback.GetObject().SetActive(false);
    return fallback;
}

void CommunityContentBrowser::BindAt(ContentPreviewButton& cell, int index) {
    cell.Bind(data_.at(index));
    if (controller_) controller_->OnBindItem(cell, data_[index]);
}

bool CommunityContentBrowser::ContentShorterThanViewport() const {
    if (!scrollArea || !scrollArea->content) return false;
    const auto* view = scrollArea->viewport ? scrollArea->viewport.Get() : scrollArea->Get<canvas::RectTransform>();
    return view && scrollArea->content->Local().height <= view->Local().height + 1;
}

void CommunityContentBrowser::HandleContentButtonClick(Content content) {
    if (const auto found = std::ranges::find(data_, content); found != data_.end())
        KrbAnalytics::BrowseSelection(int(found - data_.begin()), q_->TypeName());
    onContentSelected.Raise(content);
    if (closeOnContentSelected) Destroy(&GetObject());
}

// ---- Paging

void CommunityContentBrowser::SetQuery(Query query) {
    CancelPendingQuery();
    q_ = nullptr;
    data_.clear();
    EnsureVirtualizer();
    if (virtualizer_) virtualizer_->Clear();
    if (scrollArea) scrollArea->SetPosition({0, 1});
    q_ = std::move(query);
    TryLoadNextPage();
}

void CommunityContentBrowser::CancelPendingQuery() {
    std::exchange(cancelSrc_, CancelSource()).Request();
    run_.Stop();
    queryFailed_ = false;
    pageToken_ = PageToken::Start();
}

void CommunityContentBrowser::TryLoadNextPage() {
    if (q_ && !IsPolling() && !pageToken_.IsEnd() && !queryFailed_) run_ = Q(q_, cancelSrc_.Token());
}

// Goes on until the view is full: before that nobody could scroll, and so nothing would ask for more.
Task<> CommunityContentBrowser::Q(Query query, Cancel token) {
    const auto errors = dontDisplayErrorToUser ? ErrorDisplayOptions::None : ErrorDisplayOptions::AllOthers;
    co_await NextFrame();
    for (int retries = 0;;) {
        const Page page = co_await query->Q(pageToken_, pageSize, token, errors);
        if (token.Requested()) co_return;
        if (page.Success()) {
            Append(page.Value());
            if (page.Value().data.empty() || pageToken_.IsEnd() || !ContentShorterThanViewport()) co_return;
            retries = 0;
        } else if (IsTimeout(page.Exception()) && (retryLimit < 0 || retries < retryLimit)) {
            co_await RealSeconds(std::min(std::ldexp(kFirstPause, retries++), kLongestPause));
        } else {
            co_return ReportFailure(page, retries);
        }
    }
}

void CommunityContentBrowser::Append(const PagedResult<Content>& page) {
    pageToken_ = page.next;
    data_.insert(data_.end(), page.data.begin(), page.data.end());
    EnsureVirtualizer();
    if (virtualizer_)
        virtualizer_->SetData(int(data_.size()), [this](ContentPreviewButton& cell, int index) { BindAt(cell, index); });
}

void CommunityContentBrowser::ReportFailure(const Page& page, int retries) {
    queryFailed_ = true;
    if (IsTimeout(page.Exception()))
        return DialogUtil::ShowReportableError(
            {"parse_query_timed_out", "The request timed out. Please try again."}, page.Exception(),
            fmt::format("Query {} timed out after {} retries; {} items loaded", q_->ToString(), retries, data_.size()));
    std::string message = page.Exception() ? MessageOf(page.Exception()) : "";
    if (message.empty()) message = "message_something_went_wrong";
    DialogUtil::ShowReportableError(LanguageKey::FromData(message), page.Exception(),
                                    fmt::format("Query {} failed; {} items loaded, cursor {}", q_->ToString(), data_.size(),
                                                pageToken_.IsStart() ? "start" : "next page"));
}

void ContentPreviewButton::Describe(Type<ContentPreviewButton>& t) {
    t.Name("VYRGames.CommunityContent.ContentPreviewButton").Base<Behaviour>();
    t.Field("m_contentBinding", &ContentPreviewButton::contentBinding);
    t.Field("m_button", &ContentPreviewButton::button);
}
void ContentPreviewButtonVirtualizer::Describe(Type<ContentPreviewButtonVirtualizer>& t) {
    t.Name("VYRGames.CommunityContent.ContentPreviewButtonVirtualizer").Base<VirtualizedGrid>();
}
void ContentBrowserController::Describe(Type<ContentBrowserController>& t) {
    t.Name("VYRGames.CommunityContent.ContentBrowserController").Base<Behaviour>();
}

void CommunityContentBrowser::Describe(Type<CommunityContentBrowser>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentBrowser").Base<Behaviour>();
    t.Field("m_pageSize", &CommunityContentBrowser::pageSize);
    t.Field("m_retryLimit", &CommunityContentBrowser::retryLimit);
    t.Field("m_dontDisplayErrorToUser", &CommunityContentBrowser::dontDisplayErrorToUser);
    t.Field("m_itemPrefab", &CommunityContentBrowser::itemPrefab);
    t.Field("m_prefetchRows", &CommunityContentBrowser::prefetchRows);
    t.Field("m_scrollArea", &CommunityContentBrowser::scrollArea);
    t.Field("m_closeOnContentSelected", &CommunityContentBrowser::closeOnContentSelected);
    t.Field("m_onContentSelected", &CommunityContentBrowser::onContentSelected);
}

}  // namespace game

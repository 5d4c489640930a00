#include "game/online/community/views/content_browser.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/failures.h"

using namespace engine;

namespace VYRGames::CommunityContent {
namespace {

constexpr double kFirstPause = 0.1, kLongestPause = 5;  // seconds; it doubles, to spare a server that is too slow already

bool IsTimeout(const std::exception_ptr& failure) {
    const auto* fault = ExceptionAs<BackendFault>(failure);
    return fault && fault->Code() == Parse::Code::Timeout;
}

}  // namespace

void ContentPreviewButton::OnAwake() {
    if (m_button) m_button->clicked.Add(this, &ContentPreviewButton::Click);
}

// ---- The grid

void CommunityContentBrowser::OnAwake() { m_controller = Get<ContentBrowserController>(Where::Above); }

void CommunityContentBrowser::EnsureVirtualizer() {
    if (m_virtualizer || !m_scrollArea || !m_scrollArea->content) return;
    m_virtualizer = &m_scrollArea->content->GetObject().GetOrAdd<ContentPreviewButtonVirtualizer>();
    m_virtualizer->PrefetchRows = m_prefetchRows;
    m_virtualizer->ApproachingEnd.Add(this, &CommunityContentBrowser::TryLoadNextPage);
    m_virtualizer->Configure(*m_scrollArea, ResolveTemplate(), [this](ContentPreviewButton& cell) {
        cell.OnClicked.Add(this, &CommunityContentBrowser::HandleContentButtonClick);
    });
}

const ContentPreviewButton& CommunityContentBrowser::ResolveTemplate() {
    if (m_itemPrefab) return *m_itemPrefab;
    auto& fallback = Assets::Instantiate<ContentPreviewButton>("UI/Components/LevelPreviewListItem", &GetTransform());
    fallback.GetObject().SetActive(false);
    return fallback;
}

void CommunityContentBrowser::BindAt(ContentPreviewButton& cell, int index) {
    cell.Bind(m_data.at(index));
    if (m_controller) m_controller->OnBindItem(cell, m_data[index]);
}

bool CommunityContentBrowser::ContentShorterThanViewport() const {
    if (!m_scrollArea || !m_scrollArea->content) return false;
    const auto* view = m_scrollArea->viewport ? m_scrollArea->viewport.Get() : m_scrollArea->Get<canvas::RectTransform>();
    return view && m_scrollArea->content->Local().height <= view->Local().height + 1;
}

void CommunityContentBrowser::HandleContentButtonClick(Content content) {
    if (const auto found = std::ranges::find(m_data, content); found != m_data.end())
        KrbAnalytics::BrowseSelection(int(found - m_data.begin()), m_q->TypeName());
    m_onContentSelected.Raise(content);
    if (m_closeOnContentSelected) Destroy(&GetObject());
}

// ---- Paging

void CommunityContentBrowser::SetQuery(Query query) {
    CancelPendingQuery();
    m_q = nullptr;
    m_data.clear();
    EnsureVirtualizer();
    if (m_virtualizer) m_virtualizer->Clear();
    if (m_scrollArea) m_scrollArea->SetPosition({0, 1});
    m_q = std::move(query);
    TryLoadNextPage();
}

void CommunityContentBrowser::CancelPendingQuery() {
    std::exchange(m_cancelSrc, CancelSource()).Request();
    m_run.Stop();
    m_queryFailed = false;
    m_pageToken = PageToken::Start();
}

void CommunityContentBrowser::TryLoadNextPage() {
    if (m_q && !IsPolling() && !m_pageToken.IsEnd() && !m_queryFailed) m_run = Q(m_q, m_cancelSrc.Token());
}

// Goes on until the view is full: before that nobody could scroll, and so nothing would ask for more.
Task<> CommunityContentBrowser::Q(Query query, Cancel token) {
    const auto errors = m_dontDisplayErrorToUser ? ErrorDisplayOptions::None : ErrorDisplayOptions::AllOthers;
    co_await NextFrame();
    for (int retries = 0;;) {
        const Page page = co_await query->Q(m_pageToken, m_pageSize, token, errors);
        if (token.Requested()) co_return;
        if (page.Success()) {
            Append(page.Value());
            if (page.Value().data.empty() || m_pageToken.IsEnd() || !ContentShorterThanViewport()) co_return;
            retries = 0;
        } else if (IsTimeout(page.Exception()) && (m_retryLimit < 0 || retries < m_retryLimit)) {
            co_await RealSeconds(std::min(std::ldexp(kFirstPause, retries++), kLongestPause));
        } else {
            co_return ReportFailure(page, retries);
        }
    }
}

void CommunityContentBrowser::Append(const PagedResult<Content>& page) {
    m_pageToken = page.next;
    m_data.insert(m_data.end(), page.data.begin(), page.data.end());
    EnsureVirtualizer();
    if (m_virtualizer)
        m_virtualizer->SetData(int(m_data.size()), [this](ContentPreviewButton& cell, int index) { BindAt(cell, index); });
}

void CommunityContentBrowser::ReportFailure(const Page& page, int retries) {
    m_queryFailed = true;
    if (IsTimeout(page.Exception()))
        return DialogUtil::ShowReportableError(
            {"parse_query_timed_out", "The request timed out. Please try again."}, page.Exception(),
            fmt::format("Query {} timed out after {} retries; {} items loaded", m_q->ToString(), retries, m_data.size()));
    std::string message = page.Exception() ? MessageOf(page.Exception()) : "";
    if (message.empty()) message = "message_something_went_wrong";
    DialogUtil::ShowReportableError(LanguageKey::FromData(message), page.Exception(),
                                    fmt::format("Query {} failed; {} items loaded, cursor {}", m_q->ToString(),
                                                m_data.size(), m_pageToken.IsStart() ? "start" : "next page"));
}

void ContentPreviewButton::Describe(Type<ContentPreviewButton>& t) {
    t.Name("VYRGames.CommunityContent.ContentPreviewButton").Base<Behaviour>();
    t.Field("m_contentBinding", &ContentPreviewButton::m_contentBinding);
    t.Field("m_button", &ContentPreviewButton::m_button);
}
void ContentPreviewButtonVirtualizer::Describe(Type<ContentPreviewButtonVirtualizer>& t) {
    t.Name("VYRGames.CommunityContent.ContentPreviewButtonVirtualizer").Base<VirtualizedGrid>();
}
void ContentBrowserController::Describe(Type<ContentBrowserController>& t) {
    t.Name("VYRGames.CommunityContent.ContentBrowserController").Base<Behaviour>();
}

void CommunityContentBrowser::Describe(Type<CommunityContentBrowser>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentBrowser").Base<Behaviour>();
    t.Field("m_pageSize", &CommunityContentBrowser::m_pageSize);
    t.Field("m_retryLimit", &CommunityContentBrowser::m_retryLimit);
    t.Field("m_dontDisplayErrorToUser", &CommunityContentBrowser::m_dontDisplayErrorToUser);
    t.Field("m_itemPrefab", &CommunityContentBrowser::m_itemPrefab);
    t.Field("m_prefetchRows", &CommunityContentBrowser::m_prefetchRows);
    t.Field("m_scrollArea", &CommunityContentBrowser::m_scrollArea);
    t.Field("m_closeOnContentSelected", &CommunityContentBrowser::m_closeOnContentSelected);
    t.Field("m_onContentSelected", &CommunityContentBrowser::m_onContentSelected);
}

}  // namespace VYRGames::CommunityContent

#pragma once

#include "engine/ui/canvas/scrolling.h"
#include "game/framework/ui/lists/virtualized_grid.h"
#include "game/online/community/paged_query.h"
#include "game/online/community/views/common.h"

namespace VYRGames::CommunityContent {

// A cell of the browser. What it shows is up to the binders that listen to its binding.
class ContentPreviewButton final : public engine::Behaviour {
public:
    engine::Ref<ContentBinding> m_contentBinding;
    engine::Ref<canvas::Button> m_button;
    engine::Event<CommunityContent::Content> OnClicked;

    const CommunityContent::Content& Content() const { return m_contentBinding->Value(); }
    void Bind(CommunityContent::Content content) { m_contentBinding->SetValue(std::move(content)); }

    void OnAwake() override;
    static void Describe(engine::Type<ContentPreviewButton>&);

private:
    void Click() { OnClicked.Raise(CommunityContent::Content(Content())); }  // a copy: a handler may bind the cell anew
};

class ContentPreviewButtonVirtualizer final : public VirtualizedGridScroll<ContentPreviewButton> {
public:
    static void Describe(engine::Type<ContentPreviewButtonVirtualizer>&);
};

// A screen puts a class below this on its browser or above it, to add to the cells.
class ContentBrowserController : public engine::Behaviour {
public:
    virtual void OnBindItem(ContentPreviewButton& cell, const Content&) {}

    static void Describe(engine::Type<ContentBrowserController>&);
};

// Any list of content as a grid, which loads further pages as the player scrolls. After a failure it loads no more.
class CommunityContentBrowser final : public engine::Behaviour {
public:
    using Query = std::shared_ptr<IPagedQuery<Content>>;

    int m_pageSize = 24;
    int m_retryLimit = -1;                           // of a page that timed out; below 0: without end
    bool m_dontDisplayErrorToUser = false;           // for the query; the browser tells of its failures anyway
    engine::Ref<ContentPreviewButton> m_itemPrefab;  // none: that of a level
    int m_prefetchRows = 3;
    engine::Ref<canvas::ScrollView> m_scrollArea;  // its content has a grid
    bool m_closeOnContentSelected = false;
    engine::WiredEvent<Content> m_onContentSelected;

    void SetQuery(Query);  // from the top; null empties it
    const Query& CurrentQuery() const { return m_q; }
    bool IsPolling() const { return !m_run.Done(); }

    void OnAwake() override;
    void OnStart() override { EnsureVirtualizer(); }
    void OnDestroy() override { CancelPendingQuery(); }
    static void Describe(engine::Type<CommunityContentBrowser>&);

private:
    using Page = Response<PagedResult<Content>>;

    void EnsureVirtualizer();
    const ContentPreviewButton& ResolveTemplate();
    void BindAt(ContentPreviewButton&, int index);
    void HandleContentButtonClick(Content);

    void TryLoadNextPage();
    void CancelPendingQuery();
    engine::Task<> Q(Query, engine::Cancel);
    void Append(const PagedResult<Content>&);
    bool ContentShorterThanViewport() const;
    void ReportFailure(const Page&, int retries);

    engine::Ref<ContentBrowserController> m_controller;
    engine::Ref<ContentPreviewButtonVirtualizer> m_virtualizer;
    Query m_q;
    std::vector<Content> m_data;
    PageToken m_pageToken;  // of the page to come
    bool m_queryFailed = false;
    engine::CancelSource m_cancelSrc;
    engine::Task<> m_run;
};

}  // namespace VYRGames::CommunityContent

#pragma once

#include "engine/ui/canvas/scrolling.h"
#include "game/framework/ui/lists/virtualized_grid.h"
#include "game/online/community/paged_query.h"
#include "game/online/community/views/common.h"

namespace game {

// A cell of the browser. What it shows is up to the binders that listen to its binding.
class ContentPreviewButton final : public engine::Behaviour {
public:
    engine::Ref<ContentBinding> contentBinding;
    engine::Ref<canvas::Button> button;
    engine::Event<game::Content> onClicked;

    const game::Content& Content() const { return contentBinding->Value(); }
    void Bind(game::Content content) { contentBinding->SetValue(std::move(content)); }

    void OnAwake() override;
    static void Describe(engine::Type<ContentPreviewButton>&);

private:
    void Click() { onClicked.Raise(game::Content(Content())); }  // a copy: a handler may bind the cell anew
};

class ContentPreviewButtonVirtualizer final : public VirtualizedGridScroll<ContentPreviewButton> {
public:
    static void Describe(engine::Type<ContentPreviewButtonVirtualizer>&);
};

// The base of classes that add something to a browser's cells. A screen puts one on the object of its browser, or above it.
class ContentBrowserController : public engine::Behaviour {
public:
    virtual void OnBindItem(ContentPreviewButton& cell, const Content&) {}

    static void Describe(engine::Type<ContentBrowserController>&);
};

// Any list of content as a grid, which loads further pages as the player scrolls. After a failure it loads no more.
class CommunityContentBrowser final : public engine::Behaviour {
public:
    using Query = std::shared_ptr<IPagedQuery<Content>>;

    int pageSize = 24;
    // how often a page that timed out is asked for again; below 0: without limit
    int retryLimit = -1;
    bool dontDisplayErrorToUser = false;           // for the query; the browser tells of its failures anyway
    engine::Ref<ContentPreviewButton> itemPrefab;  // none: the usual button for levels
    int prefetchRows = 3;
    engine::Ref<canvas::ScrollView> scrollArea;  // its content must have a grid
    bool closeOnContentSelected = false;
    engine::WiredEvent<Content> onContentSelected;

    void SetQuery(Query);  // shows the new query from the top; null: shows nothing
    const Query& CurrentQuery() const { return q_; }
    bool IsPolling() const { return !run_.Done(); }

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

    engine::Ref<ContentBrowserController> controller_;
    engine::Ref<ContentPreviewButtonVirtualizer> virtualizer_;
    Query q_;
    std::vector<Content> data_;
    PageToken pageToken_;  // where the next page begins
    bool queryFailed_ = false;
    engine::CancelSource cancelSrc_;
    engine::Task<> run_;
};

}  // namespace game

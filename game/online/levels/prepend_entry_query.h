#pragma once

#include "game/online/community/content.h"
#include "game/online/community/paged_query.h"

namespace game {

// Another list with one fixed entry before it, such as the cell for a new level. Its first page can have one entry too many.
class PrependEntryQuery final : public IPagedQuery<Content> {
public:
    PrependEntryQuery(std::shared_ptr<IPagedQuery<Content>> inner, Content entry)
        : inner_(std::move(inner)), entry_(std::move(entry)) {}

    engine::Task<Response<PagedResult<Content>>> Q(PageToken cursor, int size, engine::Cancel token = {},
                                                   ErrorDisplayOptions options = ErrorDisplayOptions::None) override {
        const auto alive = shared_from_this();
        auto answer = co_await inner_->Q(cursor, size, token, options);
        if (!answer.Success() || !cursor.IsStart()) co_return answer;
        PagedResult<Content> page = std::move(answer).Value();
        page.data.insert(page.data.begin(), entry_);
        co_return page;
    }

private:
    std::shared_ptr<IPagedQuery<Content>> inner_;
    Content entry_;
};

}  // namespace game

#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <typeinfo>
#include <vector>

#include "game/framework/core/error_display.h"
#include "game/framework/core/response.h"

// Lists that are read a page at a time.
namespace game {

// The place at which the next page of a list begins. Only the query that gave it understands its text.
class PageToken {
public:
    PageToken() = default;  // the start of the list
    explicit PageToken(std::string text) : token_(std::move(text)) {}
    static PageToken Start() { return {}; }
    static PageToken End();

    std::string token() const { return token_.value_or(""); }
    bool IsEnd() const { return end_; }
    bool IsStart() const { return !end_ && !token_; }
    std::string ToString() const;

private:
    bool end_ = false;
    std::optional<std::string> token_;
};

template <class T> struct PagedResult {
    std::vector<T> data;
    PageToken next;
};

std::string QueryTypeName(const std::type_info&);  // the type's name without namespaces

// Held by std::shared_ptr.
template <class T> class IPagedQuery : public std::enable_shared_from_this<IPagedQuery<T>> {
public:
    virtual ~IPagedQuery() = default;

    // At most `size` items.
    virtual engine::Task<Response<PagedResult<T>>> Q(PageToken cursor, int size, engine::Cancel = {},
                                                     ErrorDisplayOptions = ErrorDisplayOptions::None) = 0;
    // true: an open list is asked for again, to show what others have made meanwhile
    virtual bool Renews() const { return false; }
    std::string TypeName() const { return QueryTypeName(typeid(*this)); }
    virtual std::string ToString() const { return TypeName(); }  // for reports
};

// Base classes of all local queries.
namespace LocalPaging {

struct TokenData {
    int offset = 0;

    std::string Encode() const;
    static TokenData Decode(std::string_view);  // throws ArgumentError for what is no Base64
};

Response<> CancelledFailure(ErrorDisplayOptions);
Response<> PastEndFailure(ErrorDisplayOptions, std::string_view query, int size, int count);

}  // namespace LocalPaging

// Divides a list on this machine into pages.
template <class T> class LocalPagedQuery : public IPagedQuery<T> {
public:
    using TokenData = LocalPaging::TokenData;

    engine::Task<Response<PagedResult<T>>> Q(PageToken cursor, int size, engine::Cancel token = {},
                                             ErrorDisplayOptions options = ErrorDisplayOptions::None) override {
        if (token.Requested()) co_return LocalPaging::CancelledFailure(options);
        const int count = Count();
        if (cursor.IsEnd()) co_return LocalPaging::PastEndFailure(options, this->TypeName(), size, count);

        const int offset = cursor.IsStart() ? 0 : std::max(0, TokenData::Decode(cursor.token()).offset);
        const int number = std::min(size, count - offset);
        PagedResult<T> page{.data = {}, .next = PageToken::End()};
        if (number < 1) co_return page;
        page.data = co_await Query(offset, number, token);
        if (token.Requested()) co_return LocalPaging::CancelledFailure(options);
        if (offset + number < count) page.next = PageToken(TokenData{offset + number}.Encode());
        co_return page;
    }

protected:
    virtual int Count() const = 0;
    virtual engine::Task<std::vector<T>> Query(int offset, int count, engine::Cancel) = 0;
};

}  // namespace game

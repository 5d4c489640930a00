#pragma once

#include <vector>

#include "game/online/backend/cloud_func_options.h"
#include "game/online/community/content.h"

// What players write about content. Held by std::shared_ptr, and described like content is: see content.h.
namespace game {

class IComment : public IOwnedByUser {
public:
    virtual bool IsEditable() const = 0;
    virtual std::string Text() const = 0;
    virtual void SetText(std::string) = 0;
    virtual engine::DateTime CreationDate() const = 0;

    static void Describe(engine::Type<IComment>&);
};
using Comments = std::vector<std::shared_ptr<IComment>>;

class IReview : public IComment {
public:
    virtual int Rating() const = 0;  // stars
    virtual void SetRating(int) = 0;
};

struct ICommentQueryResult {
    Comments data;     // the comments on one page
    int allCount = 0;  // number of comments on all pages
};

// Content that has comments. `count` is the size of a page; the first is page 0.
class ICommentsSource {
public:
    virtual ~ICommentsSource() = default;
    virtual engine::Task<Response<int>> GetCommentCount(CloudFuncOptions, engine::Cancel) = 0;
    virtual engine::Task<Response<Comments>> GetComments(int count, int page, CloudFuncOptions, engine::Cancel) = 0;
    virtual engine::Task<Response<ICommentQueryResult>> GetCommentsWithCount(int count, int page, CloudFuncOptions,
                                                                             engine::Cancel) = 0;

    static void Describe(engine::Type<ICommentsSource>&);
};

// A comment that is being written.
class ICommentSubmissionContext {
public:
    virtual ~ICommentSubmissionContext() = default;
    virtual std::shared_ptr<IComment> Comment() = 0;
    virtual engine::Task<Response<>> Submit(bool displayErrorToUser, engine::Cancel) = 0;
};

}  // namespace game

#pragma once

#include "game/framework/core/online_chat.h"
#include "game/online/backend/parse_user.h"
#include "game/online/community/comments.h"

namespace game {

// The stars and the comment that one player has given one level.
class UserLevelRating final : public engine::Parse::Record, public IReview {
public:
    using Held = std::shared_ptr<UserLevelRating>;
    using List = engine::List<Held>;

    std::shared_ptr<ParseUser> User() const { return (*this)["User"].As<ParseUser>(); }

    int Rating() const override { return (*this)["Rating"].Int(); }
    void SetRating(int stars) override { Set("Rating", stars); }
    bool IsEditable() const override { return false; }
    std::string Text() const override { return OnlineChat::Passed((*this)["Review"].Text()); }
    void SetText(std::string) override;  // throws InvalidOperation
    engine::DateTime CreationDate() const override { return Updated().value_or(engine::DateTime()); }
    std::string OwnerUserID() const override { return User() ? User()->Id() : ""; }
    std::string OwnerUsername() const override { return User() ? User()->Name() : ""; }

    static engine::Task<Response<Held>> SaveReview(std::string levelId, int rating, std::string review,
                                                   CloudFuncOptions = {}, engine::Cancel = {});
    static engine::Task<Response<Held>> GetByLevelAndCurrentUser(std::string levelId, CloudFuncOptions = {},
                                                                 engine::Cancel = {});
    static engine::Task<Response<List>> GetAllByLevel(std::string levelId, int count, int page, CloudFuncOptions,
                                                      engine::Cancel);
    static engine::Task<Response<int>> CountByLevel(std::string levelId, CloudFuncOptions, engine::Cancel);
    // A page as "results", and the "count" of all.
    static engine::Task<Response<engine::Parse::Map>> GetAndCountByLevel(std::string levelId, int count, int page,
                                                                         CloudFuncOptions, engine::Cancel);

    static void Describe(engine::Type<UserLevelRating>&);
};

}  // namespace game

#pragma once

#include "game/online/backend/cloud_func_options.h"
#include "game/online/backend/parse_user.h"
#include "game/online/community/content.h"

namespace game {

// Content that is a record of the backend. Its metadata are its fields, "objectId", "createdAt" and "updatedAt".
class CommunityContentBase : public engine::Parse::Record, public ICommunityContent {
public:
    std::string ContentObjectID() const override { return Id(); }
    std::string Title() const override { return ContentTitle(); }
    std::string Description() const override { return ContentDescription(); }
    float Rating() const override { return ContentRating(); }
    std::string OwnerUserID() const override;
    std::string OwnerUsername() const override;

    bool IsOwnedByUser() const;  // whether it belongs to the signed-in user
    bool HasBeenDeletedByUser() const { return deleted_; }
    engine::Task<Response<>> Delete(CloudFuncOptions = {}, engine::Cancel = {});

    static void Describe(engine::Type<CommunityContentBase>&);

protected:
    virtual std::string ContentTitle() const = 0;
    virtual std::string ContentDescription() const = 0;
    virtual std::shared_ptr<ParseUser> ContentOwner() const = 0;
    virtual float ContentRating() const = 0;

    virtual std::string Func_Delete() const = 0;  // the function of the backend that deletes one
    virtual void PrepareFunctionCall(std::string& function, engine::Parse::Map& parameters) {}

    engine::Parse::Data FindMetadata(std::string_view key) const override;

private:
    bool deleted_ = false;
};

// The fields that levels and similar content share.
class CommunityLevelBase : public CommunityContentBase {
public:
    const std::string& Name() const { return (*this)["Name"].Text(); }
    std::shared_ptr<ParseUser> Owner() const { return (*this)["Owner"].As<ParseUser>(); }
    float AverageRating() const { return float((*this)["AverageRating"].Number()); }

    void SetName(std::string name) { Set("Name", std::move(name)); }
    void SetDescription(std::string text) { Set("Description", std::move(text)); }
    void SetOwner(std::shared_ptr<ParseUser> owner) { Set("Owner", std::move(owner)); }

    static void Describe(engine::Type<CommunityLevelBase>&);

protected:
    std::string ContentTitle() const final { return Name(); }
    std::string ContentDescription() const final { return (*this)["Description"].Text(); }
    std::shared_ptr<ParseUser> ContentOwner() const final { return Owner(); }
    float ContentRating() const final { return AverageRating(); }
    std::string Func_Delete() const override { return "DeleteLevel"; }
};

}  // namespace game

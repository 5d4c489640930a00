#pragma once

#include <string>

#include "game/framework/core/response.h"

// A player's favourites: lists of ids in their own record, by column: "favoriteLevels", "favoriteAuthors",
// "favoriteLevelGroups".
namespace game::ContentLikesUtil {

engine::Task<Response<>> SetLiked(std::string columnKey, std::string objectId, bool value, bool displayErrorToUser,
                                  engine::Cancel = {});

// Asks no server. Fails without a validated session.
Response<bool> GetLiked(const std::string& columnKey, const std::string& objectId);

}  // namespace game::ContentLikesUtil

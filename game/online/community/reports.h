#pragma once

#include <string>

#include "engine/net/parse/record.h"
#include "game/framework/core/response.h"

// Reports a record to the moderators.
namespace game::ContentReportsUtil {

using Reasons = engine::List<std::string>;

engine::Task<Response<>> SubmitReport(const engine::Parse::Record&, const Reasons&, bool displayErrorToUser);
engine::Task<Response<>> SubmitReport(const std::string& className, const std::string& objectId, const Reasons&,
                                      bool displayErrorToUser);

}  // namespace game::ContentReportsUtil

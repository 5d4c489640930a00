#pragma once

#include <optional>
#include <string>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "engine/net/web.h"

namespace game::FileUpload {

// Posts a text file as a form, once it exists or `timeout` seconds have passed. Nothing: it failed, and the log says why.
engine::Task<std::optional<engine::WebReply>> Upload(engine::Path file, std::string uploadURL, float timeout);

}  // namespace game::FileUpload

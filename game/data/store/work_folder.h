#pragma once

#include <filesystem>

#include "engine/core/path.h"

namespace game {

// A folder that is gone when the work is done.
class WorkFolder {
public:
    explicit WorkFolder(engine::Path path) : path(std::move(path)) {
        std::filesystem::remove_all(this->path);
        std::filesystem::create_directories(this->path);
    }
    WorkFolder(const WorkFolder&) = delete;
    ~WorkFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    const engine::Path path;
};

}  // namespace game

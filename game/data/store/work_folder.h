#pragma once

#include <filesystem>

#include "engine/core/path.h"

namespace game {

// A temporary folder, which is deleted together with this object.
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

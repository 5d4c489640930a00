#pragma once

#include <atomic>
#include <deque>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/scripting/ide/templates.h"

namespace game {

// A catalogue of templates that is fetched, and kept in a file for the time until the next one has come. Main thread, but for
// Catalog.
class ScriptTemplateCache : public std::enable_shared_from_this<ScriptTemplateCache> {
public:
    using Fetch = std::function<engine::Task<std::optional<std::string>>()>;  // JSON for Build. None: nothing came

    ScriptTemplateCache(engine::Path file, Fetch fetch) : file_(std::move(file)), fetch_(std::move(fetch)) {}

    // Null: none has ever come. A newer one takes its place, but it stays valid.
    const ScriptTemplateCatalog* Catalog();

    // Downloads again, unless a download is running. Throws what the fetch throws, and FormatError if the text can't be
    // read.
    const engine::Task<>& DownloadAsync();
    bool Downloading() const { return downloading_; }

    engine::Event<> changed;  // a download has ended, well or not

private:
    engine::Task<> Download();
    void Use(std::string_view json);

    const engine::Path file_;
    const Fetch fetch_;
    std::once_flag loaded_;
    std::deque<ScriptTemplateCatalog> all_;
    std::atomic<const ScriptTemplateCatalog*> newest_ = nullptr;
    bool downloading_ = false;
    engine::Task<> download_;
};

}  // namespace game

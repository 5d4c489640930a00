#include "game/scripting/ide/template_cache.h"

#include "engine/assets/files.h"
#include "engine/core/log.h"

using namespace engine;

namespace game {

const ScriptTemplateCatalog* ScriptTemplateCache::Catalog() {
    std::call_once(loaded_, [this] {
        try {
            if (const auto kept = Files::Read(file_)) Use(AsText(*kept));
        } catch (const std::exception& error) {
            Log::Warning("The templates in " + file_.string() + " can't be read: " + error.what());
        }
    });
    return newest_;
}

void ScriptTemplateCache::Use(std::string_view json) { newest_ = &all_.emplace_back(ScriptTemplateCatalog::Build(json)); }

const Task<>& ScriptTemplateCache::DownloadAsync() {
    if (!downloading_) download_ = Download();
    return download_;
}

Task<> ScriptTemplateCache::Download() {
    Catalog();  // reads the file first, since it is older than what is downloaded
    downloading_ = true;
    std::exception_ptr failure;
    try {
        if (const std::optional<std::string> json = co_await fetch_()) {
            Use(*json);
            Files::Replace(file_, AsBytes(*json));
        }
    } catch (...) {
        failure = std::current_exception();
    }
    downloading_ = false;
    changed.Raise();
    if (failure) std::rethrow_exception(failure);
}

}  // namespace game

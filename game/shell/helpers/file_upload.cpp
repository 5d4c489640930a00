#include "game/shell/helpers/file_upload.h"

#include <filesystem>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"

using namespace engine;

namespace game {

Task<std::optional<WebReply>> FileUpload::Upload(Path file, std::string uploadURL, float timeout) {
    try {
        const double latest = Time::Real() + timeout;
        while (!std::filesystem::exists(file) && Time::Real() < latest) co_await NextFrame();
        const std::optional<Bytes> content = co_await Workers::Run([file] { return Files::Read(file); });
        if (!content) throw Error("There is no " + file.string());

        Form form;
        form.File("theFile", file.filename().string(), "text/plain", *content);
        WebRequest request{.url = std::move(uploadURL)};
        form.Into(request);
        WebReply reply = co_await Web::Send(std::move(request));
        if (reply.end != WebEnd::Ok) throw Error(reply.error);
        co_return reply;
    } catch (const std::exception& e) {
        Log::Info(std::string("Error during upload: ") + e.what());
    }
    co_return std::nullopt;
}

}  // namespace game

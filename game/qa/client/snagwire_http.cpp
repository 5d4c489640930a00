#include "game/qa/client/snagwire_http.h"

#include <unistd.h>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/hash.h"
#include "engine/core/log.h"
#include "game/framework/io/json.h"
#include "game/framework/util/small_letters.h"
#include "game/qa/client/home_folder.h"
#include "game/qa/client/snagwire_config.h"

using namespace engine;

namespace game {

static Task<SnagwireHttp::Result> Send(WebRequest request, std::string path, double limit) {
    const SnagwireConfig* const config = SnagwireConfig::Load();
    if (!config || !config->Works()) co_return {0, "There is no service for testers"};
    // without the slash, "@else.where" would name another host
    if (!path.starts_with('/')) co_return {0, "No address of the service"};
    request.url = config->HttpBaseUrl() + path;
    request.headers.emplace_back("X-Api-Key", config->apiKey);
    request.headers.emplace_back("Authorization", "Bearer " + config->apiKey);  // for services that know only this one
    request.headers.emplace_back("X-Device-Id", SnagwireHttp::DeviceId());
    request.headers.emplace_back("Accept", "application/json");
    request.limit = limit;
    const WebReply reply = co_await Web::Send(std::move(request));
    std::string body(AsText(reply.body));
    // Networks for guests answer in its place, with a page to sign in. What was sent has not arrived.
    if (reply.end == WebEnd::Ok && !body.empty() && !body.starts_with('{') && !body.starts_with('['))
        co_return {0, "Somebody else answered"};
    co_return {reply.status, body.empty() ? reply.error : std::move(body), reply.end == WebEnd::Ok};
}

Task<SnagwireHttp::Result> SnagwireHttp::Post(std::string path, const Form& form, double limit) {
    WebRequest request;
    form.Into(request);
    return Send(std::move(request), std::move(path), limit);
}

Task<SnagwireHttp::Result> SnagwireHttp::PostJson(std::string path, std::string json, double limit) {
    WebRequest request{.method = "POST", .headers = {{"Content-Type", "application/json"}}};
    json = WithoutHome(std::move(json));
    const Span body = AsBytes(json);
    request.body.assign(body.begin(), body.end());
    return Send(std::move(request), std::move(path), limit);
}

Task<SnagwireHttp::Result> SnagwireHttp::Get(std::string path, double limit) { return Send({}, std::move(path), limit); }

static Task<> Open(std::string url) {
    if (url.contains("/api/files/")) {
        const SnagwireHttp::Result signedLink = co_await SnagwireHttp::Get("/api/files/sign?path=" + Web::Escape(url));
        if (signedLink.ok) url = Json::ParseObject(signedLink.body).GetString("url", url);
        else Log::Warning("[Snagwire.Http] sign file url failed: " + signedLink.body);
    }
    const SnagwireConfig* const config = SnagwireConfig::Load();
    const bool isWhole = InSmallLetters(url).starts_with("http://") || InSmallLetters(url).starts_with("https://");
    if (!isWhole && config) url = config->HttpBaseUrl() + (url.starts_with('/') ? "" : "/") + url;
    Desktop::OpenAddress(url);
}

void SnagwireHttp::OpenServerFile(std::string url) {
    if (!url.empty()) Open(std::move(url)).Forget();
}

// A digest, since saved files are scrambled with the device's own id. Each folder of saved data has another one.
const std::string& SnagwireHttp::DeviceId() {
    static const std::string id = [] {
        const AppInfo& app = Application::Info();
        std::string text = Sha256(AsBytes(app.deviceId + "|" + app.persistent.string())).substr(0, 32);
        for (const std::size_t at : {8, 13, 18, 23}) text.insert(at, "-");
        return text;
    }();
    return id;
}

std::string SnagwireHttp::DeviceName() {
    char name[256] = {};
    gethostname(name, sizeof name - 1);
    return name;
}

}  // namespace game

#pragma once

#include <atomic>
#include <memory>

#include "engine/net/traffic.h"
#include "engine/net/web.h"

namespace engine {

// A request that several calls share with the thread that carries it out.
struct Transfer {
    explicit Transfer(WebRequest request) : request(std::move(request)) { Traffic::Begins(); }

    // Any thread. Only the first reply counts; it arrives with the next frame.
    void End(WebReply);
    void Abort();

    WebRequest request;
    const std::shared_ptr<detail::Result<WebReply>> result = std::make_shared<detail::Result<WebReply>>();
    std::atomic<float> sent = 0, received = 0;
    std::atomic<bool> aborted = false;
};

// Carries out requests, all on one thread, which starts with the first of them. Any thread may call.
namespace WebThread {

void Open();
void Close();  // cancels what is on its way, and what is still to come
void Add(std::shared_ptr<Transfer>);
void Wake();  // call it after a transfer was aborted, so that the thread notices

}  // namespace WebThread
}  // namespace engine

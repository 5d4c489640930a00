#pragma once

#include <functional>
#include <memory>

#include "engine/core/object.h"

namespace game {

// Runs the function when the last copy of the result is destroyed. Its exceptions are logged.
std::shared_ptr<void> HoldUntil(std::function<void()> released);

// A loaded resource, for as long as somebody needs it: when the last copy of the handle goes, the resource is released.
template <class T> class ResourceHandle {
public:
    ResourceHandle() = default;  // an empty handle

    // When the resource is released, `onDispose` is called with it, or with nullptr if it was destroyed before.
    static ResourceHandle FromManagedResource(T* resource, std::function<void(T*)> onDispose = {}) {
        if (!onDispose) return {resource, nullptr};
        return {resource, HoldUntil([resource = engine::Ref<T>(resource), onDispose] { onDispose(resource.Get()); })};
    }
    ResourceHandle(T* resource, std::shared_ptr<void> hold) : resource_(resource), hold_(std::move(hold)) {}

    T* Resource() const { return resource_.Get(); }
    explicit operator bool() const { return bool(resource_); }
    void Dispose() { *this = {}; }

private:
    friend class ResourceOwner;

    engine::Ref<T> resource_;
    std::shared_ptr<void> hold_;
};

}  // namespace game

#pragma once

#include <functional>
#include <string_view>
#include <utility>

#include "engine/core/object.h"

namespace engine {
class Mesh;
class MeshFilter;
class Renderer;
class SceneObject;
struct MeshData;
}  // namespace engine

// These keep the changes that a failure makes to the scene. Each undoes its change when it is dropped or replaced. So
// `corners = {}` is almost the whole repair, and a truck that is destroyed takes its debris along.
namespace game {

// Something that a failure has made. It ends at once: a component that lived until the frame ends would touch the truck
// once more after its repair.
template <class T> class Owned {
public:
    Owned() = default;
    Owned(T& made) : held_(&made) {}
    Owned(Owned&& other) noexcept : held_(std::exchange(other.held_, {})) {}
    Owned& operator=(Owned other) noexcept {
        std::swap(held_, other.held_);
        return *this;
    }
    ~Owned() { engine::DestroyNow(held_.Get()); }

    T* Get() const { return static_cast<T*>(held_.Get()); }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return Get(); }

private:
    engine::Ref<engine::Object> held_;
};

// Calls a function once to undo any other change.
class Undo {
public:
    Undo() = default;
    explicit Undo(std::function<void()> back) : back_(std::move(back)) {}
    Undo(Undo&& other) noexcept : back_(std::exchange(other.back_, {})) {}
    Undo& operator=(Undo other) noexcept {
        std::swap(back_, other.back_);
        return *this;
    }
    ~Undo() {
        if (back_) back_();
    }
    explicit operator bool() const { return bool(back_); }

private:
    std::function<void()> back_;
};

Undo Hide(engine::Renderer&);
Undo Deactivate(engine::SceneObject&);
Undo KeepMaterials(engine::Renderer&);  // changes nothing now; the undo puts back the present materials

// Shows another mesh, named like the first with the suffix. Of several on one filter, drop the last one first.
Undo SwapMesh(engine::MeshFilter&, std::string_view suffix, engine::MeshData);

}  // namespace game

#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/shapes.h"

// For interfaces that the testers' tools don't know: neither documents, nor canvases, nor objects of a scene.
namespace game {

enum class SnagwireElementRole { Generic, Button, Toggle, Slider, TextField, Label, Image, Container, ListItem, Tab };

// Something that a player sees or presses, for tests that look for it.
struct SnagwireElement {
    std::string id;                               // the same as long as it is the same element
    std::string name = {}, text = {}, type = {};  // without a name it goes by its id, without a type by its role
    SnagwireElementRole role = SnagwireElementRole::Generic;
    engine::Rect screenRect = {};  // pixels from the lower left
    float sortOrder = 0;           // the highest is the nearest
    bool visible = true, enabled = true;
    std::string parentId = {};              // what it lies in
    std::function<void()> onActivate = {};  // what a test's click does in place of a tap

    static bool IsInteractableRole(SnagwireElementRole);
    bool IsInteractable() const { return enabled && (onActivate || IsInteractableRole(role)); }
};

// Tells which elements there are now. Testers' tools ask while they look for something, on the main thread.
class ISnagwireElementProvider {
public:
    ISnagwireElementProvider();
    ISnagwireElementProvider(const ISnagwireElementProvider&) = delete;
    virtual ~ISnagwireElementProvider();

    virtual void CollectElements(std::vector<SnagwireElement>& into) const = 0;

    // Those of all providers. The first of an id counts, and one that throws has none.
    static std::vector<SnagwireElement> CollectAll();
};

struct SnagwireElementOverrides {
    std::optional<float> sortOrder;
    std::optional<bool> visible, enabled;
    std::optional<engine::Rect> screenRect;
    std::optional<std::string> text, name;  // the name is one more by which it can be found
};

// A component that knows better what its object shows than anybody can see from outside.
class ISnagwireElementInfo {
public:
    ISnagwireElementInfo() { count++; }
    ISnagwireElementInfo(const ISnagwireElementInfo&) = delete;
    virtual ~ISnagwireElementInfo() { count--; }

    virtual void DescribeElement(SnagwireElementOverrides&) const = 0;

    static inline int count = 0;  // 0: nobody needs to look for them
};

}  // namespace game

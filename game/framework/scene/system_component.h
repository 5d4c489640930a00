#pragma once

namespace game {

// Marks components that keep order behind the scenes. Tools that strip an object of its components leave them in place.
class ISystemComponent {
public:
    virtual ~ISystemComponent() = default;
};

}  // namespace game

#pragma once

#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/wired_event.h"

// Handles the back key for screens that are neither menus nor dialogs, which handle it themselves.
namespace game {

class IBackButtonReceiver {
public:
    virtual ~IBackButtonReceiver() = default;
    virtual bool OnEscapeKey() = 0;  // true: this receiver has dealt with the key
};

// Offers Escape to the receivers of the active scene, in the order of their objects, until one takes it.
class BackButtonManager final : public engine::Behaviour {
public:
    template <class T> static std::vector<T*> Find() {  // searches the active objects of the active scene
        std::vector<T*> found;
        for (engine::SceneObject* root : engine::Scenes::Active().Roots())
            for (engine::Component* component : root->GetAll<engine::Component>(engine::Where::Below))
                if (auto* wanted = dynamic_cast<T*>(component); wanted && root->ActiveSelf()) found.push_back(wanted);
        return found;
    }

    void OnUpdate() override;
    static void Describe(engine::Type<BackButtonManager>&);
};

// Lets a template say what the cancel action does.
class OnCancelPressed final : public engine::Behaviour {
public:
    engine::WiredEvent<> onCancelPressed;

    void OnUpdate() override;
    static void Describe(engine::Type<OnCancelPressed>&);
};

}  // namespace game

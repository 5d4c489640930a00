#pragma once

#include <string>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Camera;
}

namespace game {

// Space puts the next truck of the catalogue in place of all others; U brings the driving controls.
class TestTruckLoad final : public engine::Behaviour {
public:
    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<TestTruckLoad>&);

private:
    int sel_ = 0;
};

// A click shows the next material.
class TestMaterials final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::MeshRenderer>;

    std::vector<engine::Ref<engine::Material>> materials;

    void OnAwake() override { Show(0); }
    void OnUpdate() override;
    void OnGui() override;
    static void Describe(engine::Type<TestMaterials>&);

private:
    void Show(std::size_t index);

    std::size_t value_ = 0;
};

// Makes an upright plane fill what an orthographic camera sees.
class ResizePlane final : public engine::Behaviour {
public:
    engine::Ref<engine::Camera> cam;
    bool findCamFromName = false;
    std::string camName;
    float ratio = 0;  // width of the picture as a share of the view's; 0 counts as 1

    void OnStart() override;
    static void Describe(engine::Type<ResizePlane>&);
};

// These write the loaded objects into the log.
namespace ResourceAnalyser {
void ListObjects(const engine::TypeRecord&);  // logs the names of all loaded objects of this type
void ListObjects();                           // logs how many objects of each type are loaded
}  // namespace ResourceAnalyser

}  // namespace game

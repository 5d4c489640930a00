#include "game/levels/objects/zones/holds.h"

#include <list>
#include <map>

#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"
#include "game/framework/assets/resource_handle.h"

using namespace engine;

namespace game {
namespace {

// The one record of this kind that all holds on an object share.
template <class Record, class T, class... A> std::shared_ptr<Record> Shared(T& object, A... first) {
    static std::map<int32_t, std::weak_ptr<Record>> records;
    std::erase_if(records, [](const auto& entry) { return entry.second.expired(); });
    std::weak_ptr<Record>& known = records[object.InstanceId()];
    const std::shared_ptr<Record> record = known.expired() ? std::make_shared<Record>(object, first...) : known.lock();
    known = record;
    return record;
}

struct Weightless {
    explicit Weightless(Body& held) : body(&held), usedGravity(held.UsesGravity()) { held.SetUsesGravity(false); }
    ~Weightless() {
        if (body) body->SetUsesGravity(usedGravity);
    }
    Ref<Body> body;
    bool usedGravity;
};

struct Damped {
    Damped(Body& held, float newDrag, float newSpinDrag, int newLayer)
        : body(&held), drag(held.Drag()), spinDrag(held.SpinDrag()), layer(held.GetObject().Layer()) {
        Set(newDrag, newSpinDrag, newLayer);
    }
    ~Damped() {
        if (body) Set(drag, spinDrag, layer);
    }
    void Set(float toDrag, float toSpinDrag, int toLayer) const {
        body->SetDrag(toDrag);
        body->SetSpinDrag(toSpinDrag);
        body->GetObject().SetLayer(toLayer);
    }
    Ref<Body> body;
    float drag, spinDrag;
    int layer;
};

struct Grip {
    explicit Grip(Wheels& wheels) {
        for (const Ref<Wheel>& wheel : wheels.allWheels)
            if (wheel) originals.emplace_back(wheel, wheel->gripFactor);
    }
    void Apply() const {
        float product = 1;
        for (const float factor : factors) product *= factor;
        for (const auto& [wheel, original] : originals)
            if (wheel) wheel->gripFactor = original * product;
    }
    std::vector<std::pair<Ref<Wheel>, float>> originals;
    std::list<float> factors;
};

}  // namespace

ZoneHold WithoutGravity(Body& body) { return Shared<Weightless>(body); }

ZoneHold WithDamping(Body& body, float drag, float spinDrag, int layer) {
    return Shared<Damped>(body, drag, spinDrag, layer);
}

ZoneHold WithGrip(Wheels& wheels, float factor) {
    const std::shared_ptr<Grip> grip = Shared<Grip>(wheels);
    const auto own = grip->factors.insert(grip->factors.end(), factor);
    grip->Apply();
    return HoldUntil([grip, own] {
        grip->factors.erase(own);
        grip->Apply();
    });
}

ZoneHold WithLoopAssist(Wheels& wheels, float strength) {
    for (const Ref<Wheel>& wheel : wheels.allWheels)
        if (wheel) wheel->loopAssistZoneStrength = strength, wheel->loopAssistZoneCount++;
    return HoldUntil([held = wheels.allWheels] {
        for (const Ref<Wheel>& wheel : held)
            if (wheel && wheel->loopAssistZoneCount > 0) wheel->loopAssistZoneCount--;
    });
}

}  // namespace game

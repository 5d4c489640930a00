#include "game/run/scripts/truck_news.h"

#include <cmath>

#include "engine/physics/body.h"
#include "engine/physics/contact.h"
#include "engine/types/type.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/run/scripts/mod_system.h"

using namespace engine;

namespace game {
namespace {

// Sits on each body of a truck, and notices hits by other trucks.
class TruckHitSensor final : public Behaviour {
public:
    Event<SceneObject&, float> hit;  // raised with the truck that hit it, and the closing speed

    void OnCollisionEnter(const Collision& collision) override {
        const TruckRoot* const other = Trucks::Car(&collision.OtherObject());
        if (other && other != Trucks::Car(&GetObject()) && !collision.points.empty())
            hit.Raise(other->GetObject(), std::abs(Dot(collision.relativeVelocity, collision.points[0].normal)));
    }

    static void Describe(Type<TruckHitSensor>& t) { t.Name("KRB.RuntimeEditor.TruckHitSensor").Base<Behaviour>(); }
};

}  // namespace

TruckNews::TruckNews(TruckRoot& car, const Tell& tell, const Hit& hit) {
    for (Body* body : car.GetAll<Body>(Where::Below)) {
        TruckHitSensor* const sensor = body->Get<TruckHitSensor>();
        listeners_.push_back((sensor ? *sensor : body->GetObject().Add<TruckHitSensor>()).hit.Add(hit));
    }
    TrickMachine* const tricks = car.trickController.get();
    if (!tricks) return;
    using enum TruckEvent;
    listeners_.push_back(tricks->onChangedPhase.Add([=](TruckRoot& by, Trick& trick, TrickPhase, TrickPhase to, bool) {
        if (to == TrickPhase::Activated) tell(TrickStarted, by.trickController->multiplier, 0, trick.name);
    }));
    listeners_.push_back(tricks->onStuck.Add([=](int multiplier, int score) { tell(ComboLanded, multiplier, score, ""); }));
    listeners_.push_back(tricks->onCancel.Add([=] { tell(ComboFailed, 0, 0, ""); }));
    listeners_.push_back(tricks->overtime.Add([=] { tell(Overtime, 0, 0, ""); }));
}

void TruckNews::Raise(TruckEvent event, Truck truck, int a, int b, const std::string& text) {
    using enum TruckEvent;
    switch (event) {
        case Checkpoint: return ModSystem::RaiseCheckpoint(truck, a);
        case Finish: return ModSystem::RaiseFinish(truck, a != 0);
        case TrickStarted: return ModSystem::RaiseTrickStarted(truck, text, a);
        case ComboLanded: return ModSystem::RaiseComboLanded(truck, a, b);
        case ComboFailed: return ModSystem::RaiseComboFailed(truck);
        case Overtime: return ModSystem::RaiseOvertime(truck);
        case Respawn: return ModSystem::RaiseRespawn(truck);
        case Count: return;
    }
}

}  // namespace game

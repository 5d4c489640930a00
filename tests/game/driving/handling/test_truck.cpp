#include "tests/game/driving/handling/test_truck.h"

#include <cstdlib>
#include <ranges>

#include "engine/physics/body.h"
#include "engine/types/convert.h"
#include "engine/types/path.h"
#include "engine/types/record.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/vehicle/truck_rig.h"

using namespace engine;

namespace game {

static TruckRoot& NewTruck(const std::string& chassis) {
    TruckRoot& truck = Instantiate(*Assets::Load<TruckRoot>("Chassis/chassis_" + chassis));
    Instantiate(*Assets::Load<SceneObject>("Body/truck_Gravelmaw"), &truck.GetTransform());
    return truck;
}

// Sets members: "Type.member=value;..." for all components of that type, or "Part/Type.member=value" for those on objects
// with that name.
static void Tune(TruckRoot& truck, std::string_view values) {
    for (const auto part : std::views::split(values, ';')) {
        std::string_view text(part.begin(), part.end());
        if (text.empty()) continue;
        const std::size_t slash = text.find('/');
        const std::string_view object = slash == text.npos ? "" : text.substr(0, slash);
        if (slash != text.npos) text.remove_prefix(slash + 1);
        const std::size_t dot = text.find('.'), equals = text.find('=');
        int found = 0;
        for (Component* component : truck.GetAll<Component>(Where::Below, Inactive::Include)) {
            const TypeRecord& type = *Value(component).Type();
            if (type.ShortName() != text.substr(0, dot) || !component->Name().contains(object)) continue;
            const auto path = MemberPath::Of(type, text.substr(dot + 1, equals - dot - 1));
            if (!path) continue;
            Value value = path->Get(*component);
            if (!FromText(text.substr(equals + 1), path->Type(), value.Own())) continue;
            path->Set(*component, value);
            found++;
        }
        if (!found) ADD_FAILURE() << "TUNE: no \"" << text << "\"";
    }
}

TestTruck::TestTruck(Vec3 at, Quat rotation, float horsepower, const TruckAsset* model, const std::string& chassis)
    : keys(*new InputBase), truck_(NewTruck(chassis)) {
    if (const char* values = std::getenv("TUNE")) Tune(truck_, values);
    keys.isBase = keys.blocked = false;
    truck_.AddController(std::shared_ptr<InputBase>(&keys));
    truck_.truckInfo = model;
    truck_.Initialise(true);
    truck_.damageController->failuresEnabled = false;
    if (!model)
        truck_.drivetrain->powerMultiplier = truck_.drivetrain->powerMultiplierOrg = TruckRig::PowerFactor(horsepower, 0.5f);
    truck_.steerTime = 0.75f, truck_.steerReleaseTime = 0.22f;  // the times for the default sensitivity of 0.5
    truck_.MoveToGround(at + Vec3::Up(), rotation);
    truck_.SettleOnSprings();
    for (int frame = 0; frame < 30; frame++) Loop::Step(1 / 60.0);
}

TestTruck::~TestTruck() {
    Destroy(&truck_.GetTransform().Root().GetObject());
    Loop::Step(1 / 60.0);
}

float TestTruck::Speed() const { return 3.6f * Length(truck_.chassis->Velocity()); }
float TestTruck::Heading() const { return truck_.GetTransform().EulerAngles().y; }
float TestTruck::Tilt() const { return Angle(truck_.GetTransform().Up(), Vec3::Up()); }
float TestTruck::Roll() const { return std::asin(truck_.GetTransform().Right().y) / kRadians; }
float TestTruck::NoseUp() const { return std::asin(truck_.GetTransform().Forward().y) / kRadians; }
Vec3 TestTruck::Place() const { return truck_.GetTransform().Position(); }
int TestTruck::WheelsDown() const {
    return int(std::ranges::count_if(truck_.allWheels, [](const auto& wheel) { return wheel->contact.onGroundDown; }));
}

void TestTruck::Launch(Vec3 velocity) {
    for (Body* body : {truck_.chassis.Get(), truck_.front.Get(), truck_.back.Get()})
        body->AddForce(velocity, Push::Velocity);
    for (auto& wheel : truck_.allWheels)
        wheel->angularVelocity = Dot(velocity, truck_.GetTransform().Forward()) / wheel->radius;
}

void TestTruck::Accelerate(float speed, float patience) {
    keys.throttle = 1;
    for (int frame = 0; Speed() < speed && frame < patience * 60; frame++) Loop::Step(1 / 60.0);
}

float TestTruck::MetresToAStop(float* dive) {
    keys.throttle = 0;
    for (int frame = 0; frame < 12; frame++) Loop::Step(1 / 60.0);
    keys.braking = 1;
    const Vec3 from = Place();
    for (int frame = 0; truck_.localVelocity.z > 0.3f && frame < 900; frame++) {
        Loop::Step(1 / 60.0);
        if (dive) *dive = std::max(*dive, -NoseUp());
    }
    return Distance(Place(), from);
}

void TestTruck::Keep(float speed) {
    keys.throttle = Speed() < speed;
    keys.braking = 0;
}

}  // namespace game

// Lists of components:
//     GET  /inspector/list?componentId=13&field=wheels                       POST /inspector/list/add
//     POST /inspector/list/remove?...&index=2   /inspector/list/move?...&from=0&to=2   /inspector/list/set?...&index=1 (the value)
#include "engine/types/access.h"
#include "engine/types/member.h"
#include "engine/types/type.h"
#include "game/qa/remote/members.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

struct ListField {
    const Object* object;
    const Member* member;
    Value list;

    explicit ListField(const RemoteRequest& request) : object(FindObject(request.Int("componentId"))) {
        member = RecordOf(*object).Find(request.Text("field"), Look::OfObject | Look::Public | Look::NotPublic);
        if (!member || !member->Type().AsList()) throw ArgumentError("Field not found or not a list");
        list = member->Get(object);
    }
    const ListAccess& Access() const { return *member->Type().AsList(); }
    const TypeRecord& Element() const { return *member->Type().Element(); }
    Json Write() {  // throws an error if the member is read-only
        member->Set(object, list);
        return Json::Map{{"ok", true}, {"length", Access().Count(list.Data())}};
    }
};

Json GetElements(const RemoteRequest& request) {
    const ListField field(request);
    Json::List all;
    for (int i = 0; i < field.Access().Count(field.list.Data()); i++) {
        const Value element = field.Access().At(field.list.Data(), i);
        Json::Map entry{{"index", i}, {"value", JsonOf(element, Vectors::AsTexts)}};
        if (const Object* const object = element.To<Object>()) entry.Set("refId", object->InstanceId());
        if (!element.IsNone()) AddMeta(entry, field.Element());
        all.push_back(std::move(entry));
    }
    return all;
}

Json AddElement(const RemoteRequest& request) {
    ListField field(request);
    field.Access().Insert(field.list.Own(), field.Access().Count(field.list.Data()), field.Element().Default());
    return field.Write();
}
Json RemoveElement(const RemoteRequest& request) {
    ListField field(request);
    field.Access().Remove(field.list.Own(), request.Int("index", -1));
    return field.Write();
}
Json MoveElement(const RemoteRequest& request) {
    ListField field(request);
    field.Access().Move(field.list.Own(), request.Int("from", -1), request.Int("to", -1));
    return field.Write();
}
Json SetElement(const RemoteRequest& request) {
    ListField field(request);
    const int index = request.Int("index", -1);
    const Value before = field.Access().At(field.list.Data(), index);
    field.Access().Set(field.list.Own(), index, ValueOf(Json::Parse(request.body), field.Element(), before));
    return field.Write();
}

const RemoteRoute elements{"GET /inspector/list", &GetElements}, add{"POST /inspector/list/add", &AddElement},
    remove_{"POST /inspector/list/remove", &RemoveElement}, move_{"POST /inspector/list/move", &MoveElement},
    set{"POST /inspector/list/set", &SetElement};

}  // namespace
}  // namespace game

// What the inspector changes on a prop is seen at once, just as players will see it in the saved level.
#include <cmath>
#include <map>
#include <set>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/light.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "engine/ui/canvas/controls.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/inspector/controls/choice_controls.h"
#include "game/editor/inspector/controls/color_control.h"
#include "game/editor/inspector/controls/number_controls.h"
#include "game/editor/inspector/controls/preset_controls.h"
#include "game/editor/inspector/controls/text_controls.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/inspector/presets/preset_options.h"
#include "tests/game/level_editor/editor_fixture.h"

namespace game {
namespace {

using Looks = std::map<std::string, std::string>;  // by place

std::string TextOf(Vec3 v) {
    const auto rounded = [](float number) { return std::round(number * 100) / 100 + 0.f; };
    return fmt::format("{} {} {}", rounded(v.x), rounded(v.y), rounded(v.z));
}
std::string TextOf(const Values& values) {
    std::string text;
    for (const Values::Entry& entry : values.Entries()) {
        if (entry.property.Name() == "_DisabledColor") continue;  // stays on what was hidden once
        const auto* const texture = entry.kind == ShaderKind::Texture ? values.Get<const Texture*>(entry.property) : nullptr;
        const Vec4 v = entry.kind == ShaderKind::Texture
                           ? Vec4()
                           : values.Get<Vec4>(entry.property, Vec4{values.Get<float>(entry.property), 0, 0, 0});
        text += fmt::format(" {}={} {:.2f} {:.2f} {:.2f} {:.2f}", entry.property.Name(), texture ? texture->Name() : "", v.x,
                            v.y, v.z, v.w);
    }
    return text;
}

Looks LooksOf(const SceneObject& prop) {
    Looks looks;
    std::map<std::string, int> known;
    for (const Transform* part : prop.GetAll<Transform>(Where::Below, Inactive::Include)) {
        const SceneObject& object = part->GetObject();
        std::string name = &object == &prop ? "the prop" : object.Name();
        std::erase_if(name, [](char letter) { return std::isdigit(static_cast<unsigned char>(letter)); });  // ids
        if (const int number = known[name]++) name += fmt::format(" {}", number);
        const auto note = [&](std::string_view what, std::string text) {
            looks[fmt::format("{} of {}", what, name)] = text;
        };
        note("presence", object.ActiveInHierarchy() ? "yes" : "no");
        if (!object.ActiveInHierarchy()) continue;
        if (&object != &prop) note("place", TextOf(part->LocalPosition()) + " | " + TextOf(part->Forward()));
        note("size", TextOf(part->LocalScale()));
        if (const auto* const renderer = part->Get<Renderer>()) {
            std::string paint = renderer->Enabled() ? "" : "hidden";
            for (const Material* material : renderer->SharedMaterials())
                paint += material ? " " + material->Name() : " none";
            for (int slot = Renderer::kAll; slot < std::ssize(renderer->SharedMaterials()); slot++)
                paint += TextOf(renderer->Overrides(slot));
            note("paint", paint);
        }
        if (const auto* const filter = part->Get<MeshFilter>(); filter && filter->SharedMesh()) {
            Vec3 sum;
            for (const Vec3 point : filter->SharedMesh()->Data().points) sum += point;
            note("shape", fmt::format("{} points, {}", filter->SharedMesh()->Data().points.size(), TextOf(sum)));
        }
        if (const auto* const light = part->Get<Light>())
            note("light", fmt::format("{} {} {} {:.2f}", light->tint.r, light->tint.g, light->tint.b, light->intensity));
        for (const Collider* collider : part->GetAll<Collider>())
            note("collider",
                 fmt::format("{} {} {}", collider->Enabled(), collider->Trigger(), TextOf(collider->WorldBounds().half)));
        if (const auto* const body = part->Get<Body>()) note("weight", fmt::format("{:.1f}", body->Mass()));
    }
    return looks;
}

// By place: how it looks here, and there.
Looks Unlike(const Looks& here, const Looks& there) {
    Looks all;
    for (const auto& [place, look] : here)
        if (const auto found = there.find(place); found == there.end()) all[place] = look + " / not there";
        else if (found->second != look) all[place] = look + " / " + found->second;
    for (const auto& [place, look] : there)
        if (!here.contains(place)) all[place] = "not there / " + look;
    return all;
}

class SettingsTest : public EditorTest {
protected:
    void SetUp() override {
        EditorTest::SetUp();
        Open(Template("Empty Field"));
    }

    // The prop alone, between two blocks: fillers need something to fill.
    static SceneObject& Build(const AssetProxy& asset) {
        Selection::ClearSelection();
        while (auto* entity = Find::First<RuntimeEntityBase>(Inactive::Include)) DestroyNow(&entity->GetObject());
        for (const float side : {-8.f, 8.f})
            SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/Blocks/block"))
                .GetTransform()
                .SetPosition({side, 0, 0});
        SceneObject& prop = SceneObjectUtils::InstantiateProp(asset);
        prop.SetName("the prop");
        Run(0.1);
        return prop;
    }

    // Where the prop differs from that in the saved level, which is opened in place of this one meanwhile.
    static Looks UnlikeSaved(const SceneObject& prop) {
        const Looks here = LooksOf(prop);
        const Bytes level = Save();
        const auto all = [] {
            std::vector<SceneObject*> objects;
            for (auto* entity : Find::All<RuntimeEditableEntity>()) objects.push_back(&entity->GetObject());
            return objects;
        };
        const auto built = all();
        for (SceneObject* object : built) object->SetActive(false);
        Finish(SceneEditData::FromBytes(level).sceneEntityData.LoadEntitiesToScene());
        Run(0.1);
        const auto saved = all();
        const auto copy = std::ranges::find(saved, prop.Name(), &SceneObject::Name);
        const Looks places = Unlike(here, copy == saved.end() ? Looks() : LooksOf(**copy));
        for (SceneObject* object : saved) DestroyNow(object);
        for (SceneObject* object : built) object->SetActive(true);
        Run(0.05);  // or what only follows from that would show the next change, too
        return places;
    }

    static std::vector<InspectorMemberControl*> Rows() {
        std::vector<InspectorMemberControl*> rows;
        for (auto* row : Find::All<InspectorMemberControl>())
            if (!row->ActiveTargets().empty()) rows.push_back(row);
        std::ranges::sort(rows, {}, [](const auto* row) { return row->GetTransform().SiblingIndex(); });
        return rows;
    }

    static void Type(NumberWidget& number) {
        const std::string before = number.input->Text();
        for (const char* typed : {"99999", "-99999"}) {
            number.input->Activate();
            number.input->Set(typed);
            number.input->Deactivate();
            Frame();
            if (number.input->Text() != before) return;
        }
    }

    // Does to a row what a player would do to choose something else.
    static void Change(InspectorMemberControl& row) {
        IInspectable& part = *row.ActiveTargets().front();
        const Value now = row.GetFirstValue();
        if (auto* const range = dynamic_cast<RangeControl*>(&row)) return Type(*range->widget);
        if (auto* const pair = dynamic_cast<Vector2RangeControl*>(&row)) return Type(*pair->widgetX), Type(*pair->widgetY);
        if (auto* const list = dynamic_cast<DropdownPresetControl*>(&row))
            return list->dropdown->Set((list->dropdown->Value() + 1) % int(list->dropdown->Options().size()));
        if (const auto* const on = now.As<bool>()) row.SetValue(!*on);
        else if (auto* const colour = dynamic_cast<ColorControl*>(&row)) colour->SetFromColor({0.2f, 0.8f, 0.4f, 1});
        else if (now.As<std::string>()) {
            std::string other = "RAD";
            for (const Member* field : RecordOf(part).Stored())
                if (auto* const options = field->Get(part).To<PresetPropertyOptions>())
                    for (std::string& key : options->Keys())
                        if (Value(key) != now) other = key;
            row.SetValue(other);
        }
        row.CommitChanges();
    }
};

// While these are changed, something is hidden, and may keep its old paint.
const std::set<std::string_view> kHides{"IsVisible", "m_bannerMode"};

TEST_F(SettingsTest, WhatTheInspectorChangesIsSeenAsInTheSavedLevel) {
    for (const auto& entry : Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list) {
        if (entry->DisplayName() == "Storm Clouds") continue;  // creates a random number of clouds
        SceneObject& prop = Build(entry->asset);
        std::set<std::string> known;  // at first what moves by itself, and then all that was reported
        for (const auto& [place, looks] : UnlikeSaved(prop)) known.insert(place);
        Selection::SelectObject(&prop);
        Run(0.05);
        std::set<std::string> done;
        // Each change may bring other rows.
        const auto next = [&]() -> InspectorMemberControl* {
            for (InspectorMemberControl* row : Rows())
                if (done.insert(fmt::format("{}.{}", RecordOf(*row->ActiveTargets().front()).ShortName(), row->Name()))
                        .second)
                    return row;
            return nullptr;
        };
        while (InspectorMemberControl* const row = next()) {
            const std::string name = row->Name();
            const Value before = row->GetFirstValue();
            Change(*row);
            Run(0.1);
            for (const auto& [place, looks] : UnlikeSaved(prop))
                if (!(kHides.contains(name) && place.starts_with("paint")) && known.insert(place).second)
                    ADD_FAILURE() << entry->DisplayName() << ": " << name
                                  << " was changed. In the editor, and then in the saved level, the " << place
                                  << " is: " << looks;
            if (before != Value(false)) row->SetValue(before), row->CommitChanges();  // what is on brings more rows
        }
        EXPECT_FALSE(done.empty()) << entry->DisplayName();
    }
}

}  // namespace
}  // namespace game

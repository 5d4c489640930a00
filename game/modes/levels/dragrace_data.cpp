#include "game/modes/levels/dragrace_data.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>

#include "engine/core/random.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/levels/racingline/obstacles.h"
#include "game/modes/levels/edit_track_runner.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

// ---- The lanes

std::vector<RacingLineData*> DragraceData::LanesWithLine() const {
    std::vector<RacingLineData*> lanes;
    for (const auto& lane : racingDatas)
        if (lane->DragLineCreated()) lanes.push_back(lane.Get());
    return lanes;
}

RacingLineData* DragraceData::SetSpawnPoint(int index) const {
    const auto lanes = LanesWithLine();
    if (index == -1 && !lanes.empty()) index = Random::Shared().Range(0, int(lanes.size()));
    return index >= 0 && index < std::ssize(lanes) ? lanes[std::size_t(index)] : nullptr;
}

void DragraceData::OnAwake() {
    GameModeData::OnAwake();
    for (const auto& lane : racingDatas) lane->onChangeNodeCount.Add(this, &DragraceData::CheckLanes);
}

void DragraceData::OnDataLoadCompleted(bool wasDataLoaded) {
    GameModeData::OnDataLoadCompleted(wasDataLoaded);
    CheckLanes();
}

void DragraceData::CheckLanes() {
    const bool first = racingDatas.at(0)->DragLineCreated(), second = racingDatas.at(1)->DragLineCreated();
    firstDragLineCreated_.SetValue(first);
    secondDragLineCreated_.SetValue(second);
    firstTrackSetUp_.SetValue(!first);
    secondTrackSetUp_.SetValue(first && !second);
    dragraceToggle_ = first && second;
    DirtyInspectorForMembers({"trackLength1", "trackLength2"});
}

void DragraceData::ApplyPropertyChanges() {
    GameModeData::ApplyPropertyChanges();
    CheckLanes();  // an undo step may have restored earlier lanes
    Selection::ClearSelection();
}

// ---- Making a line

void DragraceData::GenerateRacingLine(int index) {
    const Ref<RacingLineData> lane = racingDatas.at(std::size_t(index));
    const auto record = [lane] {
        if (lane) Find::First<EditTrackModeRunner>()->RecordTrack(*lane);
    };
    if (!lane->DragLineCreated()) return record();
    static const LanguageKey kQuestions[] = {
        {"replace_current_line_1", "Are you sure you want to regenerate Raceline 1? This will reset the current Raceline."},
        {"replace_current_line_2", "Are you sure you want to regenerate Raceline 2? This will reset the current Raceline."}};
    DialogUtil::ShowConfirmationDialog(kQuestions[index], record);
}

// Makes the first lane's line. The second lane's line is made to match it, so the old one is deleted.
void DragraceData::GenerateFirstRacingLine() {
    for (const auto& lane : racingDatas | std::views::drop(1))
        if (lane->DragLineCreated()) lane->CleanupEmptyLine();
    GenerateRacingLine(0);
}

void DragraceData::CopyFirstRacingLine(int source, int target, bool mirrored) {
    if (!racingDatas.at(std::size_t(source))->DragLineCreated())
        return DialogUtil::ShowInfoDialog(
            mirrored ? LanguageKey("no_line_to_mirror", "There is no Raceline to mirror from. Create another Raceline.")
                     : LanguageKey("no_line_to_copy", "There is no Raceline to replicate from. Create another Raceline."));

    const Ref<RacingLineData> lane = racingDatas.at(std::size_t(target));
    const auto copy = [lane, mirrored] {
        if (lane) lane->CopyRacingLine(mirrored);
    };
    if (!lane->DragLineCreated()) return copy();
    const char* const verb = mirrored ? "mirror" : "copy";
    const std::string key = fmt::format("{}_race_line_{}", verb, source + 1);
    const std::string question = fmt::format(
        "Are you sure you want to {0} Raceline {1} to Raceline {2}? This will replace any existing Raceline {2}.", verb,
        source + 1, target + 1);
    DialogUtil::ShowConfirmationDialog(LanguageKey(std::string_view(key), std::string_view(question)), copy);
}

void DragraceData::DisplayPopup(int target) {
    const int source = 1 - target;
    const auto option = [self = Ref(this)](const LanguageKey& text, std::function<void(DragraceData&)> act) {
        return ListSelectionItem{Language::GetTranslation(text), [self, act] {
                                     if (self) act(*self);
                                 }};
    };
    std::vector<ListSelectionItem> ways{
        option(LanguageKey("replicate_raceline_no", "Replicate Raceline {0}").With(source + 1),
               [=](DragraceData& race) { race.CopyFirstRacingLine(source, target, false); }),
        option(LanguageKey("mirror_raceline_no", "Mirror Raceline {0}").With(source + 1),
               [=](DragraceData& race) { race.CopyFirstRacingLine(source, target, true); }),
        option(LanguageKey("create_raceline_no", "Create Raceline {0}").With(target + 1),
               [=](DragraceData& race) { race.GenerateRacingLine(target); })};
    if (!racingDatas.at(std::size_t(source))->DragLineCreated())
        std::ranges::rotate(ways, ways.end() - 1);  // copying needs a line to copy, so making one comes first here
    DialogUtil::ShowListSelectionDialog(
        DisplayName(),
        LanguageKey("raceline_generate_popup_title_no", "How do you want to generate racing line {0}?").With(target + 1),
        std::move(ways));
}

// ---- What it lacks

LanguageKey DragraceData::Lacks() const {
    if (ConditionAmountCallback() < 2) return {"drag_lacks_lines", "It needs a racing line for both lanes."};
    const auto thingOf = [](const SceneObject& part) { return part.Get<RuntimeEditableEntity>(Where::Above); };
    const auto counts = [&](const SceneObject& part) {
        return thingOf(part) && !part.Get<RacingLineData>(Where::Above) && Has(part);
    };
    for (const auto& lane : racingDatas)
        if (const SceneObject* const found = lane->RacingLine() ? FindObstacle(*lane->RacingLine(), counts) : nullptr)
            return LanguageKey("drag_line_blocked", "\"{0}\" stands on racing line {1}. Move it, or make that line anew.")
                .With(EscapeRichText(thingOf(*found)->Name()), lane->lineNumber);
    return {};
}

// ---- Its rows

void DragraceData::CreateGameModeControlsUI(SceneObject& parent) {
    CheckLanes();
    const auto length = [&](const char* label, const char* member, const char* method, const ObservableBool& exists) {
        DisplayButtonProperty(*this, label, member, method, "Edit Props", parent,
                              {.valueLabel = "M", .onShowButton = [&exists] { return exists.Value(); }});
    };
    const auto button = [&](const char* method, const LanguageKey& text, Colour colour) {
        LargeButton(*this, method, text, parent,
                    {.onGetButton = [colour](InspectorButton& made) { made.ChangeGraphicColor(colour); }});
    };
    const LanguageKey generate("generate_race_lines_no", "Generate Raceline {0}");
    const LanguageKey recreate("edit_track", "Recreate Drag Raceline {0}");
    constexpr Colour kDark{0.133f, 0.133f, 0.133f, 1}, kOrange{0.992f, 0.31f, 0.118f, 1}, kBlue{0, 0.306f, 1, 1};

    NumberedButtons("Drag Spawns", "PlayerCount", parent, "OnPlayerButtonClick", "Drag Spawn {0}",
                    "RuntimeEditor/Modes/spawn_button");
    ToggleProperty(*this, "Object Collision Penalty", "CollisionPenaltyToggle", parent);
    StringLabelProperty(*this, LanguageKey("Raceline 1", "Raceline 1"), "m_labelRaceLineFirst", parent);
    length("first_track_length", "trackLength1", "ShowFirstRacingLine", firstDragLineCreated_);
    button("GenerateFirstRacingLine", generate.With(1), kDark);
    button("DisplayLine1Popup", recreate.With(1), kOrange);
    StringLabelProperty(*this, LanguageKey("Raceline 2", "Raceline 2"), "m_labelRaceLineSecond", parent);
    length("second_track_length", "trackLength2", "ShowSecondRacingLine", secondDragLineCreated_);
    button("DisplayLine2Popup", generate.With(2), kDark);
    button("DisplaySecondEditUI", recreate.With(2), kBlue);
    StringLabelProperty(*this, LanguageKey("Cameras", "Cameras"), "m_labelCameras", parent);
}

void DragraceData::Describe(Type<DragraceData>& t) {
    using T = DragraceData;
    t.Name("KRB.RuntimeEditor.DragraceData").Base<GameModeData>();
    t.Field("m_racingDatas", &T::racingDatas);
    t.Field("m_collisionPenaltySeconds", &T::collisionPenaltySeconds);
    t.Field("CollisionPenaltyToggle", &T::collisionPenaltyToggle).With(Saveable{"collisionPenaltyToggle"});
    t.Field("DragraceToggle", &T::dragraceToggle_).With(Saveable{"dragraceToggleKey"});
    t.Field("m_FirstLineCopied", &T::firstLineCopied_).With(Saveable{"copyFirstLine"});
    t.Field("m_SecondLineCopied", &T::secondLineCopied_).With(Saveable{"copySecondLine"});
    t.Field("flipFirstToggle", &T::flipFirstToggle_).With(Saveable{"flipToggleFirst"});
    t.Field("flipSecondToggle", &T::flipSecondToggle_).With(Saveable{"flipToggleSecond"});

#define FLAG(name, key)                                                                                                \
    t.Field("m_" #name, &T::name##_).Passing();                                                                        \
    t.Property(                                                                                                        \
         key, [](const T& race) { return race.name##_.Value(); }, [](T& race, bool on) { race.name##_.SetValue(on); }) \
        .With(Saveable{key})
    FLAG(firstTrackSetUp, "firstLineSetUp");
    FLAG(secondTrackSetUp, "secondLineSetUp");
    FLAG(firstDragLineCreated, "firstDragLineCreated");
    FLAG(secondDragLineCreated, "secondDragLineCreated");
#undef FLAG

    using While = InspectableConditionalAttribute;
    const auto heading = [](const T&) { return true; };
    t.Property("m_labelRaceLineFirst", heading);
    t.Property("m_labelRaceLineSecond", heading).With(While{"m_firstDragLineCreated"});
    t.Property("m_labelCameras", heading);
    t.Property("trackLength1", [](const T& race) { return race.racingDatas.at(0)->TrackLength(); });
    t.Property("trackLength2", [](const T& race) {
         return race.racingDatas.at(1)->TrackLength();
     }).With(While{"m_firstDragLineCreated"});

    t.Method("OnPlayerButtonClick", [](T& race, int lane) { race.racingDatas.at(lane)->OnPlayerButtonClick(); });
    t.Method("ShowFirstRacingLine", [](T& race) { race.racingDatas.at(0)->OnPlayerButtonClick(); });
    t.Method("ShowSecondRacingLine", [](T& race) { race.racingDatas.at(1)->OnPlayerButtonClick(); });
    t.Method("GenerateFirstRacingLine", &T::GenerateFirstRacingLine).With(While{"m_firstTrackSetUp"});
    t.Method("DisplayLine1Popup", [](T& race) { race.DisplayPopup(0); }).With(While{"m_firstDragLineCreated"});
    t.Method("DisplayLine2Popup", [](T& race) { race.DisplayPopup(1); }).With(While{"m_secondTrackSetUp"});
    t.Method("DisplaySecondEditUI", [](T& race) { race.DisplayPopup(1); }).With(While{"m_secondDragLineCreated"});
}

}  // namespace game

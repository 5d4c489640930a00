// By HTTP:  GET /debug-tools     POST /debug-tools {"name":"Speed","value":0.5}, and the category where two share a name
#include "game/qa/board/tools_board.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "engine/input/input.h"
#include "engine/scene/find.h"
#include "engine/types/convert.h"
#include "engine/types/type.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/qa/debug_tool.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

bool Matches(std::string_view text, std::string_view part) {
    const auto same = [](char a, char b) { return std::tolower(uint8_t(a)) == std::tolower(uint8_t(b)); };
    return std::ranges::search(text, part, same).begin() != text.end() || part.empty();
}

// Uses the tool. If that throws, the error is shown below the tool.
template <class F> void Try(const DebugTool& tool, F use) {
    tool.result.clear();
    try {
        use();
    } catch (const std::exception& failure) {
        tool.result = std::string("⚠ ") + failure.what();
    }
}

void AddControl(const doc::Ptr<doc::Element>& row, const DebugTool& tool) {
    if (tool.press) {
        row->AddNew<doc::Button>("Run")->clicked.Add([&tool] { Try(tool, tool.press); }).Forget();
    } else if (tool.toggle.set) {
        const auto toggle = row->AddNew<doc::Toggle>();
        toggle->SetQuietly(tool.toggle.isOn());
        toggle->On<doc::Changed<bool>>([&tool](auto& change) { Try(tool, [&] { tool.toggle.set(change.now); }); });
    } else if (tool.number.set) {
        const auto field = row->AddNew<doc::TextField>();
        field->SetQuietly(Value(std::round(tool.number.now() * 1000) / 1000).Text());
        field->On<doc::Changed<std::string>>([&tool](auto& change) {
            double number = 0;
            if (FromText(change.now, number)) Try(tool, [&] { tool.number.set(number); });
        });
    } else if (tool.text.set) {
        const auto field = row->AddNew<doc::TextField>();
        field->SetQuietly(tool.text.now());
        field->On<doc::Changed<std::string>>([&tool](auto& change) { Try(tool, [&] { tool.text.set(change.now); }); });
    } else {
        const auto value = row->AddNew<doc::Label>(fmt::format("{:.2f}", tool.slider.now()));
        const auto slider = row->AddNew<doc::Slider>();
        slider->SetRange(float(tool.slider.least), float(tool.slider.most));
        slider->SetQuietly(float(tool.slider.now()));
        slider->On<doc::Changed<float>>([value = value.get(), &tool](auto& change) {
            value->Set(fmt::format("{:.2f}", change.now));
            Try(tool, [&] { tool.slider.set(change.now); });
        });
    }
}

// ---- By HTTP

Json ListTools(const RemoteRequest&) {
    Json::List all;
    for (const DebugTool* tool : DebugTool::All()) {
        Json::Map each{{"category", tool->category}, {"name", tool->name}};
        if (tool->toggle.isOn) each.Set("value", tool->toggle.isOn());
        if (tool->number.now) each.Set("value", tool->number.now());
        if (tool->text.now) each.Set("value", tool->text.now());
        if (!tool->description.empty()) each.Set("description", tool->description);
        if (!tool->result.empty()) each.Set("result", tool->result);
        if (tool->slider.now)
            each.Set("value", tool->slider.now()).Set("min", tool->slider.least).Set("max", tool->slider.most);
        all.push_back(std::move(each));
    }
    return all;
}

Json UseTool(const RemoteRequest& request) {
    const DebugTool* const tool = DebugTool::Find(request.Text("name"), request.Text("category"));
    if (!tool) throw ArgumentError("There is no such tool");
    if (tool->press) tool->press();
    if (tool->toggle.set) tool->toggle.set(request.Flag("value"));
    if (tool->text.set) tool->text.set(request.Text("value"));
    if (tool->number.set) {
        const double number = request.Number("value", NAN);
        if (std::isnan(number)) throw ArgumentError("The value is no number");
        tool->number.set(number);
    }
    if (tool->slider.set) {
        const double value = request.Number("value", NAN);
        if (!(value >= tool->slider.least && value <= tool->slider.most)) throw ArgumentError("The value is out of range");
        tool->slider.set(value);
    }
    return Json::Map{{"ok", true}};
}

const RemoteRoute list{"GET /debug-tools", &ListTools}, use{"POST /debug-tools", &UseTool};

const StartupHook hook{Startup::AfterFirstScene, [] {
                           if (!RoleState::IsTester()) return;
                           static Subscription& watching = *new Subscription(Loop::Add(Turns::kTesters, [] {
                               if (Input::Pressed(Key::F2)) SnagwireToolsBoard::Open();
                           }));
                           Lifecycle::Unloading.Add([] { watching.End(); }).Forget();
                       }};

}  // namespace

bool SnagwireToolsBoard::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    list_ = root.Find("tools");
    if (!dialog || !list_) return false;
    WireClick(root.Find<doc::Button>("close"), [this] { Close(); });
    WireCallback<doc::PointerDown>(dialog, [this, dialog](doc::PointerDown& e) {
        if (e.target == dialog) Close();  // the player has pressed beside the sheet
    });
    WireValueChanged<std::string>(root.Find("search"),
                                  [this](doc::Changed<std::string>& change) { RenderList(change.now); });
    RenderList("");
    dialog->Class("hidden", false);
    return true;
}

void SnagwireToolsBoard::ListAnew() {
    if (auto* const board = Find::First<SnagwireToolsBoard>(); board && board->IsWired())
        board->RenderList(board->Root()->Find<doc::TextField>("search")->Value());
}

void SnagwireToolsBoard::RenderList(const std::string& filter) {
    list_->Clear();
    results_.clear(), titles_.clear();
    std::string_view category;
    for (const DebugTool* tool : DebugTool::All()) {
        if (!Matches(tool->name, filter) && !Matches(tool->category, filter)) continue;
        if (tool->category != category) list_->AddNew<doc::Label>(category = tool->category)->Class("category");
        const auto row = list_->AddNew();
        row->Class("tool");
        const auto name = row->AddNew<doc::Label>(tool->name);
        name->Class("name");
        if (tool->title) titles_.emplace_back(tool, name);
        AddControl(row, *tool);
        if (!tool->description.empty()) row->AddNew<doc::Label>(tool->description)->Class("help");
        const auto result = row->AddNew<doc::Label>();
        result->SetName("result");
        result->SetMarkup(false);
        results_.emplace_back(tool, result);
    }
    if (category.empty()) list_->AddNew<doc::Label>("No tools match your search.");
}

// Shows new results and titles, since some tools take a while, and go on while the board is closed.
void SnagwireToolsBoard::OnUpdate() {
    UXMLDialog::OnUpdate();
    for (const auto& [tool, label] : results_)
        if (label->Get() != tool->result) label->Set(tool->result), label->Class("told", !tool->result.empty());
    for (const auto& [tool, label] : titles_)
        if (const std::string title = tool->title(); label->Get() != title) label->Set(title);
}

void SnagwireToolsBoard::Describe(Type<SnagwireToolsBoard>& t) { t.Name("SnagwireToolsBoard").Base<UXMLDialog>(); }

}  // namespace game

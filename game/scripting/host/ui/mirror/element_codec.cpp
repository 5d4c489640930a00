#include "game/scripting/host/ui/mirror/element_codec.h"

#include <fmt/ranges.h>

#include "engine/ui/doc/controls.h"
#include "engine/ui/units.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/markup.h"
#include "game/scripting/host/vector/svg_syntax.h"

namespace game {
namespace {

using namespace doc;

constexpr float kLargestValue = 1e9;
constexpr std::size_t kMostChoices = 64;
constexpr char kBetweenChoices = '\x1F';

struct MirroredKind {
    bool (*fits)(const Element&);
    Ptr<Element> (*make)();
};
template <class T>
constexpr MirroredKind kKind{[](const Element& element) { return dynamic_cast<const T*>(&element) != nullptr; },
                             []() -> Ptr<Element> { return std::make_shared<T>(); }};
// The kinds of elements, in the order of their numbers on the line. A kind stands after the one that it derives from.
constexpr MirroredKind kKinds[] = {
    kKind<Element>,       kKind<Label>,       kKind<Button>,      kKind<Toggle>,   kKind<TextField>,  kKind<Slider>,
    kKind<IntegerSlider>, kKind<ProgressBar>, kKind<ScrollView>,  kKind<Dropdown>, kKind<doc::Image>, kKind<IntegerField>,
    kKind<FloatField>,    kKind<Foldout>,     kKind<RadioButton>, kKind<GroupBox>, kKind<Box>,        kKind<Shape>,
    kKind<Svg>,           kKind<Icon>,        kKind<Stack>};

// The attributes of a mod's own elements, in the order in which they are sent. One that is not given is empty, or no number.
struct SentAttribute {
    std::string_view name;
    bool isNumber = false;
};
constexpr SentAttribute kOfShape[] = {{"kind"},
                                      {"fill"},
                                      {"stroke"},
                                      {"direction"},
                                      {"tint"},
                                      {"stroke-width", true},
                                      {"points", true},
                                      {"inner-radius", true},
                                      {"corner-radius", true},
                                      {"start-angle", true},
                                      {"end-angle", true},
                                      {"thickness", true},
                                      {"smoothing", true}};
constexpr SentAttribute kOfSvg[] = {{"src"}, {"tint"}, {"preserve-aspect-ratio"}};
constexpr SentAttribute kOfIcon[] = {{"icon"}, {"stroke-width", true}, {"tint"}};
constexpr SentAttribute kOfStack[] = {{"direction"}, {"gap", true}};

std::span<const SentAttribute> SentOf(const ModElement& element) {
    if (kKind<Shape>.fits(element)) return kOfShape;
    if (kKind<Icon>.fits(element)) return kOfIcon;
    if (kKind<Svg>.fits(element)) return kOfSvg;
    return kOfStack;
}

void WriteOwn(const ModElement& element, MirrorWriter to, const MirrorFiles& files) {
    if (typeid(element) == typeid(Svg)) {
        to.String(files.entryId);
        to.String(element.Get("src").empty() ? "" : files.folder + UiMarkup::NormalizeLocal(element.Get("src")));
    }
    for (const auto& [name, isNumber] : SentOf(element)) {
        if (!isNumber) to.String(element.Get(name));
        else if (const auto length = SvgSyntax::ParseLength(element.Get(name), false)) to.Put(float(length->value));
        else to.Put(NAN);
    }
}

void ReadOwn(ModElement& element, MirrorReader& from, const MirrorSvgLoader& load) {
    if (typeid(element) == typeid(Svg)) {
        const std::string_view entryId = from.String(), path = from.String();
        static_cast<Svg&>(element).SetDocument(load && UiMarkup::IsLocalFile(path, ".svg") ? load(entryId, path) : nullptr);
    }
    for (const auto& [name, isNumber] : SentOf(element))
        element.Set(name, isNumber ? fmt::to_string(from.Get<float>()) : std::string(from.String()));
}

std::vector<std::string> ChoicesOf(std::string_view joined, int textLength) {
    std::vector<std::string> choices;
    for (std::size_t first = 0; !joined.empty() && first <= joined.size() && choices.size() < kMostChoices;) {
        const std::string_view choice = joined.substr(first, joined.find(kBetweenChoices, first) - first);
        choices.emplace_back(choice.substr(0, engine::ui::ByteAt(choice, textLength)));
        first += choice.size() + 1;
    }
    return choices;
}

}  // namespace

uint8_t KindOf(const Element& element) {
    auto kind = uint8_t(std::size(kKinds) - 1);
    while (!kKinds[kind].fits(element)) kind--;
    return kind;
}

Ptr<Element> MakeKind(uint8_t kind) { return kKinds[kind < std::size(kKinds) ? kind : 0].make(); }

bool HostsChildren(Element& element) {
    return &element.Content() != &element || typeid(element) == typeid(Element) || kKind<Stack>.fits(element) ||
           kKind<GroupBox>.fits(element) || kKind<Box>.fits(element);
}

void WriteValue(const Element& element, MirrorWriter to) {
    if (const auto* shape = dynamic_cast<const Shape*>(&element)) to.Put(float(shape->Value()));
    else if (const auto* dropdown = dynamic_cast<const Dropdown*>(&element)) to.Put(int32_t(dropdown->Index()));
    else if (const auto* flag = dynamic_cast<const Field<bool>*>(&element)) to.Put(flag->Value());
    else if (const auto* whole = dynamic_cast<const Field<int>*>(&element)) to.Put(int32_t(whole->Value()));
    else if (const auto* real = dynamic_cast<const Field<float>*>(&element)) to.Put(real->Value());
    else if (const auto* text = dynamic_cast<const TextField*>(&element)) to.String(text->Value());
}

void ReadValue(Element& element, MirrorReader from, int textLength) {
    if (auto* dropdown = dynamic_cast<Dropdown*>(&element)) {
        if (const auto index = from.Get<uint32_t>(); index < dropdown->Choices().size())
            dropdown->SetQuietly(dropdown->Choices()[index]);
    } else if (kKind<Field<bool>>.fits(element)) SetValue(element, from.Bool(), 0);
    else if (kKind<Field<int>>.fits(element)) SetValue(element, from.Get<int32_t>(), 0);
    else if (kKind<Field<float>>.fits(element) || kKind<Shape>.fits(element)) SetValue(element, from.Get<float>(), 0);
    else if (kKind<TextField>.fits(element)) SetValue(element, from.String(), textLength);
}

void WriteExtra(const Element& element, MirrorWriter to, const MirrorFiles& files) {
    if (const auto* real = dynamic_cast<const Slider*>(&element))
        to.Put(real->Low(), real->High(), int32_t(real->Vertical()));
    else if (const auto* whole = dynamic_cast<const IntegerSlider*>(&element))
        to.Put(whole->Low(), whole->High(), int32_t(whole->Vertical()));
    else if (const auto* bar = dynamic_cast<const ProgressBar*>(&element)) to.Put(bar->Low(), bar->High());
    else if (const auto* dropdown = dynamic_cast<const Dropdown*>(&element))
        to.String(fmt::to_string(fmt::join(dropdown->Choices(), std::string_view(&kBetweenChoices, 1))));
    else if (const auto* text = dynamic_cast<const TextField*>(&element))
        to.Put(text->edit.multiline, text->edit.readOnly, text->password,
               int32_t(text->edit.limit > 0 ? text->edit.limit : -1));
    else if (const auto* view = dynamic_cast<const ScrollView*>(&element)) to.Put(int32_t(view->GetMode()));
    else if (const auto* image = dynamic_cast<const doc::Image*>(&element))
        WriteAsset(to, image->Get()), to.Put(int32_t(image->Fitting())), to.Colour(image->Tint());
    else if (const auto* own = dynamic_cast<const ModElement*>(&element)) WriteOwn(*own, to, files);
}

void ReadExtra(Element& element, MirrorReader from, const MirrorSvgLoader& load, int textLength) {
    const auto real = [&] { return from.Real(kLargestValue); };
    const auto whole = [&] { return std::clamp(from.Get<int32_t>(), -int(kLargestValue), int(kLargestValue)); };
    const auto range = [](auto* field, const auto& next) {
        const auto low = next(), high = next();
        field->SetRange(low, high);
    };
    if (auto* slider = dynamic_cast<Slider*>(&element)) range(slider, real), slider->SetVertical(whole() == 1);
    else if (auto* steps = dynamic_cast<IntegerSlider*>(&element)) range(steps, whole), steps->SetVertical(whole() == 1);
    else if (auto* bar = dynamic_cast<ProgressBar*>(&element)) range(bar, real);
    else if (auto* dropdown = dynamic_cast<Dropdown*>(&element)) dropdown->SetChoices(ChoicesOf(from.String(), textLength));
    else if (auto* view = dynamic_cast<ScrollView*>(&element)) view->SetMode(ScrollMode(std::clamp(whole(), 0, 2)));
    else if (auto* own = dynamic_cast<ModElement*>(&element)) ReadOwn(*own, from, load);
    else if (auto* text = dynamic_cast<TextField*>(&element)) {
        text->edit.multiline = from.Bool(), text->edit.readOnly = from.Bool(), text->password = from.Bool();
        const int limit = whole();
        text->edit.limit = limit > 0 ? std::min(limit, textLength) : textLength;
    } else if (auto* image = dynamic_cast<doc::Image*>(&element)) {
        const Picture picture = ReadAsset(from);
        const auto fit = doc::Image::Fit(std::clamp(whole(), 0, 2));
        image->Set(picture, fit, from.Colour());
    }
}

}  // namespace game

#pragma once

#include "game/scripting/ide/profile.h"

namespace game {

// All that the game documents about its scripts, for a language model to search. Each answer is a text for the model, also
// when there is nothing to tell. Any thread may read it.
class ScriptDocsIndex {
public:
    explicit ScriptDocsIndex(const ScriptingProfile&);

    const std::string& Title() const { return title_; }
    const std::vector<ScriptBundleKind>& Kinds() const { return kinds_; }
    const std::vector<ScriptBundleTemplate>& Templates() const { return templates_; }
    const std::map<std::string, NameList>& Synonyms() const { return synonyms_; }
    bool HasEvents() const { return !events_.empty(); }

    std::string SearchDocs(std::string_view query, int limit) const;
    std::string GetApi(std::string_view name) const;  // "Match" or "Match.Play"
    std::string ListEvents() const;
    std::string ListTemplates(std::string_view kind, const NameList& capabilities) const;  // "": of all kinds
    std::string ReadTemplate(std::string_view name) const;

    // The parts of the guide that fit a request. "": none does.
    std::string GuideFor(std::string_view text, int count, int budget) const;
    // Describes the members that the texts mention
    std::string ApiNotesFor(const std::vector<std::string_view>& texts, int budget) const;
    std::string DocumentedTypes() const;
    bool Documents(std::string_view type) const;

    const ScriptBundleKind* KindOfId(std::string_view id) const;
    const ScriptBundleKind* KindForPath(std::string_view path) const;

private:
    struct Section {
        std::string heading, text;
    };

    std::string title_;
    std::vector<ScriptApiType> types_;
    std::vector<IdeEventDescriptor> events_;
    std::vector<Section> guide_;
    std::vector<ScriptBundleTemplate> templates_;
    std::vector<ScriptBundleKind> kinds_;
    std::map<std::string, NameList> synonyms_;
};

}  // namespace game

// A clang plugin: says which places of a source file, and of the headers it includes, must change for the one spelling.
// Lines, separated by tabs:
//   E file offset class field access kind hidden     a field is named; "hidden": a local of the new name stands before it
//   F file full-class class field access kind        a field is declared
//   B class base, N class member                     for finding clashes
//   O file offset name                               a name that depends on a template's arguments, and is never made
//   T namespace name                                 what stands in a namespace
//   Q file offset length namespace next-name written hidden    a qualifier; "hidden": what has the next name before it
//   U file offset length namespace around            using namespace
//   A file offset length alias namespace around      namespace alias = namespace
#include <clang/AST/ASTConsumer.h>
#include <clang/AST/ASTContext.h>
#include <clang/AST/CXXInheritance.h>
#include <clang/AST/RecursiveASTVisitor.h>
#include <clang/Frontend/CompilerInstance.h>
#include <clang/Frontend/FrontendPluginRegistry.h>
#include <clang/Lex/Lexer.h>

#include <cstdlib>
#include <fstream>
#include <map>
#include <set>
#include <string>

using namespace clang;

namespace {

bool Upper(char c) { return c >= 'A' && c <= 'Z'; }
bool Lower(char c) { return c >= 'a' && c <= 'z'; }

// The new name of a field, but for the line at its end: see names.py.
std::string Core(std::string name) {
    if (name.starts_with("m_") || name.starts_with("s_")) name = name.substr(2);
    while (!name.empty() && name[0] == '_') name = name.substr(1);
    while (!name.empty() && name.back() == '_') name.pop_back();
    size_t caps = 0;
    while (caps < name.size() && (Upper(name[caps]) || (caps && isdigit(name[caps])))) caps++;
    if (caps > 1 && caps < name.size() && Lower(name[caps])) caps--;
    for (size_t i = 0; i < caps; i++) name[i] = tolower(name[i]);
    return name;
}

class Visitor : public RecursiveASTVisitor<Visitor> {
    using Base = RecursiveASTVisitor<Visitor>;

public:
    explicit Visitor(ASTContext& context) : context_(context), sources_(context.getSourceManager()) {}

    bool shouldVisitTemplateInstantiations() const { return true; }
    bool shouldVisitImplicitCode() const { return false; }

    // ---- Places

    struct Place {
        std::string file;
        unsigned offset = 0;
        FileID id;
    };

    bool Find(SourceLocation at, Place& place) {
        if (at.isInvalid()) return false;
        at = sources_.getSpellingLoc(at);
        const auto [id, offset] = sources_.getDecomposedLoc(at);
        auto [found, isNew] = files_.try_emplace(id);
        if (isNew) {
            if (const auto entry = sources_.getFileEntryRefForID(id)) {
                std::string path(entry->getFileEntry().tryGetRealPathName());
                if (path.empty()) path = entry->getName().str();
                if (path.starts_with(root_) && !path.starts_with(root_ + "build/"))
                    found->second = path.substr(root_.size());
            }
        }
        if (found->second.empty()) return false;
        place = {found->second, offset, id};
        return true;
    }
    bool IsOurs(const Decl* decl) {
        Place place;
        return Find(decl->getLocation(), place);
    }
    llvm::StringRef Text(const Place& place) { return sources_.getBufferData(place.id).substr(place.offset); }

    void Line(std::string text) {
        if (said_.insert(text).second) lines_ += text + "\n";
    }
    void Edit(SourceLocation at, const ValueDecl* field, bool hidden) {
        Place place;
        const std::string old = field->getNameAsString();
        if (!Find(at, place) || !Text(place).starts_with(old)) return;
        resolved_.insert(place.file + "\t" + std::to_string(place.offset));
        Line("E\t" + place.file + "\t" + std::to_string(place.offset) + "\t" + Key(field) + "\t" + (hidden ? "hidden" : ""));
    }
    static std::string Key(const ValueDecl* field) {
        const AccessSpecifier access = field->getCanonicalDecl()->getAccess();
        const auto* var = dyn_cast<VarDecl>(field);
        return ClassOf(field) + "\t" + field->getNameAsString() + "\t" +
               (access == AS_private || access == AS_protected ? "own" : "public") + "\t" +
               (field->getCanonicalDecl()->getLocation().isMacroID()      ? "macro"
                : !var                                                    ? "field"
                : var->isConstexpr() || var->getType().isConstQualified() ? "constant"
                                                                          : "static");
    }

    // ---- Names of fields

    static const ValueDecl* AsField(const Decl* decl) {
        if (const auto* field = dyn_cast_or_null<FieldDecl>(decl)) return field->getDeclName().isEmpty() ? nullptr : field;
        if (const auto* var = dyn_cast_or_null<VarDecl>(decl); var && var->isStaticDataMember()) return var;
        if (const auto* var = dyn_cast_or_null<VarTemplateSpecializationDecl>(decl); var && var->isStaticDataMember())
            return var;
        return nullptr;
    }
    static std::string ClassOf(const ValueDecl* field) {
        std::string name;
        if (const auto* record = dyn_cast<CXXRecordDecl>(field->getDeclContext())) name = record->getNameAsString();
        return name;
    }
    // ---- Scopes: which local names hide a field

    void Push() { scopes_.emplace_back(); }
    void Pop() { scopes_.pop_back(); }
    static bool IsScope(const Stmt* s) {
        return isa<CompoundStmt, ForStmt, IfStmt, WhileStmt, CXXForRangeStmt, SwitchStmt, CXXCatchStmt, LambdaExpr,
                   RequiresExpr>(s);
    }
    bool dataTraverseStmtPre(Stmt* s) {
        if (s && IsScope(s)) Push();
        return true;
    }
    bool dataTraverseStmtPost(Stmt* s) {
        if (s && IsScope(s)) Pop();
        return true;
    }
    bool IsLocal(const std::string& name) const {
        for (const auto& scope : scopes_)
            if (scope.contains(name)) return true;
        return false;
    }

    bool TraverseDecl(Decl* decl) {
        if (!decl) return true;
        if (!isa<TranslationUnitDecl>(decl) && decl->getLocation().isValid() && !isa<ParmVarDecl>(decl) &&
            sources_.isInSystemHeader(decl->getLocation()))
            return true;
        const bool scope = isa<FunctionDecl>(decl) || isa<RequiresExprBodyDecl>(decl);
        const bool isContext = isa<NamespaceDecl, CXXRecordDecl>(decl);
        if (scope) Push();
        const DeclContext* const before = around_;
        if (isContext) around_ = cast<DeclContext>(decl);
        else if (const auto* function = dyn_cast<FunctionDecl>(decl); function && isa<CXXMethodDecl>(function))
            around_ = function->getDeclContext();
        const bool goesOn = Base::TraverseDecl(decl);
        around_ = before;
        if (scope) Pop();
        return goesOn;
    }

    // ---- Declarations

    bool VisitVarDecl(VarDecl* var) {
        if (!scopes_.empty() && !var->isStaticDataMember()) scopes_.back().insert(var->getNameAsString());
        if (var->isStaticDataMember()) Declare(var);
        else if (var->getDeclContext()->isNamespace() && !var->isImplicit()) Top(var);
        return true;
    }
    bool VisitBindingDecl(BindingDecl* binding) {
        if (!scopes_.empty()) scopes_.back().insert(binding->getNameAsString());
        return true;
    }
    bool VisitFieldDecl(FieldDecl* field) {
        if (!field->getDeclName().isEmpty()) Declare(field);
        return true;
    }
    void Declare(ValueDecl* field) {
        if (!IsOurs(field)) return;
        if (const auto* record = dyn_cast<CXXRecordDecl>(field->getDeclContext()); record && record->isLambda()) return;
        Edit(field->getLocation(), field, false);
        Place place;
        Find(field->getLocation(), place);
        Line("F\t" + place.file + "\t" + FullClass(field->getDeclContext()) + "\t" + Key(field));
    }
    static std::string FullClass(const DeclContext* context) {
        const auto* record = dyn_cast<CXXRecordDecl>(context);
        return record ? record->getQualifiedNameAsString() : "";
    }
    bool VisitCXXRecordDecl(CXXRecordDecl* record) {
        if (!record->isThisDeclarationADefinition() || record->isLambda() || !IsOurs(record) ||
            isa<ClassTemplateSpecializationDecl>(record))
            return true;
        const std::string name = FullClass(record);
        std::set<const CXXRecordDecl*> seen;
        Bases(record, seen);
        for (const CXXRecordDecl* base : seen)
            if (IsOurs(base)) Line("B\t" + name + "\t" + FullClass(base));
        for (const Decl* member : record->decls())
            if (const auto* named = dyn_cast<NamedDecl>(member);
                named && !named->isImplicit() && !AsField(named) && named->getDeclName().isIdentifier())
                Line("N\t" + name + "\t" + named->getNameAsString());
        return true;
    }
    void Bases(const CXXRecordDecl* record, std::set<const CXXRecordDecl*>& seen) {
        if (!record->hasDefinition()) return;
        for (const CXXBaseSpecifier& base : record->getDefinition()->bases()) {
            const CXXRecordDecl* of = base.getType()->getAsCXXRecordDecl();
            if (!of) {
                if (const auto* t = base.getType()->getAs<TemplateSpecializationType>())
                    if (const auto* d = dyn_cast_or_null<ClassTemplateDecl>(t->getTemplateName().getAsTemplateDecl()))
                        of = d->getTemplatedDecl();
            }
            if (of && seen.insert(of).second) Bases(of, seen);
        }
    }
    // ---- Uses

    void Use(const Decl* to, SourceLocation at, bool implicitThis = false) {
        const ValueDecl* field = AsField(to);
        if (!field || !IsOurs(field)) return;
        if (const auto* record = dyn_cast<CXXRecordDecl>(field->getDeclContext()); record && record->isLambda()) return;
        Edit(at, field, implicitThis && IsLocal(Core(field->getNameAsString())));
    }
    bool VisitMemberExpr(MemberExpr* e) {
        Use(e->getMemberDecl(), e->getMemberLoc(), e->isImplicitAccess());
        return true;
    }
    bool VisitDeclRefExpr(DeclRefExpr* e) {
        Use(e->getDecl(), e->getLocation(), !e->hasQualifier());
        return true;
    }
    bool TraverseConstructorInitializer(CXXCtorInitializer* init) {
        if (init->isAnyMemberInitializer() && init->isWritten()) Use(init->getAnyMember(), init->getMemberLocation());
        return Base::TraverseConstructorInitializer(init);
    }
    bool VisitDesignatedInitExpr(DesignatedInitExpr* e) {
        for (const auto& designator : e->designators())
            if (designator.isFieldDesignator()) {
                if (const FieldDecl* field = designator.getFieldDecl()) Use(field, designator.getFieldLoc());
                else Open(designator.getFieldLoc(), designator.getFieldName()->getName().str());
            }
        return true;
    }
    bool VisitOffsetOfExpr(OffsetOfExpr* e) {
        for (unsigned i = 0; i < e->getNumComponents(); i++)
            if (e->getComponent(i).getKind() == OffsetOfNode::Field)
                Use(e->getComponent(i).getField(), e->getComponent(i).getEndLoc());
        return true;
    }
    bool VisitUsingDecl(UsingDecl* d) {
        for (const UsingShadowDecl* shadow : d->shadows()) Use(shadow->getTargetDecl(), d->getNameInfo().getLoc());
        return true;
    }
    bool VisitLambdaExpr(LambdaExpr* e) {
        if (FunctionTemplateDecl* call = e->getLambdaClass()->getDependentLambdaCallOperator())
            for (FunctionDecl* made : call->specializations()) {
                if (!made->hasBody()) continue;
                Push();
                for (ParmVarDecl* parameter : made->parameters()) scopes_.back().insert(parameter->getNameAsString());
                TraverseStmt(made->getBody());
                Pop();
            }
        return true;
    }

    void Open(SourceLocation at, const std::string& name) {
        Place place;
        if (Find(at, place)) open_[place.file + "\t" + std::to_string(place.offset)] = name;
    }
    bool VisitCXXDependentScopeMemberExpr(CXXDependentScopeMemberExpr* e) {
        Open(e->getMemberLoc(), e->getMember().getAsString());
        return true;
    }
    bool VisitDependentScopeDeclRefExpr(DependentScopeDeclRefExpr* e) {
        Open(e->getLocation(), e->getDeclName().getAsString());
        return true;
    }

    // ---- Namespaces

    static std::string Full(const DeclContext* context) {
        while (context && !context->isNamespace() && !context->isTranslationUnit()) context = context->getParent();
        std::string name;
        for (; context && context->isNamespace(); context = context->getParent()) {
            const auto* space = cast<NamespaceDecl>(context);
            if (space->isAnonymousNamespace()) continue;
            name = space->getNameAsString() + (name.empty() ? "" : "::" + name);
        }
        return name;
    }
    void Top(const NamedDecl* decl) {
        if (!decl->getDeclName().isIdentifier() || decl->getName().empty() || !IsOurs(decl) ||
            decl->isInAnonymousNamespace())
            return;
        const auto* space = dyn_cast<NamespaceDecl>(decl->getDeclContext()->getRedeclContext());
        if (space) Line("T\t" + Full(space) + "\t" + decl->getNameAsString());
    }
    bool VisitTagDecl(TagDecl* d) {
        if (d->getDeclContext()->isNamespace()) Top(d);
        return true;
    }
    bool VisitTypedefNameDecl(TypedefNameDecl* d) {
        if (d->getDeclContext()->isNamespace()) Top(d);
        return true;
    }
    bool VisitFunctionDecl(FunctionDecl* d) {
        if (d->getDeclContext()->isNamespace() && !isa<CXXMethodDecl>(d) && !d->isTemplateInstantiation()) Top(d);
        return true;
    }
    bool VisitNamespaceDecl(NamespaceDecl* d) {
        Top(d);
        return true;
    }
    bool VisitConceptDecl(ConceptDecl* d) {
        Top(d);
        return true;
    }

    static const NamespaceDecl* Space(const NestedNameSpecifier* name, bool* alias = nullptr) {
        if (name->getKind() == NestedNameSpecifier::Namespace) return name->getAsNamespace();
        if (name->getKind() == NestedNameSpecifier::NamespaceAlias) {
            if (alias) *alias = true;
            return name->getAsNamespaceAlias()->getNamespace();
        }
        return nullptr;
    }
    bool TraverseNestedNameSpecifierLoc(NestedNameSpecifierLoc whole) {
        if (!whole) return true;
        NestedNameSpecifierLoc spaces = whole;
        while (spaces && !Space(spaces.getNestedNameSpecifier())) spaces = spaces.getPrefix();
        Place place, end;
        if (spaces && spaces.getNestedNameSpecifier()->getKind() != NestedNameSpecifier::Global &&
            Find(spaces.getBeginLoc(), place) && Find(spaces.getLocalSourceRange().getEnd(), end) && end.id == place.id) {
            const NamespaceDecl* target = Space(spaces.getNestedNameSpecifier());
            if (IsOurs(target)) {
                unsigned length = end.offset + 2 - place.offset;
                llvm::StringRef rest = Text(place).substr(length),
                                next = rest.take_while([](char c) { return isalnum(c) || c == '_'; });
                const std::string written = Text(place).take_front(length).str();
                std::string flags;
                if (IsLocal(next.str())) flags += "local,";
                for (const DeclContext* c = around_; c; c = c->getParent())
                    if (const auto* record = dyn_cast<CXXRecordDecl>(c)) {
                        std::set<const CXXRecordDecl*> seen = {record};
                        Bases(record, seen);
                        for (const CXXRecordDecl* in : seen) {
                            if (!in->hasDefinition()) continue;
                            for (const Decl* member : in->getDefinition()->decls())
                                if (const auto* named = dyn_cast<NamedDecl>(member);
                                    named && !isa<UsingDecl>(named) && named->getDeclName().isIdentifier() &&
                                    named->getName() == next && !named->isImplicit()) {
                                    flags += "member,";
                                    break;
                                }
                        }
                    }
                Line("Q\t" + place.file + "\t" + std::to_string(place.offset) + "\t" + std::to_string(length) + "\t" +
                     Full(target) + "\t" + next.str() + "\t" + written + "\t" + flags);
            }
        }
        for (NestedNameSpecifierLoc part = whole; part; part = part.getPrefix())
            if (const TypeLoc type = part.getNestedNameSpecifier()->getAsType() ? part.getTypeLoc() : TypeLoc())
                TraverseTypeLoc(type);
        return true;
    }
    void Whole(const char* kind, SourceRange range, const std::string& more) {
        Place from, to;
        if (!Find(range.getBegin(), from) || !Find(range.getEnd(), to)) return;
        const size_t length = Text(from).find(';') + 1;
        Line(std::string(kind) + "\t" + from.file + "\t" + std::to_string(from.offset) + "\t" + std::to_string(length) +
             "\t" + more);
    }
    bool VisitUsingDirectiveDecl(UsingDirectiveDecl* d) {
        if (!d->isImplicit() && !d->getNominatedNamespace()->isAnonymousNamespace())
            Whole("U", d->getSourceRange(), Full(d->getNominatedNamespace()) + "\t" + Full(d->getDeclContext()));
        return true;
    }
    bool VisitNamespaceAliasDecl(NamespaceAliasDecl* d) {
        Whole("A", d->getSourceRange(),
              d->getNameAsString() + "\t" + Full(d->getNamespace()) + "\t" + Full(d->getDeclContext()));
        return true;
    }

    void Finish() {
        for (const auto& [place, name] : open_)
            if (!resolved_.contains(place)) Line("O\t" + place + "\t" + name);
        std::ofstream(getenv("SPELL_OUT")) << lines_;
    }

private:
    ASTContext& context_;
    SourceManager& sources_;
    const std::string root_ = getenv("SPELL_ROOT") + std::string("/");
    std::map<FileID, std::string> files_;
    std::vector<std::set<std::string>> scopes_;
    const DeclContext* around_ = nullptr;
    std::set<std::string> said_, resolved_;
    std::map<std::string, std::string> open_;
    std::string lines_;
};

class Consumer : public ASTConsumer {
public:
    bool HandleTopLevelDecl(DeclGroupRef group) override {
        all_.insert(all_.end(), group.begin(), group.end());
        return true;
    }
    void HandleTranslationUnit(ASTContext& context) override {
        if (context.getDiagnostics().hasErrorOccurred()) return;
        Visitor visitor(context);
        std::set<Decl*> seen;
        for (Decl* decl : all_)
            if (isa<TranslationUnitDecl>(decl->getLexicalDeclContext()) && seen.insert(decl).second)
                visitor.TraverseDecl(decl);
        visitor.Finish();
    }

private:
    std::vector<Decl*> all_;
};

class Action : public PluginASTAction {
protected:
    std::unique_ptr<ASTConsumer> CreateASTConsumer(CompilerInstance&, llvm::StringRef) override {
        return std::make_unique<Consumer>();
    }
    bool ParseArgs(const CompilerInstance&, const std::vector<std::string>&) override { return true; }
    ActionType getActionType() override { return AddAfterMainAction; }
};

FrontendPluginRegistry::Add<Action> entry("spell", "one spelling");

}  // namespace

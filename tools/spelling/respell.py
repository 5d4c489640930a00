#!/usr/bin/env python3
"""respell [SOURCE...]: writes the checkout in its one spelling, by what the compiler says of all sources, or of those named."""
import collections, functools, os, re, subprocess, sys
import names, spaces
from analyse import analyse

# Names that would meet others of their kind: files, what stands there, what it becomes.
WORDS = [
    (r"game/scripting/host/vector/|tests/game/scripting/vector_test", r"(?<!engine::)\bVec2\b", "Vec2d"),
    (r"game/scripting/|tests/game/scripting/", r"(?<=StackSlot::)I64\b", "i64"),  # of a union without a name
    (r"game/scripting/vm/cells.h", r"template <CellKind kind>", "template <CellKind K>"),
    (r"game/scripting/vm/cells.h", r"kKind = kind;", "kKind = K;"),
    (r"game/scripting/vm/cells.h", r"Cell\(kind, type\)", "Cell(K, type)"),
    (r"game/scripting/(vm/host_type|library/library)", r"\bTypeParameter\(", "TypeParameterAt("),
]

# Pages and comments that speak of the old names.
PAGES = [
    ("game/framework/README.md",
     "Classes stand in `VYRFramework` and `VYRGames`, because stored data knows them by these names. "
     "Code in `game` sees them without a prefix (`names.h`); only a forward declaration must name the right one.",
     "Stored data knows some classes by names such as `VYRFramework.LanguageConfig`. "
     "They stand in their `Describe` alone; in C++ all are in `game`."),
    ("game/framework/scene/check_argument.h", "(m_glassRenderer,", "(glassRenderer,"),
    ("game/replay/music/music_player.h", "for each of _sfx", "for each of sfx_"),
    ("game/screens/garage/garage_screen.h", "as _tiers", "as tiers_"),
    ("game/levels/objects/colliders.h", "as m_colliders.", "as colliders."),
    ("game/editor/inspector/attributes.h", "&Banner::m_text", "&Banner::text"),
    ("game/scripting/library/formatting.h", "VYRFramework::FormatNumber", "FormatNumber"),
]

GONE = "\x01"  # stands for what is cut out, so that a line with nothing else can go as a whole
edits = collections.defaultdict(dict)  # file -> (offset, length) -> new text
problems = []

def main():
    lines, errors = analyse(sys.argv[1:])
    for source, error in errors.items(): print(f"{source} does not compile:\n{error[:600]}")
    if errors: return "Nothing was changed."
    facts = collections.defaultdict(list)  # by the letters that spell.cpp explains
    for line in sorted(lines):
        letter, *fact = line.split("\t")
        facts[letter].append(fact)

    files = subprocess.check_output(["git", "ls-files", "*.h", "*.cpp"], text=True).split()
    rename_fields(facts)
    find_clashes(facts)
    move_statements(facts)
    move_qualifiers(facts)
    for file in files: move_blocks(file)
    write(files)
    print(*sorted(problems), sep="\n")

# ---- Files. Each byte is read as one character, because the compiler counts bytes.

@functools.cache
def text(file):
    with open(file, encoding="latin-1", newline="") as f: return f.read()

def save(file, new):
    with open(file, "w", encoding="latin-1", newline="") as f: f.write(new)

def where(file, offset): return f"{file}:{text(file).count(chr(10), 0, offset) + 1}"

def mask(code):
    """The code with comments, strings and characters blanked, at the same length."""
    pattern = r'//[^\n]*|/\*.*?\*/|(?<!\w)(?:u8|[uUL])?R"([^(\s]*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|(?<![0-9a-fA-F])\'(?:\\.|[^\'\\\n])+\''
    return re.sub(pattern, lambda m: re.sub(r"[^\n]", " ", m[0]), code, flags=re.S)

def edit(file, offset, length, to):
    known = edits[file].setdefault((offset, length), to)
    if to.endswith(known): edits[file][offset, length] = to  # one source needs `this->`, another does not
    elif not known.endswith(to): problems.append(f"two names at {where(file, offset)}: {known} {to}")

# ---- Fields

def rename_fields(facts):
    for file, offset, cls, old, access, kind, hidden in facts["E"]:
        to = names.field(cls, old, access, kind)
        if hidden and to != old and access == "public": to = ("this->" if kind == "field" else cls + "::") + to
        edit(file, int(offset), len(old), to)

    # What depends on a template's arguments, and is never made: by its name alone, if that can only be one field.
    fields, others = collections.defaultdict(set), {member for _, member in facts["N"]}
    for _, _, cls, old, access, kind in facts["F"]: fields[old].add(names.field(cls, old, access, kind))
    known = {(file, offset) for file in edits for offset, _ in edits[file]}
    for file, offset, name in facts["O"]:
        offset = int(offset)
        if not file.startswith(("game/", "tests/")) or (file, offset) in known or name not in fields or name in others: continue
        if len(fields[name]) == 1: edit(file, offset, len(name), *fields[name])
        elif name not in fields[name]: problems.append(f"which one? {where(file, offset)}: {name} {fields[name]}")

def find_clashes(facts):
    """Fields whose new name already means something else in their class or in a base."""
    members, bases = collections.defaultdict(lambda: collections.defaultdict(set)), collections.defaultdict(set)
    for cls, base in facts["B"]: bases[cls].add(base)
    for cls, member in facts["N"]: members[cls][member].add((member, "function"))
    for _, full, cls, old, access, kind in facts["F"]: members[full][names.field(cls, old, access, kind)].add((old, access))
    for cls in list(members):
        for now, who in members[cls].items():
            if len({old for old, _ in who}) > 1: problems.append(f"clash in {cls}: {now} is {sorted(old for old, _ in who)}")
            for base in bases[cls] & members.keys():
                for old, access in who:
                    for other, theirs in members[base].get(now, ()):
                        if access != "function" and theirs != "own" and other != old:
                            problems.append(f"clash: {cls}::{old} and {base}::{other} are both {now}")

# ---- Namespaces

def is_game(space): return space.split("::")[0] == "game"

def is_needless(alias, to): return to in ("game", "game::scripting") or to.split("::")[-1] == alias

def relative(target, around):
    """How to name a namespace from inside another; empty: not at all."""
    if not around: return target + "::"
    if (around + "::").startswith(target + "::"): return ""
    t, a = target.split("::"), around.split("::")
    shared = len(os.path.commonprefix([t, a]))
    return "::".join(t[shared:]) + "::"

@functools.cache
def blocks(file):
    """The file's namespaces: full name, that of the one around, the match of the opening, the offset of the end."""
    found, stack = [], []
    for m in re.finditer(r"\b(?:inline )?namespace\s*([\w:]*)\s*\{|[{}]", mask(text(file))):
        if m[0] == "{": stack.append(None)
        elif m[0] != "}":
            around = next((block[0] for block in reversed(stack) if block), "")
            stack.append(("::".join(filter(None, (around, m[1]))), around, m))
        elif not stack: problems.append(f"unbalanced: {where(file, m.start())}")
        elif block := stack.pop(): found.append((*block, m.start()))
    return found

def move_blocks(file):
    for full, around, opening, end in blocks(file):
        if not opening[1]: continue
        to, inside = spaces.new(full), spaces.new(around)
        name = relative(to, inside)
        if is_game(to) and not to.startswith(inside): problems.append(f"{file}: {full} cannot stand in {around}")
        if not name:  # dissolves in the one around it
            edit(file, opening.start(), len(opening[0]), GONE)
            edit(file, end, 1, GONE)
        elif name[:-2] != opening[1]: edit(file, opening.start(1), len(opening[1]), name[:-2])

def move_statements(facts):
    """`using namespace` and `namespace short = long`."""
    for file, offset, length, target, around in facts["U"]:
        to = spaces.new(target)
        if not is_game(to): continue
        name = relative(to, spaces.new(around))
        edit(file, int(offset), int(length), f"using namespace {name[:-2]};" if name else GONE)
    for file, offset, length, alias, target, around in facts["A"]:
        to = spaces.new(target)
        if not is_game(to): continue
        edit(file, int(offset), int(length), GONE if is_needless(alias, to) else f"namespace {alias} = {relative(to, spaces.new(around))[:-2]};")

def move_qualifiers(facts):
    engine = {name for space, name in facts["T"] if space.split("::")[0] == "engine"}
    opened = collections.defaultdict(list)  # file -> offsets from which the game's names are open at its top
    for file, offset, _, target, around in facts["U"]:
        if not around and spaces.new(target) == "game": opened[file].append(int(offset))
    aliases = {(file, alias) for file, _, _, alias, target, _ in facts["A"] if not is_needless(alias, spaces.new(target))}
    needless = collections.defaultdict(set)  # start of a `using` -> offsets of what it names though all know it

    for file, offset, length, target, following, written, hidden in facts["Q"]:
        to, offset, length = spaces.new(target), int(offset), int(length)
        if not is_game(to) or (file, written.rstrip(":")) in aliases: continue
        around = max(((m.end(), full) for full, _, m, end in blocks(file) if m.end() <= offset < end), default=(0, ""))[1]
        inside = spaces.new(around)
        if not is_game(inside) and following not in engine and any(at < offset for at in opened[file]): inside = "game"
        name = relative(to, inside if is_game(inside) else "")
        if not name and hidden: name = to.split("::")[-1] + "::"

        before, after = text(file)[max(0, offset - 200):offset], text(file)[offset + length:][:80]
        if listed := re.search(r"\busing ((?:typename )?[\w:]+, *\s*)*$", before):  # using VYRFramework::Bug, VYRFramework::Log;
            if not name:
                needless[file, offset - len(listed[0])].add(offset)
                continue
        same = re.search(r"\busing (\w+) = $", before)  # using Bug = VYRFramework::Bug;
        if same and same[1] == following and after.startswith(following + ";") and to == spaces.new(around) and "member" not in hidden:
            edit(file, offset - len(same[0]), length + len(same[0]) + len(following) + 1, GONE)
        else: edit(file, offset, length, name)

    for (file, at), known in needless.items():
        statement = text(file)[at:text(file).index(";", at) + 1]
        kept = [part[0] for part in re.finditer(r"[\w:]+", statement[6:]) if at + 6 + part.start() not in known]
        for place in [place for place in edits[file] if at <= place[0] < at + len(statement)]: del edits[file][place]
        edit(file, at, len(statement), f"using {', '.join(kept)};" if kept else GONE)

# ---- Writing

def write(files):
    texts = {file: text(file) for file in files}
    for file in edits:
        if (new := edited(file)) != text(file): texts[file] = finished(file, new)
    for file in [f for f in edits if f.endswith("names.h") and not re.search(r"(?m)^[^#\n]*\w", mask(texts[f]))]:
        subprocess.check_call(["git", "rm", "-q", file])  # it only opened namespaces to each other
        del texts[file]
        for user in texts: texts[user] = texts[user].replace(f'#include "{file}"\n', "")
    for file, new in texts.items():
        if new != text(file): save(file, new)
    for file, old, to in PAGES:
        if os.path.exists(file): save(file, open(file, encoding="latin-1", newline="").read().replace(old, to))

def edited(file):
    old, out, at = text(file), [], 0
    for (offset, length), to in sorted(edits[file].items()):
        if offset + length <= at: continue  # inside a statement that has gone
        if offset < at:
            problems.append(f"overlap at {where(file, offset)}: {to!r}")
            continue
        out += [old[at:offset], to]
        at = offset + length
    return re.sub(r"(?m)^[ \t]*(\x01[ \t]*)+(//[^\n]*)?\n", "", "".join(out) + old[at:]).replace(GONE, "")

def finished(file, code):
    code = re.sub(r"(?m)^namespace [\w:]+ \{\s*\}.*\n", "", code)
    code = replace_leftovers(code)
    for pattern, old, to in WORDS:
        if re.match(pattern, file): code = re.sub(old, to, code)
    return join_blocks(code)

def replace_leftovers(code):
    """Old names that the compiler has said nothing of, such as those in macros."""
    roots = "VYRFramework|VYRGames|KRB|KRBRacingLine|MultiplayerFusion|VehicleState"
    for m in reversed(list(re.finditer(rf"(?<![\w:])((?:{roots})(?:::\w+)*?)::(?=\w+\b(?!::)|\*)", mask(code)))):
        space, rest = m[1], ""
        while space and space not in spaces.GAME + spaces.SCRIPTING:
            space, _, last = space.rpartition("::")
            rest = last + "::" + rest
        if space: code = code[:m.start()] + spaces.new(space) + "::" + rest + code[m.end():]
    return code

def join_blocks(code):
    """Makes one of neighbouring blocks of the same namespace."""
    clean, stack, cuts, last = mask(code), [], [], None
    for m in re.finditer(r"^namespace ([\w:]+) \{|[{}]", clean, re.M):
        if m[0] == "}":
            if not stack: return code
            name = stack.pop()
            if not stack: last = (name, m.start(), m.end())
            continue
        if not stack and last and last[0] == m[1] and not clean[last[2]:m.start()].strip() and \
                not re.search(r"//(?! namespace)", code[last[2]:m.start()]):
            cuts.append((last[1], m.end()))
        if not stack: last = None
        stack.append(m[1])
    for start, end in reversed(cuts): code = code[:start].rstrip("\n") + "\n" + code[end:]
    return code

if __name__ == "__main__": sys.exit(main())

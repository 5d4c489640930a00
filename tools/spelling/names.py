"""What a field is called from now on."""
import os, re
KEYWORDS = set("""default class operator namespace switch new delete public private this enum struct long float bool double int short
char static const for if else while do return break continue case auto template typename using union void signed unsigned register
explicit export extern false true friend goto inline mutable protected try catch throw typedef virtual volatile and or not xor
requires concept linux unix""".split())
OWN = {}
for line in open(os.path.dirname(os.path.abspath(__file__)) + "/fields.txt"):
    if line.strip() and line[0] != "#":
        a, b = line.split()
        OWN[a] = b

def core(name):
    if re.match(r"[ms]_\w", name): name = name[2:]
    name = name.strip("_")
    parts = re.split(r"_(?=[A-Za-z])", name)
    if len(parts) > 1: parts = [p[0].upper() + (p[1:].lower() if p.isupper() else p[1:]) if i else p for i, p in enumerate(parts)]
    name = "".join(parts)
    caps = len(re.match(r"[A-Z][A-Z0-9]*|", name)[0])
    if caps > 1 and caps < len(name) and name[caps].islower(): caps -= 1
    return name[:caps].lower() + name[caps:]

def field(cls, old, access, kind):
    """access: own or public; kind: field, static, constant, macro"""
    if f"{cls}::{old}" in OWN: return OWN[f"{cls}::{old}"]
    if kind == "macro": return old
    if kind == "constant" and re.match(r"k?[A-Z]", old): return old
    to = core(old)
    if not to: return old
    if access == "own": return to + "_"
    return old if to in KEYWORDS else to

"""Runs the plugin over the project's sources, and keeps what it said of each for as long as the files that were read stay."""
import concurrent.futures, functools, hashlib, json, os, re, subprocess

WORK = os.path.abspath("build/spelling")
PLUGIN = f"{WORK}/spell.so"

@functools.cache
def digest(path):
    with open(path, "rb") as file: return hashlib.md5(file.read()).hexdigest()

def kept(path):
    """What was said of a source, unless a file that it read has changed since."""
    if not os.path.exists(path): return None
    with open(path) as file:
        read = json.loads(file.readline())
        return file.read() if all(os.path.exists(f) and digest(f) == then for f, then in read.items()) else None

def ask(source, entry):
    """Gives the plugin's lines, or None and the compiler's errors."""
    keep = f"{WORK}/{source.replace('/', '+')}"
    if (lines := kept(keep)) is not None: return lines, ""
    said, listed = keep + ".said", keep + ".read"
    command = re.sub(r" -o \S+ -c ", f" -fsyntax-only -MMD -MF {listed} -MT x ", entry["command"])
    run = subprocess.run(f"{command} -fplugin={PLUGIN} -Wno-everything", shell=True, cwd=entry["directory"], capture_output=True,
                         text=True, env={**os.environ, "SPELL_ROOT": os.getcwd(), "SPELL_OUT": said})
    if run.returncode: return None, run.stderr
    read = {PLUGIN: digest(PLUGIN)}
    for path in open(listed).read().replace("\\\n", " ").split()[1:]:
        path = os.path.relpath(os.path.join(entry["directory"], path))
        if not path.startswith(("../", "build/")): read[path] = digest(path)
    lines = open(said).read()
    with open(keep + ".new", "w") as file: file.write(json.dumps(read) + "\n" + lines)
    os.rename(keep + ".new", keep)
    os.remove(said)
    os.remove(listed)
    return lines, ""

def analyse(only):
    """Gives the lines of all sources, or of those named, and the errors of those that do not compile."""
    entries = {os.path.relpath(e["file"]): e for e in json.load(open("build/release/compile_commands.json"))}
    sources = only or [source for source in entries if not source.startswith("build/")]
    lines, errors = set(), {}
    with concurrent.futures.ThreadPoolExecutor(len(os.sched_getaffinity(0))) as pool:
        for source, (said, error) in zip(sources, pool.map(lambda source: ask(source, entries[source]), sources)):
            if said is None: errors[source] = error
            else: lines.update(said.splitlines())
    return lines, errors

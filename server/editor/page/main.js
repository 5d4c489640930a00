import { assistantPanel } from './assistant.js'
import { LEFT, connection, file, get, isHosted, pair, post, tell, wasPaired } from './api.js'
import { dialog, el, icon, toast } from './dom.js'
import { designer } from './design.js'
import { checkNow, goTo, insert, makeState, makeView, undoLast } from './editor.js'
import { entries, entryOf, folderOf, keyOf, level, levelPanel, loadLevel, pathOf, welcome } from './level.js'
import { letters } from './letters.js'
import { propertiesPanel } from './properties.js'
import { helpPanel, reference } from './reference.js'

const app = document.getElementById('app')

// ---- Pairing

function showPairing(message = '') {
    const input = el('input', { placeholder: 'CODE', autocomplete: 'off', spellcheck: false, maxLength: 12, 'aria-label': 'Code' })
    const submit = async event => {
        event?.preventDefault()
        try {
            await pair(input.value.trim().toUpperCase())
            await start()
        } catch (error) {
            showPairing(error.message)
        }
    }
    app.className = 'pairing'
    app.replaceChildren(el('form.sheet', { onsubmit: submit }, el('h1', 'Script editor'),
        el('p', 'Open a level in the game\'s level editor, and choose MODES, GAME MODE, USE A READY-MADE ONE, START FROM NOTHING; then, at the end of the panel, ADVANCED (CODE)... and EDIT THE CODE. Then type the code that the game shows.'),
        input, el('button.primary', { type: 'submit' }, 'Pair'), el('p.trouble', message),
        letters.any() && el('p.muted', 'What you typed before is kept in this browser.')))
    input.focus()
}
connection.addEventListener('unpaired', () => app.className !== 'pairing' && showPairing(wasPaired() ? 'The game is not paired with this page any more. Your text is kept here.' : ''))

// ---- The main view

// The open files, by path: { key, state, text, saved, base, problems }. `saved` is the game's present text, `base` the one
// from which the author started to type.
const files = new Map()
let active = null, run = { state: 'editor' }, latest = 0, polling, wasApplied = false

const view = makeView()
const sidebar = el('aside.level'), tabs = el('nav.tabs.files', { role: 'tablist' }), main = el('div.center'), problems = el('div.list')
const consoleLines = el('div.list.console'), controls = el('div.controls'), status = el('span.status', { role: 'status' })
const properties = propertiesPanel()
const help = helpPanel(text => files.has(active) && active.endsWith('.cs') ? insert(view, text) : toast('Open a script first.'))

const unsaved = path => files.has(path) && files.get(path).text !== files.get(path).saved

const actions = {
    describe: () => { assistantTab.click(); assistant.begin() },
    open: path => open(path).catch(error => toast(error.message, 'error')),
    refresh,
    created: async path => {
        await loadLevel().catch(() => {})
        refresh()
        if (path) actions.open(path)
    },
    moved: async (entry, path) => {
        await loadLevel().catch(() => {})
        const from = entry.path, fromFolder = folderOf(entry), toFolder = path.replace(/\.cs$/i, '/')
        for (const old of [...files.keys()]) {
            if (old !== from && !old.startsWith(fromFolder)) continue
            const now = old === from ? path : toFolder + old.slice(fromFolder.length)
            files.delete(old)
            if (active === old) active = null, await open(now)
        }
    },
    renameFile: async (path, newPath) => {
        if (unsaved(path) && !await save(path)) return
        await file.rename(path, newPath)
        const wasActive = active === path
        close(path)
        if (wasActive) await open(newPath)
    },
    removeFile: async path => {
        await file.remove(path)
        if (files.has(path)) letters.drop(files.get(path).key), files.get(path).saved = files.get(path).text, close(path)
    },
    removed: entry => [...files.keys()].filter(path => path === entry.path || path.startsWith(folderOf(entry))).forEach(close),
}

const assistant = assistantPanel({
    textOf: path => files.get(path)?.text,
    errorsOf: path => files.get(path)?.problems.filter(each => each.severity === 'error') ?? [],
    put: async (path, text) => {
        if (files.has(path)) await open(path)
        return put(path, text)
    },
}, actions)

// Replaces the text of an open file. Ctrl+Z undoes it.
function replace(path, text) {
    const opened = files.get(path)
    if (path === active) view.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: text } })
    else opened.state = opened.state.update({ changes: { from: 0, to: opened.state.doc.length, insert: text } }).state, opened.text = text
}

async function put(path, text) {
    if (!files.has(path)) return file.write(path, text)
    replace(path, text)
    return save(path)
}

const design = designer({
    textOf: path => files.get(path)?.text ?? '',
    // Opens the file in a tab, where changes can be undone. A missing file counts as empty.
    read: path => load(path).then(opened => opened.text, error => {
        if (error.status !== 404) throw error
        return ''
    }),
    typed: folder => Object.fromEntries([...files].filter(([path]) => path.startsWith(folder)).map(([path, opened]) => [path, opened.text])),
    put,
    undo: () => undoLast(view) && save(),
    arrange: () => command('arrange-ui'),
    openScript: (...place) => open(...place).catch(error => toast(error.message, 'error')),
})

// Documents of the user interface are shown either as a picture or as text.
let asText = false
function showFile(path) {
    const hasDesign = /\.uxml$/i.test(path) && level.layout.ui?.render && entryOf(path)
    main.classList.toggle('split', Boolean(hasDesign))
    if (!hasDesign) return main.replaceChildren(view.dom)
    const side = (name, text) => el('button', { className: asText === text ? 'on' : '', onclick: () => { asText = text; showFile(path) } }, name)
    main.replaceChildren(el('nav.tabs.sides', side('Design', false), side('Code', true)), asText ? view.dom : design)
    if (!asText) design.show(path)
}

async function load(path) {
    const saved = files.has(path) ? '' : await file.read(path)
    if (files.has(path)) return files.get(path)
    const key = keyOf(path), kept = letters.of(key)
    const text = kept && kept.text !== saved ? kept.text : saved
    if (kept && kept.text === saved) letters.drop(key)
    else if (kept && kept.saved !== saved) toast('This file has changed in the game meanwhile. You see your own text.')
    const opened = { key, text, saved, base: text === saved ? saved : kept.saved, problems: [] }
    opened.state = makeState(path, text, {
        onChange: now => {
            opened.text = now
            if (now === opened.saved) letters.drop(key), opened.base = now
            else letters.keep(key, now, opened.base)
            drawTabs()
        },
        onSave: () => save(path),
        onTest: test,
        onProblems: found => { opened.problems = found; drawProblems(); assistant.show(active) },
    })
    files.set(path, opened)
    drawTabs()
    return opened
}

// Opens files with text that was typed but never saved, in this page or in one that was closed. Only files that have just
// appeared are opened, so a file that the author closes stays closed.
let known = new Set()
async function openUnsaved() {
    const paths = entries().flatMap(entry => [entry.path, ...entry.files.map(name => folderOf(entry) + name)])
    const typed = paths.filter(path => !known.has(keyOf(path)) && !files.has(path) && letters.of(keyOf(path)))
    known = new Set(paths.map(keyOf))
    for (const path of typed) {
        await load(path).catch(() => {})
        if (files.has(path) && !unsaved(path)) files.delete(path)
    }
    drawTabs()
    const [first] = typed.filter(unsaved)
    if (!first) return
    toast('What you typed last is here again. Save it to have it in the game.')
    if (!active) await actions.open(first)
}

async function open(path, line, column) {
    await load(path)
    if (files.has(active)) files.get(active).state = view.state
    active = path
    view.setState(files.get(path).state)
    if (line) asText = true
    showFile(path)
    refresh()
    drawProblems()
    properties.show(path)
    if (line) goTo(view, line, column)
    else if (view.dom.isConnected) view.focus()
}

function close(path) {
    if (unsaved(path)) toast('What you typed there is kept in this browser.')
    files.delete(path)
    if (active !== path) return drawTabs()
    active = null
    const next = [...files.keys()].pop()
    if (next) actions.open(next)
    else main.replaceChildren(welcome(actions)), refresh(), drawProblems(), properties.show(null)
}

// Scripts may have got other names in the game. Their files stay open, with what was typed; saved under the old name, a text
// would belong to no script.
async function followNames() {
    for (const [path, opened] of [...files]) {
        const now = pathOf(opened.key)
        if (!now || now === path) continue
        const moved = await load(now).catch(() => null)
        if (!moved) continue  // the game moves files a moment later
        moved.wanted = opened.wanted
        files.delete(path)
        if (active === path) active = null, await open(now)
    }
}

// Closes the files of the last level after another one was opened, which may have files with the same paths.
const closeOthers = () => [...files].forEach(([path, opened]) => entryOf(path) && keyOf(path) !== opened.key && close(path))

// Whether the text may be saved. The file may have changed since the author started to type: by another page, an update, or
// an undo in the game. Then the author decides.
async function mayReplace(path, opened, now) {
    if ([opened.base, opened.sent, opened.text].includes(now)) return true
    const keepsOwn = await dialog('Two versions', close => [
        el('p', `${path.split('/').pop()} has changed in the game since you began to type. Which text shall it have?`),
        el('footer', el('button', { onclick: () => close(false) }, 'The game\'s'), el('button.danger', { onclick: () => close(true) }, 'Mine'))])
    if (keepsOwn === false) {
        opened.saved = opened.base = now
        replace(path, now)
        letters.drop(opened.key)
        drawTabs()
        toast('You have the game\'s text now. Ctrl+Z brings yours back.')
    }
    return keepsOwn === true
}

async function save(path = active) {
    const opened = files.get(path)
    if (!opened) return true
    try {
        const now = await file.read(path).catch(error => {
            if (error.status !== 404) throw error
            return null
        })
        if (now === null) {
            await loadLevel().then(followNames, () => {})
            if (files.get(path) !== opened) return save(pathOf(opened.key))
        }
        // A file that was removed is created again.
        if (!await mayReplace(path, opened, now ?? opened.base)) return false
        const text = opened.sent = opened.text
        // The game removes what it can't show from SVG pictures.
        const { content = text, removed = [] } = await file.write(path, text)
        opened.saved = opened.base = content
        opened.wanted = false
        if (opened.text === text) letters.drop(opened.key)
        if (opened.text === text && content !== text) replace(path, content)
        if (removed.length) toast(`Saved without what the game can't show: ${removed[0]}${removed.length > 1 ? `, and ${removed.length - 1} more` : ''}.`)
        drawTabs()
        setTimeout(() => properties.show(active), 700)  // the game notices changed files only twice a second
        return true
    } catch (error) {
        opened.wanted = [0, LEFT, 502].includes(error.status)
        const isKept = opened.wanted && error.status !== LEFT
        toast(isKept ? 'The game can\'t be reached. Your text is kept here, and saved when it is back.' : error.message, error.status === LEFT ? 'info' : 'error')
        // With this status the game has the text, but couldn't write it to its disk. So it can be tested.
        return error.status === 507
    }
}

const command = async (id, more = {}) => {
    try {
        const answer = await tell('/api/command', { id, ...more })
        if (answer.text) toast(answer.text)
    } catch (error) {
        toast(error.message, 'error')
    }
    poll()
}

async function test() {
    for (const path of files.keys()) if (unsaved(path) && !await save(path)) return
    const entry = entryOf(active) ?? entries().find(each => each.plays)
    if (!entry) return toast('Make a game mode first.', 'error')
    await command('test-mode', { file: entry.path })
}

// ---- Drawing the page

function drawTabs() {
    tabs.replaceChildren(...[...files.keys()].map(path => {
        const entry = entryOf(path), name = path === entry?.path ? entry.name : path.split('/').pop()
        return el('div.tab', { className: `tab ${path === active ? 'on' : ''} ${unsaved(path) ? 'unsaved' : ''}`, role: 'tab', title: path },
            el('button', { onclick: () => actions.open(path) }, name),
            el('button.plain', { title: `Close ${name}`, onclick: () => close(path) }, icon('x')))
    }))
    saveButton.disabled = !unsaved(active)
}

// The errors of each running script, by path. They come from the game's console.
const failures = new Map()
const ADVICE = [
    [/(instruction|wall-clock) budget|call depth|busy for too long/, 'It never came to an end, or took far too long. Look for a loop or a call that goes on for ever, and spread long work over several calls of OnTick.'],
    [/allocation|stack limit/, 'It made too much at once. Look for a list or a text that grows without end.'],
    [/^turned off for this run|^stopped after/, 'The script is switched off until you mend and save it, or start the test again.'],
]

function noteFailure(message) {
    const [, path, line, text] = /^(Level\/M\w+\/[^:(]+)(?:\((\d+)\))?: (.*)/s.exec(message) ?? []
    if (!path) return
    const known = failures.get(path) ?? []
    if (known.some(each => each.message === text && each.line === line)) return
    failures.set(path, [...known, { severity: 'error', line, column: 1, message: text, advice: ADVICE.find(([about]) => about.test(text))?.[1] }].slice(-5))
    drawProblems()
}

function drawProblems() {
    const found = [...files.get(active)?.problems ?? [], ...failures.get(active) ?? []]
    problems.replaceChildren(...found.map(each => el('button', { className: each.severity, onclick: () => each.line && goTo(view, Number(each.line), each.column) },
        icon('alert'), each.line && el('b', `Line ${each.line}`), el('span', each.message, each.advice && el('p.muted', each.advice)))))
    if (!found.length) problems.append(el('p.muted', active ? 'No problems.' : ''))
    problemsTab.dataset.count = found.filter(each => each.severity === 'error').length || ''
}

const RUN_TEXTS = { editor: 'Editing', stopped: 'Editing', starting: 'Starting', playing: 'Testing', paused: 'Paused', results: 'Results' }

const isTesting = state => !['editor', 'stopped'].includes(state.state)

function drawControls() {
    const testing = isTesting(run)
    const shows = { start: !testing, pause: ['starting', 'playing'].includes(run.state), resume: run.state === 'paused', stop: testing, restart: testing }
    controls.replaceChildren(...level.layout.actions.filter(action => shows[action.slot] ?? true).map(action => el('button', {
        className: action.primary ? 'primary' : '', title: action.slot === 'start' ? 'Play it in the game (Ctrl+Enter)' : action.label,
        onclick: () => action.slot === 'start' ? test() : command(action.command),
    }, icon(action.icon), action.label)))
    status.className = `status ${connection.alive ? run.state : 'lost'}`
    status.textContent = connection.alive ? RUN_TEXTS[run.state] + (run.entry ? `: ${run.entry}` : '') : 'The game can\'t be reached. Everything you type is kept.'
}

function refresh() {
    sidebar.replaceChildren(...[levelPanel(active, actions)].flat())
    assistant.show(active)
    drawTabs()
    drawControls()
}

function addLine({ time, level: kind, message }) {
    const place = /(Level\/M\w+\/[^\s(]+)\((\d+)\)/.exec(message)
    const [first, ...more] = message.split('\n')
    const line = el(place ? 'button' : 'div', { className: kind }, el('time', time),
        more.length > 3 ? el('details', el('summary', first), more.join('\n')) : message)
    if (kind === 'warning' || kind === 'error') noteFailure(message)
    if (place) line.onclick = () => open(place[1], Number(place[2])).catch(() => {})
    const atEnd = consoleLines.scrollTop + consoleLines.clientHeight >= consoleLines.scrollHeight - 20
    consoleLines.append(line)
    while (consoleLines.children.length > 500) consoleLines.firstChild.remove()
    if (atEnd) consoleLines.scrollTop = consoleLines.scrollHeight
}

// A warning when the game can't read or write files. Nothing that was typed is lost, but the player may have to look after
// the disk.
const filesWarning = el('p.trouble.files-warning', { role: 'status', hidden: true })
function warnOfFiles({ unread, unsaved } = {}) {
    const text = unsaved ? `The game can't save your files. What you type is kept in this browser. ${unsaved}`
        : unread ? `Scripts that you kept earlier can't be read now. What you write is saved beside them. ${unread}` : ''
    if (filesWarning.textContent !== text) filesWarning.replaceChildren(...text ? [icon('alert'), el('span', text)] : [])
    filesWarning.hidden = !text
}

// A field for single statements, which run without a script.
const statement = el('input', { placeholder: 'Try it: Trucks.Speed(Trucks.Player)', 'aria-label': 'A statement to try', autocomplete: 'off', spellcheck: false })
async function tryStatement(event) {
    event.preventDefault()
    const text = statement.value.trim()
    if (!text) return
    addLine({ time: '>', level: 'log', message: text })
    const answer = await post('/api/run', { text: text.endsWith(';') ? text : `${text};` }).catch(error => ({ error: error.message }))
    const trouble = answer.error ?? answer.diagnostics?.map(each => each.message).join('\n')
    addLine({ time: '=', level: trouble ? 'error' : 'log', message: trouble ?? answer.result })
    statement.select()
}
const consolePanel = el('div.lower-page', consoleLines, el('form.try', { onsubmit: tryStatement }, statement))

// ---- Asking the game for news

async function poll() {
    clearTimeout(polling)
    try {
        const news = await get(`/api/logs?since=${latest}`)
        if (news.latest < latest) latest = 0  // the game was started again, so its log begins from the start
        latest = news.latest
        if (isTesting(news.state) && !isTesting(run) || news.state.applied?.seq !== run.applied?.seq) failures.clear(), drawProblems()
        news.logs.forEach(addLine)
        warnOfFiles(news.files)
        await take(news.state)
    } catch { /* the line above says so */ }
    if (app.className !== 'pairing') polling = setTimeout(poll, 1000)
}

async function take(state) {
    const before = run
    run = state
    design.take(state)
    const isApplied = state.applied && state.applied.seq !== before.applied?.seq && before.seq !== undefined
    if (isApplied) toast(state.applied.ok ? 'Your changes are in the game.' : state.applied.message, state.applied.ok ? 'info' : 'error')
    if (state.level !== before.level) {
        await loadLevel()
        await followNames()
        closeOthers()
        refresh()
        await readAnew()
        await openUnsaved()
        properties.show(active)
    } else {
        if (state.state !== before.state || state.entry !== before.entry) drawControls()
        await followNames()
        // Files are read after a change that was applied, and once more when it is undone: if it is applied again at once,
        // the state looks unchanged.
        if (isApplied || wasApplied) await readAnew()
    }
    wasApplied = isApplied
}

// Reads all open files again, since the game may have changed them.
async function readAnew() {
    for (const [path, opened] of [...files]) {
        const before = opened.saved, saved = await file.read(path).catch(() => null)
        if (saved === null || saved === before || opened.saved !== before || files.get(path) !== opened) continue
        const isOwn = unsaved(path)
        opened.saved = saved
        if (!isOwn) opened.base = saved, replace(path, saved), design.redraw()
    }
}

connection.addEventListener('change', async () => {
    if (level.layout) drawControls()
    if (!connection.alive) return
    if (files.size) await loadLevel().then(followNames).then(closeOthers, () => {})
    for (const [path, opened] of files) if (opened.wanted && await save(path)) toast('The game is back. Your text is saved.')
    if (files.size) checkNow(view)
})

// ---- The start

const saveButton = el('button', { title: 'Save (Ctrl+S)', onclick: () => save() }, icon('check'), 'Save')
const problemsTab = el('button', 'Problems'), consoleTab = el('button', 'Console')
const settingsTab = el('button', 'Settings'), assistantTab = el('button', 'Assistant'), helpTab = el('button', 'Help & Docs')

function choose(pairs, index) {
    pairs.forEach(([tab, panel], i) => {
        tab.classList.toggle('on', i === index)
        panel.hidden = i !== index
        tab.onclick = () => choose(pairs, i)
    })
    if (pairs[index][1] === consolePanel) consoleLines.scrollTop = consoleLines.scrollHeight  // to what came while it was hidden
}

async function start() {
    const [layout, events, types] = await Promise.all([get('/api/layout'), get('/api/events'), get('/api/apiref')])
    level.layout = layout
    Object.assign(reference, { types: types.types, events: events.events, docs: layout.docs })
    await loadLevel()
    document.title = layout.branding.title
    for (const [key, colour] of Object.entries(layout.branding.theme)) document.documentElement.style.setProperty(`--${key}`, colour)
    help.refresh()
    const lower = [[problemsTab, problems], [consoleTab, consolePanel]], side = [[settingsTab, properties], [assistantTab, assistant], [helpTab, help]]
    choose(lower, 0)
    choose(side, 2)
    app.className = 'workbench'
    app.replaceChildren(
        el('header.bar', el('b.title', layout.branding.title), status, controls, saveButton),
        sidebar,
        el('div.middle', filesWarning, tabs, main, el('div.lower', el('nav.tabs', problemsTab, consoleTab), problems, consolePanel)),
        el('aside.side', el('nav.tabs', settingsTab, assistantTab, helpTab), properties, assistant, help))
    files.clear()  // the page may now show another game or another level
    known.clear()
    active = null
    run = { state: 'editor' }
    main.replaceChildren(welcome(actions))
    refresh()
    drawProblems()
    properties.show(null)
    latest = 0
    consoleLines.replaceChildren()
    poll()
    if (entryOf(wanted)) await actions.open(wanted)
    await openUnsaved()
}

// The script that was open in the game when the player opened this page.
const wanted = decodeURIComponent(location.hash.slice(1))
const code = new URLSearchParams(location.search).get('code')
if (code) {
    history.replaceState(null, '', location.pathname)
    await pair(code).catch(error => showPairing(error.message))
}

// When a phone wakes up, the page may load before the game is connected again. So this is repeated.
async function begin() {
    try {
        await start()
    } catch (error) {
        if (!isHosted) return app.textContent = error.message
        const isAway = [0, 502].includes(error.status)
        if (app.className !== 'pairing') showPairing(isAway ? 'The game can\'t be reached. This page goes on when it is back.' : error.status === 401 ? '' : error.message)
        if (isAway) setTimeout(() => app.className === 'pairing' && begin(), 2000)
    }
}
if (app.className !== 'pairing') await begin()

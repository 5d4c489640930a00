import { get, post } from './api.js'
import { dialog, el, icon, toast } from './dom.js'
import { folderOf, entryOf, level } from './level.js'

const TEXT = ['Label', 'Button'], CONTROLS = ['Button', 'Toggle', 'Slider', 'SliderInt', 'TextField', 'DropdownField'], VALUE = ['ProgressBar', 'Toggle', 'Slider', 'SliderInt', 'TextField', 'Shape']
const FIELDS = [
    { name: 'text', label: 'Text', of: TEXT, hint: '{score} follows a field, {Score()} a method' },
    { name: 'binding-path', label: 'Shows', of: VALUE, hint: 'a field of the script' },
    { name: 'on-click', label: 'On click', of: ['Button'], hint: 'a method of the script' },
    { name: 'class', label: 'Class' },
    { name: 'style', label: 'Style', hint: 'color: white; font-size: 30px' },
]
// The elements that can be added to a document, with their first text.
const PIECES = [
    ['Text', 'file', '<Label text="Text" class="font-title" />'],
    ['Button', 'square', '<Button text="BUTTON" />'],
    ['Bar', 'gauge', '<ProgressBar high-value="1" value="0.5" style="width: 240px; height: 16px;" />'],
    ['Icon', 'image', '<Icon icon="star" />'],
    ['Box', 'box', '<VisualElement style="width: 240px; height: 90px; background-color: rgba(14, 16, 20, 0.85); border-radius: 14px;" />'],
]
const percent = share => `${share * 100}%`
const overlap = (a, b) => a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h

// Fonts are chosen by a CSS class. The list shows each font's name in that font.
const FONT = /\bfont-(\S+)/
const drawnFonts = new Set()
async function loadFont({ id, web }) {
    if (!web || drawnFonts.has(id)) return
    drawnFonts.add(id)
    const { data } = await get(`/api/ui/font?id=${id}`)
    document.fonts.add(await new FontFace(`game-${id}`, Uint8Array.from(atob(data), letter => letter.charCodeAt(0))).load())
}

// The editor for documents of the user interface. The game draws the picture, and elements can be selected, moved and
// changed in it. Each change is written into the document's text and saved at once. `page`: functions of main.js.
export function designer(page) {
    let coming = Infinity  // the index that an element will have which was just added
    let path = '', elements = [], boxes = [], chosen = -1, drag = null, asked = 0, answered = 0, news = 0, device = null, run = {}

    const drawn = el('img', { alt: '', draggable: false }), backdrop = el('img.backdrop', { alt: '', draggable: false })
    const frame = el('div.frame', el('i')), taken = el('div.taken'), trouble = el('p.trouble'), live = el('span.tag', 'Live values')
    const narrow = el('span.tag', { hidden: true })
    const stage = el('div.stage', { tabIndex: 0, role: 'application', 'aria-label': 'The document in the game' }, backdrop, taken, drawn, frame)
    const fields = el('div.fields'), dead = el('p.trouble')
    const byHand = el('button', { title: 'The test stands still, and you move the pieces there', onclick: () => page.arrange() }, icon('target'), 'Arrange in the game')
    const screens = el('select', { 'aria-label': 'Screen', onchange: () => { drawTaken(); draw() } })
    const withGame = el('input', { type: 'checkbox', checked: true, onchange: () => { backdrop.hidden = !withGame.checked } })
    const panel = el('div.design',
        el('header', screens, el('label', withGame, 'Game'), el('button', { onclick: () => add() }, icon('plus'), 'Add'), byHand, live, narrow, trouble),
        el('div.room', stage), dead, fields)

    const chosenDevice = () => level.layout.ui.devices[screens.selectedIndex - 1]
    const screen = () => {
        const { width, height } = chosenDevice() ?? device ?? level.layout.ui.referenceResolution
        return { width, height }
    }

    // The areas of the game's own buttons, as shares of the screen. The buttons have the same size on all screens, and stay
    // in their corners.
    const reserved = () => {
        const { width, height } = device?.panel ?? {}, wide = height * screen().width / screen().height
        const place = ({ x, y, w, h }) => ({ x: (x + w / 2 < width / 2 ? x : x - width + wide) / wide, y: y / height, w: w / wide, h: h / height })
        return [...level.layout.ui.reserved, ...(device?.reserved ?? []).map(place)]
    }

    function drawTaken() {
        const { insets = {}, width, height } = chosenDevice() ?? {}
        const { left = 0, top = 0, right = 0, bottom = 0 } = insets
        const edges = [{ x: 0, y: 0, w: left / width, h: 1 }, { x: 1 - right / width, y: 0, w: right / width, h: 1 },
            { x: 0, y: 0, w: 1, h: top / height }, { x: 0, y: 1 - bottom / height, w: 1, h: bottom / height }].filter(each => each.w && each.h)
        const mark = title => ({ x, y, w, h }) => el('span', { title, style: `left: ${percent(x)}; top: ${percent(y)}; width: ${percent(w)}; height: ${percent(h)}` })
        taken.replaceChildren(...reserved().map(mark('The game\'s own buttons')), ...edges.map(mark('The edge of this screen')))
    }

    // Explains why the game disables a control, since authors couldn't know.
    function deadReason(tag, box) {
        if (!CONTROLS.includes(tag)) return ''
        const most = level.layout.ui.maxInputShare
        if (box.w * box.h > most) return `Players can't use it: it covers more than ${Math.round(most * 100)} % of the screen.`
        return reserved().some(each => overlap(each, box)) ? 'Players can\'t use it: it lies on the game\'s own buttons.' : ''
    }
    const asks = (more, of = path) => ({ path: of, files: page.typed(folderOf(entryOf(of))), ...screen(), ...more })

    async function draw() {
        if (!panel.isConnected || drag || working) return  // it is drawn again afterwards
        const now = ++asked, { width, height } = screen()
        stage.style.aspectRatio = `${width} / ${height}`
        stage.style.setProperty('--shape', width / height)
        const shown = await post('/api/ui/render', asks()).catch(error => ({ lost: error.message }))
        answered = Math.max(answered, now)
        if (now !== asked || drag) return
        trouble.textContent = shown.error ?? shown.lost ?? ''
        live.hidden = !shown.live
        narrow.hidden = !shown.narrow
        if (shown.lost) return
        if (shown.error) return boxes = [], choose(-1)  // without a picture, the elements' places aren't known
        if (shown.png) drawn.src = `data:image/png;base64,${shown.png}`
        boxes = shown.boxes
        const text = new DOMParser().parseFromString(page.textOf(path), 'text/xml')
        elements = [...text.querySelectorAll('*')].filter(each => !['UXML', 'Style'].includes(each.localName))
        const isThere = coming < boxes.length
        choose(isThere ? coming : Math.min(chosen, boxes.length - 1))
        if (isThere) coming = Infinity
    }

    const drawBackdrop = () => level.layout.ui.backdrop &&
        get('/api/ui/backdrop').then(({ png }) => { if (png) backdrop.src = `data:image/png;base64,${png}` }, () => {})

    const place = box => Object.assign(frame.style, { left: percent(box.x), top: percent(box.y), width: percent(box.w), height: percent(box.h) })

    function choose(index) {
        const isOther = index !== chosen
        chosen = index
        frame.hidden = index < 0
        dead.textContent = index < 0 ? '' : deadReason(elements[index].localName, boxes[index])
        if (index < 0) return fields.replaceChildren(el('p.muted', 'Click a piece, then drag it. Click again for what lies in it.'))
        place(boxes[index])
        if (!isOther && fields.contains(document.activeElement)) return
        const element = elements[index], tag = element.localName
        const classes = element.getAttribute('class') ?? ''
        const fonts = TEXT.includes(tag) ? level.layout.ui.fonts : []
        const font = el('select', { onchange: () => change({ attributes: { class: `${classes.replace(FONT, '')} ${font.value && `font-${font.value}`}`.trim().replace(/\s+/g, ' ') } }) },
            el('option', { value: '' }, 'As around it'), ...fonts.map(({ id, label }) => el('option', { value: id, style: `font-family: game-${id}` }, label)))
        font.value = FONT.exec(classes)?.[1] ?? ''
        for (const each of fonts) loadFont(each).catch(() => {})
        fields.replaceChildren(el('b', element.getAttribute('name') || tag),
            ...FIELDS.filter(each => !each.of || each.of.includes(tag)).map(({ name, label, hint }) => el('label', label, el('input', {
                value: element.getAttribute(name) ?? '', placeholder: hint ?? '', title: hint ?? '', spellcheck: false,
                onchange: event => change({ attributes: { [name]: event.target.value } }),
            }))),
            fonts.length ? el('label', 'Font', font) : '',
            el('button.danger', { title: 'Remove (Del)', onclick: () => change({ remove: true }) }, icon('x'), 'Remove'))
        if (isOther && level.layout.ui.highlight) post('/api/ui/highlight', asks({ element: index })).catch(() => {})
    }

    // Changes wait here and are made one after the other, each to the text that the last one has left. They belong to the
    // element that was selected when they were requested. So until all are done, nothing is drawn again, and nothing else
    // can be selected after "Remove".
    const waiting = []
    let working = null

    function change(what, target = path) {
        if (chosen < 0 && !what.add) return working
        const last = waiting.at(-1), next = { path: target, element: chosen, what }
        asked++
        if (what.box) place(boxes[chosen] = what.box)
        if (what.remove) boxes = [], choose(-1)
        if (what.box && last?.what.box && last.path === path && last.element === next.element) last.what = what
        else waiting.push(next)
        return working ??= work()
    }

    async function work() {
        while (waiting.length) {
            const next = waiting.shift(), { path: target, element, what } = next, before = page.textOf(target)
            try {
                const { text, error } = await post('/api/ui/change', asks({ element, ...what }, target))
                // The author has typed in the text meanwhile, so the change is made again.
                if (page.textOf(target) !== before) waiting.unshift(next)
                else if (error) toast(error, 'error')
                else await page.put(target, text)
            } catch (error) {
                toast(error.message, 'error')
            }
        }
        working = null
        await draw()
    }

    // ---- Changes with the mouse

    const at = event => {
        const all = stage.getBoundingClientRect()
        return { x: (event.clientX - all.left) / all.width, y: (event.clientY - all.top) / all.height }
    }
    const under = ({ x, y }) => boxes.flatMap((box, index) => x >= box.x && y >= box.y && x <= box.x + box.w && y <= box.y + box.h ? [index] : [])

    stage.onpointerdown = event => {
        const from = at(event), hits = under(from), sizes = event.target.localName === 'i'
        const again = sizes || hits.includes(chosen)
        stage.focus()  // leaves the last field, so that its text is still saved for the element that was selected
        if (!again) choose(hits[0] ?? -1)
        if (chosen < 0) return
        drag = { from, hits, sizes, again, moved: false, box: boxes[chosen] }
        stage.setPointerCapture(event.pointerId)
    }
    stage.onpointermove = event => {
        if (!drag) return
        const to = at(event), x = to.x - drag.from.x, y = to.y - drag.from.y, { box } = drag
        drag.moved ||= Math.hypot(x * stage.clientWidth, y * stage.clientHeight) > 3
        if (!drag.moved) return
        drag.now = drag.sizes ? { ...box, w: Math.max(box.w + x, 0.005), h: Math.max(box.h + y, 0.005) } : { ...box, x: box.x + x, y: box.y + y }
        place(drag.now)
    }
    stage.onpointerup = () => {
        const done = drag
        drag = null
        if (done?.moved) return change({ box: done.now })
        if (done?.again && !done.sizes) choose(done.hits[(done.hits.indexOf(chosen) + 1) % done.hits.length])
        draw()
    }
    stage.onpointercancel = () => { drag = null; draw() }

    const STEPS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }
    stage.onkeydown = async event => {
        const step = STEPS[event.key]
        if ((event.ctrlKey || event.metaKey) && event.key === 'z') await working, await page.undo(), draw()
        else if (chosen < 0) return
        else if (event.key === 'Delete') change({ remove: true })
        else if (event.key === 'Escape') choose(-1)
        else if (step) {
            const unit = (event.shiftKey ? 10 : 1) / level.layout.ui.referenceResolution.height, { width, height } = screen(), box = boxes[chosen]
            change({ box: { ...box, x: box.x + step[0] * unit * height / width, y: box.y + step[1] * unit } })
        } else return
        event.preventDefault()
    }

    // A double click on a button opens the method that it calls, and creates the method if there is none.
    stage.ondblclick = async () => {
        const element = elements[chosen]
        if (element?.localName !== 'Button') return
        const words = (element.getAttribute('name') || element.getAttribute('text') || 'Button').split(/[^a-zA-Z0-9]+/).filter(Boolean)
        const method = element.getAttribute('on-click') || `On${words.map(word => word[0].toUpperCase() + word.slice(1).toLowerCase()).join('')}`
        if (!element.getAttribute('on-click')) await change({ attributes: { 'on-click': method } })
        const script = entryOf(path).path
        let text = await page.read(script).catch(error => toast(error.message, 'error'))
        if (text === undefined) return
        if (!new RegExp(`\\b${method}\\s*\\(`).test(text)) await page.put(script, text = `${text.trimEnd()}\n\nvoid ${method}() {\n    \n}\n`)
        const lines = text.split('\n')
        page.openScript(script, lines.findIndex(line => new RegExp(`\\b${method}\\s*\\(`).test(line)) + 2, 5)
    }

    // ---- New elements

    const isOffered = uxml => level.layout.ui.elements.some(name => uxml.startsWith(`<${name.split(':').pop()} `))
    async function add() {
        const card = (label, picture, description, value, close) =>
            el('button.card', { onclick: () => close(value) }, icon(picture), el('b', label), el('span', description))
        const widget = await dialog('Add to the document', close => [
            el('div.cards', level.layout.ui.widgets.map(each => card(each.label, each.icon, each.description, each, close))),
            el('div.cards.pieces', PIECES.filter(([, , uxml]) => isOffered(uxml)).map(([label, picture, uxml]) => card(label, picture, '', { uxml, uss: '', cs: '' }, close)))])
        if (!widget) return
        const target = path, entry = entryOf(target), sheet = target.replace(/\.uxml$/i, '.uss')
        // Widgets share rules, each on a line of its own, and fields. Those that exist already aren't added again.
        try {
            if (widget.uss) {
                const text = await page.read(sheet), there = text.split('\n')
                const missing = widget.uss.trimEnd().split('\n').filter(rule => !there.includes(rule))
                if (missing.length) await page.put(sheet, `${text}${!text || text.endsWith('\n') ? '' : '\n'}${missing.join('\n')}\n`)
            }
            const script = widget.cs && await page.read(entry.path)
            if (script && !script.includes(widget.cs.trim())) await page.put(entry.path, `${script.trimEnd()}\n\n${widget.cs}`)
        } catch (error) {
            return toast(error.message, 'error')
        }
        await working
        if (path === target) coming = boxes.length
        await change({ add: widget.uxml, ...(widget.uss && { sheet: sheet.split('/').pop() }) }, target)
    }

    return Object.assign(panel, {
        show(now) {
            if (path !== now) boxes = [], chosen = -1, coming = Infinity, drawn.removeAttribute('src'), choose(-1)
            path = now
            draw()
            drawBackdrop()
        },
        redraw: draw,
        // Called when the game's state changes: another screen, a new test, and each second of a test.
        take(state) {
            const isOther = JSON.stringify(state.device) !== JSON.stringify(device), began = state.state !== run.state
            device = state.device, run = state
            byHand.hidden = !['playing', 'paused'].includes(state.state)
            if (isOther) {
                const index = Math.max(screens.selectedIndex, 0)
                screens.replaceChildren(el('option', 'This screen'), ...level.layout.ui.devices.map(each => el('option', each.name)))
                screens.selectedIndex = index
                const { narrowClass } = level.layout.ui
                narrow.textContent = 'Narrow', narrow.title = `Here the rules of your sheet that begin with .${narrowClass} count, too`
                drawTaken()
            }
            if (!panel.isConnected || document.hidden) return
            const isLive = state.state === 'playing'
            if (isOther || began || isLive && answered === asked) draw()
            if (began || isLive && news++ % 3 === 0) drawBackdrop()
        },
    })
}

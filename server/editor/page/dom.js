// Creates an element: el('button.primary', { onclick: save }, icon('check'), 'Save')
export function el(selector, ...rest) {
    const [tag, ...classes] = selector.split('.')
    const made = document.createElement(tag)
    if (classes.length) made.className = classes.join(' ')
    for (const each of rest.flat(2)) {
        if (each === null || each === undefined || each === false) continue
        if (each instanceof Node || typeof each !== 'object') made.append(each)
        else
            for (const [key, value] of Object.entries(each))
                if (key.startsWith('aria') || key.startsWith('data-') || key === 'role' || key === 'for') made.setAttribute(key, value)
                else made[key] = value
    }
    return made
}

const OWN_ICONS = {
    plus: "<path d='M12 5v14M5 12h14'/>",
    x: "<path d='M6 6l12 12M18 6L6 18'/>",
    search: "<circle cx='11' cy='11' r='6.5'/><path d='M16 16l5 5'/>",
    more: "<circle cx='5' cy='12' r='1'/><circle cx='12' cy='12' r='1'/><circle cx='19' cy='12' r='1'/>",
    up: "<path d='M12 19V5M6 11l6-6 6 6'/>",
    down: "<path d='M12 5v14M6 13l6 6 6-6'/>",
    wand: "<path d='M4 20L15 9M17 3v4M15 5h4M20 11v3M18.5 12.5h3M9 4v3M7.5 5.5h3'/>",
    alert: "<path d='M12 3.5L2.5 20h19zM12 10v4.5M12 17.2v.3'/>",
    target: "<circle cx='12' cy='12' r='8'/><circle cx='12' cy='12' r='3'/><path d='M12 1.5v4M12 18.5v4M1.5 12h4M18.5 12h4'/>",
}

export function icon(name) {
    const span = el('span.icon', { 'aria-hidden': 'true' })
    span.innerHTML = `<svg viewBox="0 0 24 24">${OWN_ICONS[name] ?? ICONS[name] ?? ICONS.file}</svg>`
    return span
}

export function toast(text, kind = 'info') {
    document.querySelector('.toast')?.remove()
    const shown = el(`div.toast.${kind}`, { role: 'status' }, text)
    document.body.append(shown)
    setTimeout(() => shown.remove(), kind === 'error' ? 7000 : 3500)
}

// Shows a dialog, which closes with Escape, by a click beside it, or when `fill` calls the function that it gets. Resolves
// to the value that is passed to it.
export function dialog(title, fill) {
    return new Promise(resolve => {
        const shown = el('dialog.sheet')
        let result
        const close = value => { result = value; shown.close() }
        shown.append(el('header', el('h2', title), el('button.plain', { title: 'Close', onclick: () => close() }, icon('x'))), ...[fill(close)].flat())
        // With braces, since a handler that returns false would stop forms from working.
        shown.onclick = event => { if (event.target === shown) close() }
        shown.onclose = () => { shown.remove(); resolve(result) }
        document.body.append(shown)
        shown.showModal()
    })
}

export function ask(title, { label, value = '', button = 'OK' }) {
    return dialog(title, close => {
        const input = el('input', { value, 'aria-label': label })
        return el('form.ask', { onsubmit: event => { event.preventDefault(); close(input.value.trim()) } },
            el('label', label, input), el('footer', el('button.primary', { type: 'submit' }, button)))
    })
}

export function confirm(title, text, button) {
    return dialog(title, close => [el('p', text),
        el('footer', el('button', { onclick: () => close(false) }, 'Cancel'), el('button.danger', { onclick: () => close(true) }, button))])
}

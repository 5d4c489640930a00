// What was typed and not saved yet. It outlives the line to the game, this page and the browser.
const PREFIX = 'script-editor-text:'

export const letters = {
    keep(path, text, saved) {
        try {
            localStorage.setItem(PREFIX + path, JSON.stringify({ text, saved }))
        } catch { /* the browser's store is full: the text is still in the page */ }
    },
    drop: path => localStorage.removeItem(PREFIX + path),
    of(path) {
        try {
            return JSON.parse(localStorage.getItem(PREFIX + path))
        } catch {
            return null
        }
    },
    paths: () => Object.keys(localStorage).filter(key => key.startsWith(PREFIX)).map(key => key.slice(PREFIX.length)),
}

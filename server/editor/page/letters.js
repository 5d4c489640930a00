// Stores text that was typed but not saved yet, so that it isn't lost when the connection breaks, or when the page or the
// browser is closed. The keys come from `keyOf`, since scripts of two levels may have the same path. `saved` is the game's
// text from which the author started.
const PREFIX = 'script-editor-text:'

export const letters = {
    keep(key, text, saved) {
        try {
            localStorage.setItem(PREFIX + key, JSON.stringify({ text, saved }))
        } catch { /* the browser's store is full: the text is still in the page */ }
    },
    drop: key => localStorage.removeItem(PREFIX + key),
    of(key) {
        try {
            return JSON.parse(localStorage.getItem(PREFIX + key))
        } catch {
            return null
        }
    },
    any: () => Object.keys(localStorage).some(key => key.startsWith(PREFIX)),
}

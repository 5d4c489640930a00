// What was typed and not saved yet. It outlives the line to the game, this page and the browser. The keys are those of
// `keyOf`: scripts of two levels may have the same path. `saved` is the game's text with which it was begun.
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

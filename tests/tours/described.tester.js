const {look, until, expect} = require('./tester')

look(async game => {
    const act = async action => (await game.fetchIt('/action', action)).json()
    const does = async (...actions) => {
        for (const action of actions) {
            const {ok, error} = await act(action)
            expect(ok, `${JSON.stringify(action)}: ${error}`)
        }
    }
    const gives = (text, ...actions) => does(...actions, {action: 'waitfor', name: 'answer', expected: text, seconds: 5})

    // Changed documents are described in one line.
    await gives('volume: 10', {action: 'slider', name: 'volume', value: 1})
    await gives('volume: 5', {action: 'clickslider', name: 'vol*', value: 0.5})
    await gives('gears: 5', {action: 'slider', name: 'gears', value: 1, from: 0})
    await gives('track: Beach', {action: 'dropdown', type: 'Dropdown*', near: 'GARAGE', option: 2})
    await gives('track: Arena', {action: 'dropdown', name: 'track', option: 'Arena'})
    await gives('name: Rust "Bucket"', {action: 'type', name: 'name', value: 'Rust "Bucket"', enter: true})
    await gives('name: Rust "Bucket" II', {action: 'type', name: 'name', value: ' II', clear: false, enter: true})
    await gives('name: Hound', {action: 'textinput', name: 'name', value: 'Hound'}, {action: 'key', key: 'enter'})
    await gives('name: Hounds', {action: 'click', name: 'name'}, {action: 'key', key: 'End'}, {action: 'typetext', text: 's'}, {action: 'key', key: 'Return'})
    await gives('sound: false', {action: 'click', type: 'Toggle', name: 's*'})
    await gives('pressed race', {action: 'doubleclick', text: 'race'})
    await gives('pressed options', {action: 'tripleclick', any: 'opt*'}, {action: 'hold', text: 'OPTIONS', seconds: 0.1})
    await gives('volume: 10', {action: 'drag', name: 'volume', direction: [0.2, 0], duration: 0.2})
    await game.picture('/capture?scale=1', '1_documents.jpg')
    await does({action: 'scroll', name: 'list', direction: 'down', amount: 0.5}, {action: 'scroll', name: 'list', delta: 240}, {action: 'scrollto', name: 'list', target: {text: 'HOG WILD'}})
    await game.picture('/capture?scale=1', '2_scrolled.jpg')
    await gives('pressed last', {action: 'scrolltoandclick', name: 'list', target: {text: 'hog*'}})

    // If nothing is found, the error lists what is there.
    const {error} = await act({action: 'click', text: 'Sell', at: [0.5]})
    expect(/^Element not found within 10s\. There is .*RACE/.test(error), error)
    expect((await act({action: 'exists', text: 'LOCKED', seconds: 0.2, required: true})).error.endsWith('Text("LOCKED")'), 'nobody can press it')
    await does({action: 'exists', text: 'Sell', seconds: 0.1}, {action: 'waitfornot', text: 'Sell'}, {action: 'waitfps', minFps: 1}, {action: 'waitframerate', fps: 1, sampleDuration: 0.2})

    // The same commands work for canvases and for the objects behind them.
    await until('another scene', async () => {  // the scene may change before the game knows that somebody waits for it
        const [{ok}] = await Promise.all([act({action: 'scenechange'}), does({action: 'step', line: 'load scene scenes/gallery/canvas'})])
        return ok
    })
    await does({action: 'dropdown', name: 'track', option: 'Beach'}, {action: 'waitfor', text: 'Beach', near: 'GRAVELMAW'}, {action: 'dropdown', name: 'track', option: 0},
        {action: 'slider', adjacent: 'Damage', direction: 'below', value: 0.1}, {action: 'click', text: 'High'}, {action: 'type', name: 'name', value: 'Rival'},
        {action: 'drag', from: {text: 'ROCKSTAR'}, to: {text: 'GREAT WHITE'}, duration: 0.3}, {action: 'scrolltoandclick', name: 'list', target: {text: 'COYOTE'}},
        {action: 'waitfornot', text: 'GRAVELMAW'}, {action: 'disable', path: '*/middle/grid'}, {action: 'waitfornot', text: '3'})
    await game.picture('/capture?scale=1', '3_canvas.jpg')
    await does({action: 'enable', path: '*/middle/grid'}, {action: 'waitfor', text: '3'})
    await does({action: 'teleport', name: 'Camera', position: [0, 1, 2]}, {action: 'freeze', name: 'Camera'}, {action: 'noclip', name: 'Camera'}, {action: 'clip', name: 'Camera', includeChildren: false})

    // Commands that need no target, or accept any.
    await does({action: 'SWIPE', direction: 'Up', distance: 0.1}, {action: 'swipe', text: 'GREAT WHITE'}, {action: 'twofingerswipe', at: [0.5, 0.5]}, {action: 'pinch', scale: 0.5}, {action: 'rotate', degrees: 30},
        {action: 'keys', text: 'w 1?'}, {action: 'holdkey', key: 'w', seconds: 0.1}, {action: 'holdkeys', keys: ['shift', 'F5'], duration: 0.1}, {action: 'wait', seconds: 0.1},
        {action: 'randomclick', type: 'Toggle'}, {action: 'autoexplore', mode: 'actions', count: 2, delay: 0.1, seed: 3}, {action: 'getvalue', path: 'Time.scale'}, {action: 'snapshot'}, {action: 'screenshot'})
    expect((await act({action: 'fastforward', scale: 8, goal: null, seconds: 0.5})).error.includes('no scene change or goal within 0.5s at 8×'), 'time goes fast, but not for ever')
    const {recorded} = await game.ask('/run-test/recorded?language=tour&clear=1')
    expect(recorded.includes('tap "text=High"') && recorded.at(-1) === 'picture "action.jpg"', recorded.join('\n'))
})

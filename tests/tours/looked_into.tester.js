const {look, until, expect} = require('./tester')

look(async game => {
    const find = async name => until(name, async () => (await game.ask(`/watch/search?q=${name}`))[0])

    // Reads the truck's speed, and makes its springs softer and stiffer while it drives.
    const speed = await find('veloKmh')
    const follow = async (componentId, field) => {
        const {id} = await game.ask(`/watch/add?componentId=${componentId}&field=${field}`, '')
        return async () => (await game.ask('/watch/poll')).samples.filter(([of]) => of === id).map(sample => sample[3])
    }
    const speeds = await follow(speed.componentId, 'veloKmh')
    await until('a truck that drives', async () => (await speeds()).some(kmh => kmh > 10))
    const springs = (await game.ask('/watch/search?q=alongY.drive.spring')).filter(found => found.gameObject.startsWith('Axle'))
    const change = value => game.ask('/watch/apply-batch', springs.map(spring => ({...spring, value: value ?? spring.value})))
    const axle = (await game.ask(`/inspect?instanceid=${springs[0].instanceId}`)).find(component => component.name === 'Transform')
    const travel = await follow(axle.id, 'localPosition.y')
    await change(5000)
    await until('a truck that sinks on its axles', async () => (await travel()).some(metres => metres > 0.35))
    await change(1_000_000)
    await until('one that hardly moves on them', async () => {
        const last = (await travel()).slice(-20)  // only the end, since a slow visitor gets minutes at once
        return last.length > 10 && last.every(metres => Math.abs(metres) < 0.2)
    })
    await change()

    // Takes pictures of what the player sees, drawn in different ways.
    await game.picture('/capture?scale=1', '0_default.jpg')
    for (const mode of ['wireframe', 'colliders', 'normals', 'uv', 'depth', 'overdraw']) {
        await game.ask(`/render-mode?mode=${mode}`, '')
        await game.picture('/capture?scale=1', `1_${mode}.jpg`)
    }
    await game.ask('/render-mode', '')

    // Moves a separate camera through the arena.
    const camera = await game.ask('/scene-camera/start', '')
    await game.ask('/scene-camera/fly', {forward: -40, up: 30})
    await game.ask('/scene-camera/look', {deltaY: -67})
    await game.picture(`/capture?id=${camera.cameraId}`, '2_flown.jpg')
    await game.ask('/scene-camera/snap', {axis: 'top'})
    await game.ask('/scene-camera/projection', {orthographic: true, size: 40})
    await game.picture(`/capture?id=${camera.cameraId}`, '2_from_above.jpg')
    expect((await game.ask('/scene-camera/bounds')).some(({extents}) => extents.x > 20), 'the arena has its size')
    const colliders = []
    await until('all that can be hit', async () => {
        const found = await game.ask('/scene-camera/colliders?distance=100&max=1000')
        colliders.push(...found.colliders)
        return found.done
    })
    expect(colliders.some(({tier, type}) => tier === 2 && type === 'mesh'), 'his truck is among them')
    await game.ask('/scene-camera/projection', {orthographic: false})
    await game.ask('/scene-camera/render-mode?mode=wireframe', '')
    await game.picture(`/capture?id=${camera.cameraId}`, '2_flown_wireframe.jpg')

    // Turns on fog and plain shading, and hides the interface. All of it must end together with that camera.
    await game.ask('/settings/render', {fog: true, fogColor: {r: 0.6, g: 0.6, b: 0.7, a: 1}, fogStartDistance: 5, fogEndDistance: 60})
    await game.ask('/settings/quality', {currentLevel: 0, shadows: 'Off'})
    await game.ask('/scene-camera/ui', {visible: false})
    await game.picture('/capture?scale=1', '2_fog_without_interface.jpg')
    await game.ask('/settings/render', {fog: false})
    await game.ask('/settings/quality', {currentLevel: 2, shadows: 'All'})
    const front = await game.ask('/scene-camera/snap', {axis: 'front'})
    const beyond = await game.ask('/scene-camera/zoom', {delta: 1000})
    expect(front.position.z < front.focusPoint.z && beyond.position.z < beyond.focusPoint.z, 'what it looks at stays before the camera')
    const goal = {x: 0, y: 12, z: 0}
    await game.ask('/scene-camera/transform', {px: goal.x, py: goal.y, pz: goal.z, rx: 30, ry: 90})
    await until('a camera that has come there', async () => {
        const {position} = await game.ask('/scene-camera/state')
        return Math.hypot(position.x - goal.x, position.y - goal.y, position.z - goal.z) < 0.01
    })
    await game.ask('/scene-camera/stop', '')

    // Gives the truck the material of its tyres, and the ground another colour.
    const materials = await game.ask('/materials')
    const named = name => materials.find(material => material.name === name).id
    const paint = (await game.ask(`/materials/properties?id=${named('Paint (Instance)')}`)).properties.find(property => property.name === '_MainTex')
    const [mesh] = (await game.ask('/memory/assets?type=mesh')).filter(mesh => mesh.name === 'Shell Instance')
    for (const [type, id] of [['texture', paint.value.id], ['material', named('Paint (Instance)')], ['mesh', mesh.id]])
        expect((await game.ask(`/memory/users?type=${type}&id=${id}`)).users.some(user => user.path.endsWith('/Shell')), `the truck shows its ${type}`)
    await game.picture(`/materials/thumbnail?id=${named('Paint (Instance)')}&size=256`, '3_preview.jpg')
    await game.ask('/materials/set-shader', {id: named('Paint (Instance)'), shader: materials.find(({name}) => name === 'tyre').shader})
    await game.ask('/materials/copy-from', {fromId: named('tyre'), toId: named('Paint (Instance)')})
    await game.picture('/capture?scale=1', '3_swapped.jpg')
    const {name} = (await game.ask(`/materials/properties?id=${named('Floor')}`)).properties.find(property => property.type === 'Color')
    await game.ask('/materials/set-property', {id: named('Floor'), name, value: {r: 1, g: 0.2, b: 0.2, a: 1}})
    await game.picture('/capture?scale=1', '3_painted.jpg')

    const screen = await game.picture('/capture?scale=0.5', '3_painted_small.jpg')
    const texture = (await game.ask(`/materials/properties?id=${named('Floor')}`)).properties.find(property => property.type === 'Texture')
    const uploaded = await game.ask(`/materials/upload-texture?id=${named('Floor')}&property=${texture.name}`, screen.toString('base64'))
    expect((await game.ask(`/materials/users?id=${uploaded.instanceId}`)).length > 0, 'somebody shows the new picture')
    await game.picture('/capture?scale=1', '3_uploaded.jpg')
    await game.picture(`/textures/thumbnail?id=${uploaded.instanceId}`, '3_thumbnail.jpg')
    await game.ask(`/materials/reset-defaults?id=${named('Floor')}`, '')

    // Runs lines of script on the player's truck. They have no access to the machine.
    const run = lines => game.fetchIt('/run', lines).then(answer => answer.json())
    expect((await run('Trucks.Position(Trucks.Player).y > -50')).output === 'True', 'the truck is there')
    expect(!(await run('System.IO.File.ReadAllText("/etc/passwd")')).ok, 'scripts have no files')
    await run('World.Gravity = 3')
    const gravity = async () => (await game.ask('/settings/physics')).gravity.y
    expect(await gravity() === -3, 'a line of script changes the race')
    expect((await game.ask('/test/reset', '')).ok && await gravity() < -9, 'all is as at the start')

    const {records} = await game.ask('/databases/parse?type=Profile')
    expect(records[0].truck === 7, 'the save store gives the player\'s record')

    // Requests without the right key are refused.
    const refused = async (path, headers, body) => (await game.fetchIt(path, body, headers)).status
    expect(await refused('/scenes', {}) === 401, 'without the key')
    expect(await refused('/scenes', {Authorization: game.key, Origin: 'http://elsewhere.test'}) === 403, 'a foreign page')
    expect(await refused('/files/read?path=/etc/passwd', {Authorization: game.key}) >= 400, 'a path that leads out')
    expect(await refused('/capture?id=1', {Authorization: game.key}) >= 400, 'a camera that is none')
    await game.picture('/capture?scale=1e9', '4_largest.jpg')

    // A broken archive must not change the folder.
    const folder = `${(await game.ask('/files/paths')).find(({name}) => name === 'Persistent').path}/from_afar`
    await game.ask(`/files/write?path=${folder}/kept.txt`, 'green')
    const base64 = text => Buffer.from(text).toString('base64')
    const broken = await game.fetchIt(`/files/unzip?path=${folder}`, base64('This is no archive'))
    expect(broken.status >= 400 && !/base64|denied/i.test(await broken.text()), 'a broken archive is refused as such')
    expect((await game.ask(`/files/read?path=${folder}/kept.txt`)).content === 'green', 'the file is still there')

    // Restarts the game from its first scene.
    await game.ask('/test/reload-scene', {name: 'Start'})
    await game.ask('/action', {action: 'waitfor', type: 'Button', seconds: 25})
    await game.picture('/capture?scale=1', '5_reloaded.jpg')
})

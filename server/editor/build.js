// Makes the page: one file each for text, code and looks, since the game serves no folders.
import { build } from 'esbuild'
import { appendFile, mkdir, readFile, readdir, writeFile } from 'node:fs/promises'

const here = new URL('.', import.meta.url)
const out = new URL('../../content/VyrIdeWeb/', here)
await mkdir(out, { recursive: true })

const { icons } = JSON.parse(await readFile(new URL('../../content/VyrLucide/lucide.json', here), 'utf8'))
const { metafile } = await build({
    entryPoints: [new URL('page/main.js', here).pathname, new URL('page/style.css', here).pathname],
    outdir: out.pathname,
    bundle: true,
    minify: true,
    format: 'esm',
    target: 'es2022',
    legalComments: 'eof',
    define: { ICONS: JSON.stringify(icons) },
    logLevel: 'warning',
    metafile: true,
})

// Whoever passes the page on must pass on the notices of what is in it. `tools/licences` shows them in the game, too.
const holders = new Map()  // of each text, which many share
for (const name of new Set(Object.keys(metafile.inputs).map(file => /node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(file)?.[1]))) {
    if (!name) continue
    const folder = new URL(`node_modules/${name}/`, here)
    const file = (await readdir(folder)).find(each => /^licen[cs]e(\.\w+)?$/i.test(each))
    if (!file) throw new Error(`${name} has no licence`)
    const text = (await readFile(new URL(file, folder), 'utf8')).trim()
    holders.set(text, [...holders.get(text) ?? [], name])
}
const notices = [...holders].map(([text, names]) => `${names.sort().join(', ')}\n\n${text}\n`).sort().join('\n')
await writeFile(new URL('licences.txt', out), notices)
await appendFile(new URL('main.js', out), `/*!\n${notices.replaceAll('*/', '* /')}*/\n`)

await writeFile(new URL('index.html', out), await readFile(new URL('page/index.html', here)))

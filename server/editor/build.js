// Builds the script editor's page into one file each for HTML, JavaScript and CSS, since the game serves no folders.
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

// Collects the licence notices of all packages in the page, which must be passed on with it. `tools/licences` shows them in
// the game, too.
const holders = new Map()  // the packages by the text of their licence, which many share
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

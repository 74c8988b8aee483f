/*
 * Checks which addresses are found in pages, styles and scripts, and what replaces them. The
 * samples carry their own expectation: brackets mark what has to be replaced, the test strips them
 * to get the input, and the callback puts them back around each address it is given. A round trip
 * that ends in the marked text thus proves that the right addresses, and no others, were replaced.
 */
import { expect, test } from 'vitest'
import { readAddresses, readOutsideFile } from './outside-addresses.ts'

/** Puts each replaced address in brackets. */
function read(html: string) {
  const named: string[] = []
  const { readPage } = readAddresses((address) => {
    named.push(address)
    return `[${address}]`
  })
  return { html: readPage(html), named }
}

// After `src=` any address counts, even one without a path. A plain string in a script needs a
// known file ending, which is looked for once the query is cut off: `world.json?x=1` counts as
// `world.json`.
test.each([
  '<script src="[https://cdn.test/chart.js]"></script>',
  '<script src=[https://cdn.test]></script>',
  '<link href="[https://fonts.test/css2?a=b&amp;c=d]" rel="stylesheet">',
  "<img srcset='[https://pictures.test/a.png] 2x'>",
  '<style>@import "[https://fonts.test/a.css]"; p { background: url([https://pictures.test/p]) }</style>',
  '<script type="module">import x from "[https://esm.test/x]"; await import("[https://esm.test/y]")</script>',
  '<script>script.src = "[https://cdn.test/lib]"; d3.json(\'[https://data.test/world.json?x=1]\')</script>',
  '<script type="importmap">{ "imports": { "three": "[https://cdn.test/three.module.js]" } }</script>',
])('a page loads what it names in %s', (marked) => {
  expect(read(marked.replace(/[[\]]/g, '')).html).toBe(marked)
})

test.each([
  '<a href="https://cdn.test/chart.js">https://cdn.test/chart.js</a>',
  '<p>Write &lt;script src="https://cdn.test/chart.js"&gt;</p>',
  '<link rel="canonical" href="https://site.test/"><link rel="preconnect" href="https://fonts.test">',
  '<svg xmlns="http://www.w3.org/2000/svg"></svg><form action="https://site.test/a.json"></form>',
  `<script>const url = "https://site.test/"; fetch(\`https://site.test/\${typed}.json\`) // see a.js</script>`,
  '<script>map("https://tiles.test/{z}/{x}.png")</script>',
])('nothing is loaded by %s', (html) => {
  expect(read(html)).toEqual({ html, named: [] })
})

// There is no expectation here: a pattern that backtracks over these millions of repeats would run
// into the time limit of the test.
test('a page that never ends a tag is read in good time', () => {
  const parts = ['<script>', '<a ', '"x/":', 'import   ', '//a', 'url(  ', '<style>"a/"']
  for (const part of parts) read(part.repeat(1_000_000))
})

test('a module that is called by the name of its folder is known by its address', () => {
  const { named } = read(`<script type="importmap">{"imports": {"addons/": "https://cdn.test/jsm/"}}</script>
    <script type="module">import { Orbit } from 'addons/controls/orbit.js'</script>`)
  expect(named).toEqual(['https://cdn.test/jsm/', 'https://cdn.test/jsm/controls/orbit.js'])
})

test.each([
  ['text/css', '@font-face { src: url([../a.woff2]) url(data:x) }', 'https://cdn.test/a.woff2'],
  ['text/css', '@import "[b.css]"', 'https://cdn.test/lib/b.css'],
  ['text/javascript', 'import{a}from"[/npm/a/+esm]";import"react"', 'https://cdn.test/npm/a/+esm'],
  ['text/javascript', 'import(at("parts/d.mjs"))', 'https://cdn.test/lib/parts/d.mjs'],
  ['text/javascript', 'export * from "[./b.mjs]"; let x = "/c.js"', 'https://cdn.test/lib/b.mjs'],
])('a file of %s from outside loads %s', (mediaType, marked, address) => {
  const text = marked.replace(/[[\]]/g, '')
  const named: string[] = []
  const led = readOutsideFile(text, mediaType, 'https://cdn.test/lib/main', (found) => {
    named.push(found)
    return `[${found}]`
  })
  expect(led).toBe(marked.replace(/\[.*\]/, `[${address}]`))
  expect(named).toEqual([address])
})

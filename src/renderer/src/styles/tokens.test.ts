/*
 * Reads the colours out of `tokens.css` as text and measures the contrast of each listed pair of
 * text and ground, once per theme. A name that the stylesheet lacks throws instead of being passed
 * over.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const GROUNDS = ['sunken', 'canvas', 'surface', 'raised']
const TEXTS = ['ink', 'ink-soft', 'ink-faint', 'accent-ink', 'success', 'warning', 'danger', 'info', 'agent']
const CODE = ['comment', 'keyword', 'string', 'number', 'function', 'type', 'punctuation']

const PAIRS = [
  ...TEXTS.flatMap((text) => GROUNDS.map((ground) => [text, ground])),
  ...CODE.flatMap((kind) =>
    ['sunken', 'surface', 'added', 'removed', 'added-strong', 'removed-strong'].map((ground) => [
      `code-${kind}`,
      ground,
    ]),
  ),
  ...['ink', 'ink-soft', 'ink-faint', 'accent-ink'].map((text) => [text, 'accent-soft']),
  ...['success', 'warning', 'danger', 'info', 'agent'].map((tone) => [tone, `${tone}-soft`]),
  ...['ink', 'ink-soft'].flatMap((text) =>
    ['added-strong', 'removed-strong'].map((ground) => [text, ground]),
  ),
  ['on-accent', 'accent'],
  ['on-accent', 'accent-strong'],
  ['white', 'danger-fill'],
] as [string, string][]

test('every text stands out at least 4.5 to 1 in both themes', () => {
  const colors = readColors()
  // Failing pairs are gathered with their contrast, so that one run shows them all.
  const tooFaint = PAIRS.flatMap(([text, ground]) =>
    (['light', 'dark'] as const)
      .map((theme) => ({
        text,
        ground,
        theme,
        contrast: contrast(colors(text, theme), colors(ground, theme)),
      }))
      .filter((pair) => pair.contrast < 4.5),
  )
  expect(tooFaint).toEqual([])
})

function readColors() {
  const css = readFileSync(new URL('./tokens.css', import.meta.url), 'utf8')
  return (name: string, theme: 'light' | 'dark') => {
    // The colon after the name keeps "ink" from matching "ink-soft". A colour without `light-dark`
    // has one value, which then counts for both themes.
    const [, light, dark = light] =
      css.match(new RegExp(`--color-${name}: (?:light-dark\\()?(#\\w+)(?:, (#\\w+))?`)) ?? []
    const color = theme === 'light' ? light : dark
    if (!color) throw new Error(`There is no colour ${name}.`)
    return color
  }
}

function contrast(one: string, other: string): number {
  // Sorting makes the order of the arguments irrelevant. Black and white give 1.05 / 0.05 = 21,
  // equal colours 1.
  const [darker = 0, lighter = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

/** As the Web Content Accessibility Guidelines define it. */
function luminance(color: string): number {
  // Doubles each digit of the short form, "#fa0" to "#ffaa00"; `\w` leaves the "#" alone.
  const digits = color.length === 4 ? color.replace(/\w/g, '$&$&') : color
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(digits.slice(at, at + 2), 16) / 255
    // Turns the stored value into linear light: 80 in hex is 0.502 of the range, but only about
    // 0.216 of the light.
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  // The weights add up to 1, so white has a luminance of 1.
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

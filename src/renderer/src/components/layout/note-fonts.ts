import { findFontFile, findLoadedFonts } from '../../base/loaded-fonts.ts'

/** `public/first-paint.js` reads the fonts under this key before the page starts. */
const STORAGE_KEY = 'zenthari-fonts'
/**
 * The style sheet lists the fonts of the most frequent letters last, so only the last ones are kept. A long conversation
 * uses many more.
 */
const MOST = 16

/**
 * A start step: notes what the first screen is written with, so that the next start loads it ahead. Where the system has
 * no Chinese font, the texts would otherwise first be laid out as boxes, and then once more.
 */
export function noteFonts(): () => void {
  const idle = requestIdleCallback(() => {
    note().catch((error) => console.warn('[Fonts] The next start will load none ahead:', error))
  })
  return () => cancelIdleCallback(idle)
}

async function note() {
  await document.fonts.ready
  const files = findLoadedFonts().map((font) => findFontFile(font).address)
  localStorage.setItem(STORAGE_KEY, JSON.stringify([...new Set(files)].slice(-MOST)))
}

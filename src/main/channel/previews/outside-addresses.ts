/**
 * A page loads nothing from outside. What its files name there is led to a place of this machine instead, where it
 * stands once the user has agreed to it. Only what stands in the files word for word counts: an address that a script
 * puts together could carry away what the page has seen.
 */

/** Answers where the page finds what lies at an address outside, which may be a folder. */
type Lead = (address: string, isFolder?: boolean) => string

/** What stands before an address from which something is loaded at once. */
const LOADING =
  /\b(?:src|srcset|poster)\s*=\s*["'`]?$|\burl\(\s*["']?$|@import\s*["']$|\b(?:from|import)\s*\(?\s*["']$/i
/** In the texts of a script: most other addresses there are links or names, which stay as they are. */
const FILE =
  /\.(?:m?js|css|json|geojson|topojson|csv|wasm|png|jpe?g|gif|svg|webp|avif|woff2?|ttf|mp3|mp4|webm|glb|gltf|hdr)$/i
const QUOTED = /(?<!\b(?:href|action|cite)\s*=\s*)["'`]$/i
const MOST_FOLDERS = 20
/** The folders by whose names a page calls its modules: "three/addons/": "https://…/jsm/". */
const FOLDERS = /["']([^"'\s]+\/)["']\s*:\s*["'](https?:\/\/[^"'\s]+\/)["']/g
const LOADED_LINK = /^<link\b(?=[^>]*\brel\s*=\s*["']?(?:stylesheet|icon|shortcut|preload|modulepreload)\b)/i

export interface AddressReader {
  /** Both answer the text with its addresses led elsewhere. */
  readPage(html: string): string
  /** A style or a script. */
  readText(text: string): string
}

/** For the files of one page, in the order in which the browser asks for them. */
export function readAddresses(lead: Lead): AddressReader {
  const folders = new Map<string, string>()

  const leadAddresses = (text: string, isLoaded: (before: string, address: string) => boolean) =>
    text.replace(/(?:https?:)?\/\/[\w.-]+(?::\d+)?[^\s"'`<>(){}$\\]*/gi, (found, at: number) => {
      // The rest is put in by a script.
      if (/[{$]/.test(text[at + found.length] ?? '')) return found
      const address = found.replace(/^\/\//, 'https://')
      return isLoaded(text.slice(Math.max(0, at - 50), at), address) ? lead(address) : found
    })

  const readText = (text: string) => {
    for (const [, name = '', address = ''] of text.matchAll(FOLDERS)) {
      if (folders.size < MOST_FOLDERS) folders.set(name, address)
    }
    for (const [name, address] of folders)
      for (const [, file] of text.matchAll(new RegExp(`["']${RegExp.escape(name)}([^"'\\s]+)["']`, 'g')))
        lead(address + file)
    const led = leadAddresses(
      text,
      (before, address) =>
        LOADING.test(before) || (QUOTED.test(before) && FILE.test(address.replace(/[?#].*/, ''))),
    )
    return led.replace(FOLDERS, (found, _name, address) => found.replace(address, lead(address, true)))
  }

  const readPart = (part: string) => {
    if (!/^<link\b/i.test(part)) return readText(part)
    return LOADED_LINK.test(part)
      ? leadAddresses(part, (before) => /\bhref\s*=\s*["']?$/i.test(before))
      : part
  }
  return {
    readText,
    readPage: (html) =>
      splitMarkup(html)
        .map((part, index) => (index % 2 ? readPart(part) : part))
        .join(''),
  }
}

/**
 * Every second part is a tag that names an address, or a whole script or style. What stands between them may be a text that
 * shows addresses too.
 */
function splitMarkup(html: string): string[] {
  const parts: string[] = []
  let [taken, at] = [0, 0]
  while (true) {
    const start = html.indexOf('<', at)
    const closed = start < 0 ? -1 : html.indexOf('>', start)
    if (closed < 0) return [...parts, html.slice(taken)]
    const name = /^<(script|style)\b/i.exec(html.slice(start, start + 8))?.[1]
    at = name ? findEnd(html, name, closed) : closed + 1
    const markup = html.slice(start, at)
    // A large table has a million other tags, and a list of them would take a gigabyte.
    if (!name && !markup.includes('//')) continue
    parts.push(html.slice(taken, start), markup)
    taken = at
  }
}

function findEnd(html: string, name: string, from: number): number {
  const end = new RegExp(`</${name}`, 'gi')
  end.lastIndex = from
  return end.exec(html)?.index ?? html.length
}

const OF_STYLE = /(\burl\(\s*["']?|@import\s*["'])(?!data:|blob:|#)([^\s"'()]+)/gi
const OF_SCRIPT = /(\b(?:from|import)\s*(?:\(\s*)?["'])((?:https?:)?\/\/[^\s"']+|\.{0,2}\/[^\s"']+)(?=["'])/g

/** A part of a library whose address it puts together: "chunks/parser.mjs". */
const PART = /["'`](\w[\w-]*(?:\/[\w.-]+)+\.m?js)["'`]/g

/** The same for a file from outside, where an address may also begin at its own place. */
export function readOutsideFile(text: string, mediaType: string, place: string, lead: Lead): string {
  const addresses = mediaType === 'text/css' ? OF_STYLE : OF_SCRIPT
  for (const [, part = ''] of text.matchAll(PART)) lead(new URL(part, place).href)
  return text.replace(addresses, (found, before: string, named: string) => {
    const address = URL.parse(named, place)
    return address ? before + lead(address.href) : found
  })
}

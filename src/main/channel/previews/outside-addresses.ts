/**
 * A page loads nothing from outside. What its files name there is led to a place of this machine instead, where it
 * stands once the user has agreed to it. Only what stands in the files word for word counts: an address that a script
 * puts together could carry away what the page has seen.
 */

/** Answers the path on this machine that replaces an address outside. The address may be that of a folder. */
type Lead = (address: string, isFolder?: boolean) => string

/** Matches the text before an address that the browser loads by itself, such as `src="`. */
const LOADING =
  /\b(?:src|srcset|poster)\s*=\s*["'`]?$|\burl\(\s*["']?$|@import\s*["']$|\b(?:from|import)\s*\(?\s*["']$/i
/** The endings of files that a script loads. Most other addresses in a script are links or names, which stay as they are. */
const FILE =
  /\.(?:m?js|css|json|geojson|topojson|csv|wasm|png|jpe?g|gif|svg|webp|avif|woff2?|ttf|mp3|mp4|webm|glb|gltf|hdr)$/i
const QUOTED = /(?<!\b(?:href|action|cite)\s*=\s*)["'`]$/i
const MOST_FOLDERS = 20
/** Entries of an import map that stand for whole folders, such as "three/addons/": "https://…/jsm/". */
const FOLDERS = /["']([^"'\s]+\/)["']\s*:\s*["'](https?:\/\/[^"'\s]+\/)["']/g
const LOADED_LINK = /^<link\b(?=[^>]*\brel\s*=\s*["']?(?:stylesheet|icon|shortcut|preload|modulepreload)\b)/i

export interface AddressReader {
  /** `readPage` and `readText` answer their text with the outside addresses replaced. */
  readPage(html: string): string
  /** A style or a script. */
  readText(text: string): string
}

/**
 * Reads the files of one page in the order in which the browser asks for them: a page names folders that its scripts use.
 */
export function readAddresses(lead: Lead): AddressReader {
  const folders = new Map<string, string>()

  const leadAddresses = (text: string, isLoaded: (before: string, address: string) => boolean) =>
    text.replace(/(?:https?:)?\/\/[\w.-]+(?::\d+)?[^\s"'`<>(){}$\\]*/gi, (found, at: number) => {
      // A script puts in the rest of this address, so it stays as it is.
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
 * Every second part is a tag that names an address, or a whole script or style. The text between them may show addresses
 * too, which nothing loads.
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
    // Tags without an address are passed over: a large table has a million, and a list of them would take a gigabyte.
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

/** The path of a library's part, which the library itself makes into an address: "chunks/parser.mjs". */
const PART = /["'`](\w[\w-]*(?:\/[\w.-]+)+\.m?js)["'`]/g

/** Like `readText`, for a file from outside, where addresses may also be relative to its own. */
export function readOutsideFile(text: string, mediaType: string, place: string, lead: Lead): string {
  const addresses = mediaType === 'text/css' ? OF_STYLE : OF_SCRIPT
  for (const [, part = ''] of text.matchAll(PART)) lead(new URL(part, place).href)
  return text.replace(addresses, (found, before: string, named: string) => {
    const address = URL.parse(named, place)
    return address ? before + lead(address.href) : found
  })
}

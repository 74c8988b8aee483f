/** What a previewed page needs besides its files: others from outside, and answers of the user. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { PageQuestion } from '#shared/services/previews.ts'
import { readBody } from '../../http/read-body.ts'
import { type AddressReader, readAddresses } from './outside-addresses.ts'
import { findOutsideFile, OUTSIDE } from './outside-files.ts'

export interface PageNeeds {
  /** Reads what the page's files load from outside. */
  addresses: AddressReader
  serveOutside(request: IncomingMessage, response: ServerResponse, headers: Record<string, string>): void
  /** The page stands still until the user has answered. */
  serveQuestion(
    request: IncomingMessage,
    response: ServerResponse,
    headers: Record<string, string>,
  ): Promise<void>
  /** Called for each file beside the page that the page loads. */
  use(path: string): void
  /** Loads what is missing, once the user has agreed. Fails in the end when something cannot be had. */
  load(signal: AbortSignal): Promise<void>
  /** Answers the page's question; null when the user has cancelled it. */
  answer(value: string | null): void
}

export interface PageListener {
  /** `addresses` are all files from outside that the page still lacks, as far as is known. */
  onMissing(addresses: string[]): void
  onQuestion(question: PageQuestion): void
  onUsed(path: string): void
}

const LONGEST_QUESTION = 100_000
/** Limits how many files `onUsed` reports, since each of them is then watched. */
const MOST_USED = 50
const KINDS: unknown[] = ['alert', 'confirm', 'prompt', 'leave'] satisfies PageQuestion['kind'][]

export function createPageNeeds({ onMissing, onQuestion, onUsed }: PageListener): PageNeeds {
  /** The addresses that stand in the page's files. Nothing else is ever requested from the network. */
  const named = new Set<string>()
  const findMissing = () => [...named].filter((address) => !findOutsideFile(address))
  let told = 0
  const used = new Set<string>()
  let waiting: ServerResponse | undefined

  return {
    addresses: readAddresses((address, isFolder) => {
      if (!isFolder) named.add(normalize(address.replaceAll('&amp;', '&')))
      return OUTSIDE + address
    }),

    serveOutside({ url = '' }, response, headers) {
      const address = normalize(url.slice(OUTSIDE.length))
      const file = findOutsideFile(address)
      if (file) {
        response.writeHead(200, { ...headers, 'Content-Type': file.mediaType }).end(file.data)
        return
      }
      response.writeHead(404, headers).end()
      // Tells all that is missing, not only this file: mostly a script asks for the others once it has this one.
      const missing = named.has(address) ? findMissing() : []
      if (missing.length > told) onMissing(missing)
      told = Math.max(told, missing.length)
    },

    async serveQuestion(request, response, headers) {
      const question = await readQuestion(request)
      // Only a page that means harm asks a second question before the first is answered.
      if (!question || waiting) {
        response.writeHead(400, headers).end()
        return
      }
      waiting = response.writeHead(200, headers)
      response.once('close', () => {
        if (waiting === response) waiting = undefined
      })
      onQuestion(question)
    },

    use(path) {
      if (used.has(path) || used.size >= MOST_USED) return
      used.add(path)
      onUsed(path)
    },

    async load(signal) {
      const { loadOutsideFiles } = await import('./load-outside-files.ts')
      told = 0
      await loadOutsideFiles(findMissing(), signal)
    },

    answer(value) {
      waiting?.end(JSON.stringify(value))
      waiting = undefined
    },
  }
}

async function readQuestion(request: IncomingMessage): Promise<PageQuestion | undefined> {
  try {
    const { kind, text, value } = JSON.parse(String(await readBody(request, LONGEST_QUESTION)))
    return KINDS.includes(kind) ? { kind, text: String(text), value: String(value) } : undefined
  } catch {
    // Only a page that has changed the script from `page-script.ts` sends a question that cannot be read.
    return undefined
  }
}

/** The form in which the browser asks for an address. */
const normalize = (address: string) => URL.parse(address)?.href.replace(/#.*/s, '') ?? address

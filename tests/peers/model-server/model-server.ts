/**
 * A model server for tests: speaks the three wire formats from one script and records each request whole.
 *
 *   const model = await startModelServer([{ text: 'first' }, { wait: 'forever' }])
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { setImmediate, setTimeout } from 'node:timers/promises'
import { listen, type OpenServer } from '../../support/listen.ts'
import { findFault } from './find-fault.ts'
import type { NewId, ReceivedRequest, Script, Speaker, Step, Usage, WireFormat } from './script.ts'
import { rememberThoughts, type SentThoughts } from './sent-thoughts.ts'
import { type Dialect, SERVICES } from './services.ts'
import { speakAnthropic } from './speak-anthropic.ts'
import { speakOpenAIChat } from './speak-openai-chat.ts'
import { speakOpenAIResponses } from './speak-openai-responses.ts'

/** Its address has no path, as Anthropic's own; the other two formats expect "/v1" behind it. */
export interface ModelServer extends OpenServer {
  /** Every request to a model, in order. */
  requests: ReceivedRequest[]
  /** Waits until that many requests have come. */
  received(count: number): Promise<ReceivedRequest[]>
  /** Replaces the script from the next request on. */
  setScript(script: Script): void
  /**
   * From now on, requests for a conversation's name are answered with `title`. They use up no part of the script, and are
   * not recorded.
   */
  nameConversations(title: string): void
}

/**
 * The key is the last part of the path without its query, so whatever stands before it may vary.
 */
const FORMATS: Record<
  string,
  { format: WireFormat; speak(model: string, newId: NewId, dialect?: Dialect): Speaker }
> = {
  messages: { format: 'anthropic', speak: speakAnthropic },
  completions: { format: 'openai-chat', speak: speakOpenAIChat },
  responses: { format: 'openai-responses', speak: speakOpenAIResponses },
}

/**
 * Each request runs through the same order: read, answer a request for a title, record, refuse
 * what is faulty, choose the steps, send them. The script, the title and the counter of ids are
 * shared by all requests. With port 0 the system picks a free port.
 */
export async function startModelServer(script: Script = [], port = 0): Promise<ModelServer> {
  const requests: ReceivedRequest[] = []
  const thoughts = rememberThoughts()
  let current = script
  // The number of requests recorded before the current script was set; the place in the script is
  // counted from there.
  let firstOfScript = 0
  let title: string | undefined
  let arrived = Promise.withResolvers<void>()
  let ids = 0
  // One counter serves all prefixes, so no id is given twice while the server runs: the first is
  // the prefix with 23 zeros and a 1.
  const newId: NewId = (prefix) => `${prefix}${String(++ids).padStart(24, '0')}`

  // A busy test may come back to a connection long after Node's own 5 s.
  const server = createServer({ keepAliveTimeout: 60_000 }, async (incoming, response) => {
    const path = incoming.url ?? '/'
    // The time is taken before the body is read, since reading it is this server's own work.
    const receivedAt = performance.timeOrigin + performance.now()
    const text = await readAll(incoming)
    // Requests with GET are neither recorded nor counted, so looking up the models does not move
    // the script on.
    if (incoming.method === 'GET') return answerModels(response, path)

    // `/v1/chat/completions?x=1` loses its query and is found by `completions`.
    const known = FORMATS[path.replace(/\?.*/, '').split('/').at(-1) ?? '']
    const request: ReceivedRequest = {
      method: incoming.method ?? '',
      path,
      receivedAt,
      headers: incoming.headers,
      body: parseOrKeep(text),
      format: known?.format,
      hungUp: new Promise((resolve) => {
        // Settles only if the connection closes before the answer was finished. After a complete
        // answer it stays pending for ever, so do not wait for it there.
        response.once('close', () => !response.writableFinished && resolve())
      }),
    }
    // The raw text is searched, which works for all formats alike. This has to stay before
    // `requests.push`, or naming a conversation would use up a place in the script.
    if (known && title && text.includes('title generator')) {
      const name = JSON.stringify({ title, icon: 'sparkles' })
      return answer(response, [{ text: name }], known.speak('namer', newId), newId, text, thoughts)
    }
    requests.push(request)
    // Resolved after the push, so that those who wait see the new length. The fresh promise is set
    // at once, because whoever still waits for more would otherwise find one that is already
    // resolved.
    arrived.resolve()
    arrived = Promise.withResolvers()

    if (!known) return answerJson(response, 404, { error: { message: `No such path: ${path}` } })
    // A path such as `/as/name/v1/messages` makes the server behave like the service of that name
    // in `SERVICES`; one that begins with `/openai/` is treated as `azure`.
    const service = SERVICES[path.match(/\/as\/(\w+)\//)?.[1] ?? (path.startsWith('/openai/') ? 'azure' : '')]
    // The general rules go first and give status 400. The service is asked only if they find
    // nothing, and chooses its own status.
    const fault = findFault(request) ?? thoughts.findFault(request)
    const refusal = fault ? { status: 400, message: fault } : service?.refuse(request)
    if (refusal) {
      const { status, message } = refusal
      return answerJson(response, status, { error: { type: 'invalid_request_error', message } })
    }
    // This request is already in the list, hence the 1. If a script was set after 3 requests, the
    // next makes 4, and 4 - 1 - 3 gives index 0. There must be no `await` between the push and
    // this line, or another request could raise the length. Refused requests use up a place too.
    const steps = chooseSteps(current, request, requests.length - 1 - firstOfScript)
    if (!steps) return answerJson(response, 500, { error: { message: 'The script has ended' } })
    const { model, stream } = request.body as { model: string; stream?: boolean }
    // A scripted status goes through `answer` even without `stream`, since only there its code,
    // body and headers are sent.
    if (stream || steps.some((step) => 'status' in step)) {
      await answer(response, steps, known.speak(model, newId, service?.dialect), newId, text, thoughts)
      // Also set when the script stops with `wait` or the connection breaks, so it tells when the
      // server stopped writing, not that the client has everything.
      request.answeredAt = performance.timeOrigin + performance.now()
    }
    // A request without `stream` only wants to see whether an answer comes.
    else {
      await waitBefore(steps)
      answerJson(response, 200, { id: newId('answer_'), model })
    }
  })

  return {
    ...(await listen(server, port)),
    requests,
    async received(count) {
      // Checked again after each arrival, since one promise stands for one request only. If enough
      // have come already, it returns at once, with the live array that later requests still
      // extend.
      while (requests.length < count) await arrived.promise
      return requests
    },
    setScript(next) {
      current = next
      // Makes the next request the first of the new script.
      firstOfScript = requests.length
    },
    nameConversations(next) {
      title = next
    },
  }
}

function chooseSteps(script: Script, request: ReceivedRequest, index: number): Step[] | undefined {
  // A function is asked anew for each request and can look at what was sent.
  if (typeof script === 'function') return script(request)
  // A list of lists gives each request its own steps and undefined after the last, which the
  // caller answers with status 500. A flat list is used again for every request.
  return isPerRequest(script) ? script[index] : script
}

/**
 * An empty script counts as flat: it is an answer without steps, not a script that has ended.
 */
const isPerRequest = (script: Step[] | Step[][]): script is Step[][] => Array.isArray(script[0])

async function answer(
  response: ServerResponse,
  steps: Step[],
  speaker: Speaker,
  newId: NewId,
  asked: string,
  thoughts: SentThoughts,
) {
  // The last step with the key wins, wherever it stands, so settings such as `usage`, `stop` or
  // `cutAt` need not come first.
  const find = <Key extends string>(key: Key) =>
    steps.findLast((step): step is Extract<Step, Record<Key, unknown>> => key in step)
  // Without numbers from the script they are estimated: a request of 400 characters counts as 100
  // tokens, and each step as one.
  const usage: Usage = find('usage')?.usage ?? { input: Math.ceil(asked.length / 4), output: steps.length }
  const refusal = find('status')
  // Later steps replace the same header of earlier ones. The result is spread behind the defaults
  // in both answers below, so a script can also change the content type.
  const headers = Object.assign({}, ...steps.map((step) => ('headers' in step ? step.headers : {})))
  const write = createWriter(response, find('pieceBytes')?.pieceBytes, find('cutAt'))

  // A status anywhere in the script makes the whole answer a refusal. Of the other steps only the
  // waiting, the headers and the limits of the writer still count.
  if (refusal) {
    const { status, body = '' } = refusal
    await waitBefore(steps)
    response.writeHead(status, { 'Content-Type': 'application/json', ...headers })
    await write([typeof body === 'string' ? body : JSON.stringify(body)])
    response.end()
    return
  }

  response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-cache', ...headers })
  // Node would otherwise hold the headers back until the first write, and a client could not see
  // that the answer has begun while a script starts with a pause.
  response.flushHeaders()
  let began = false
  for (const step of steps) {
    // The client may have left during a pause, or the writer may have cut the connection; the
    // remaining steps are then dropped.
    if (response.destroyed) return
    const speaks = ['text', 'phase', 'thinking', 'hiddenThinking', 'tool', 'error'].some((key) => key in step)
    // The opening events wait for the first step that says something. A pause before it thus
    // delays them too, and a script of `raw` steps alone gets none.
    if (speaks && !began) {
      began = true
      await write(speaker.begin(usage))
    }
    if ('text' in step) await write(speaker.text(typeof step.text === 'string' ? step.text : step.text()))
    else if ('phase' in step) await write(speaker.phase?.(step.phase) ?? [])
    else if ('thinking' in step) await write(speaker.thinking(step.thinking, step.signature))
    else if ('hiddenThinking' in step) await write(speaker.hiddenThinking(step.hiddenThinking))
    else if ('tool' in step) {
      const { tool: name, id = newId('call_'), input = {} } = step
      // Noted before the call is written, so that it is known when the client sends this id back.
      // An id from `newId` is fixed here once for both uses.
      thoughts.belongTo(id, steps)
      // Input given as a string goes out unchanged, so that a script can also send arguments that
      // are no valid JSON.
      await write(speaker.tool({ id, name, args: typeof input === 'string' ? input : JSON.stringify(input) }))
    } else if ('error' in step) await write(speaker.error(step.error))
    else if ('raw' in step) await write([step.raw])
    else if ('delay' in step) await setTimeout(step.delay)
    else if ('until' in step) await step.until
    else if ('wait' in step) return
  }
  // A script that writes its own events, or an error, also ends the answer itself.
  if (began && !find('error') && !find('raw')) await write(speaker.end(usage, find('stop')?.stop))
  // A step with `wait` returns earlier and never gets here, which leaves the answer open until the
  // client hangs up.
  if (!response.destroyed) response.end()
}

/** Waits as long as all steps together, since the answer is then sent in one piece. */
async function waitBefore(steps: Step[]): Promise<void> {
  for (const step of steps) {
    if ('delay' in step) await setTimeout(step.delay)
    else if ('until' in step) await step.until
  }
}

function createWriter(
  response: ServerResponse,
  pieceBytes = Number.POSITIVE_INFINITY,
  cut?: { cutAt: number; how?: 'break' | 'end' },
) {
  // Counts down over all writes of the answer, not for each text, so `cutAt` is a place in the
  // whole body in bytes. Without a cut it stays infinite.
  let left = cut?.cutAt ?? Number.POSITIVE_INFINITY
  // Resolves even if the write fails, so a client that hangs up does not make the script throw.
  const send = (piece: Buffer) => new Promise<void>((resolve) => response.write(piece, () => resolve()))
  return async (texts: string[]) => {
    for (const text of texts) {
      const bytes = Buffer.from(text)
      // Pieces are measured in bytes and may split a character. Without a size the step is
      // infinite, and the loop runs once for each text.
      for (let start = 0; start < bytes.length; start += pieceBytes) {
        if (response.destroyed || response.writableEnded) return
        // The nearest of three ends counts: the size of a piece, the cut, the end of the text. For
        // 40 bytes with pieces of 10 and a cut at 25 it sends 10, 10 and 5; then nothing is left
        // and the connection is ended or broken.
        const piece = bytes.subarray(start, Math.min(start + pieceBytes, start + left, bytes.length))
        left -= piece.length
        await send(piece)
        // Gives the event loop a turn between two pieces, so that they are not all written in one
        // go.
        if (left > 0) await setImmediate()
        else if (cut?.how === 'end') response.end()
        else response.destroy()
      }
    }
  }
}

function answerModels(response: ServerResponse, path: string): void {
  // Google's list has this prefix before each name.
  const prefix = path.startsWith('/v1beta/') ? 'models/' : ''
  const data = ['scripted-model', 'scripted-model-mini'].map((id) => ({
    id: prefix + id,
    object: 'model',
    owned_by: 'local',
  }))
  if (path.replace(/\?.*/, '').endsWith('/models')) answerJson(response, 200, { object: 'list', data })
  else answerJson(response, 404, { error: { message: `No such path: ${path}` } })
}

function answerJson(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
}

async function readAll(incoming: IncomingMessage): Promise<string> {
  // The chunks are joined before they are decoded, as a character may be split between two of
  // them.
  return Buffer.concat(await incoming.toArray()).toString()
}

function parseOrKeep(text: string): unknown {
  // A body that is no JSON is kept as text, so it is still recorded; `findFault` then refuses it
  // because it is no object.
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

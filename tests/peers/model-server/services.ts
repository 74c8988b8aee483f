/**
 * Services that refuse more than the others, in their own words, each under a path of its own: ADDRESS/as/mistral/v1.
 * Azure's is always /openai.
 * Some of them have a `dialect`: they send thoughts or signatures in a form of their own, and want them back in it.
 */
import type { ReceivedRequest } from './script.ts'

/**
 * Names where thoughts and signatures travel in the Chat Completions format: `parts` puts thoughts
 * among the content parts, `signed calls` puts a signature in a call's `extra_content`, and
 * `details` puts both in `reasoning_details`. Without a dialect, thoughts go out as
 * `reasoning_content`.
 */
export type Dialect = 'parts' | 'signed calls' | 'details'

export interface Service {
  dialect?: Dialect
  /**
   * Gives undefined when the request breaks no rule; otherwise the status and the text to refuse
   * it with.
   */
  refuse(request: ReceivedRequest): Refusal | undefined
}

interface Refusal {
  status: number
  message: string
}

/**
 * Has just the fields that the rules read, all optional, because one type stands for user,
 * assistant and tool messages alike.
 */
interface Message {
  role?: string
  type?: string
  content?: unknown
  reasoning_content?: string
  /**
   * An entry with readable thoughts has no `data`; a signature arrives as the `data` of an entry
   * of its own.
   */
  reasoning_details?: { data?: string }[]
  tool_call_id?: string
  tool_calls?: { id: string; extra_content?: { google?: { thought_signature?: string } } }[]
}

interface Body extends Record<string, unknown> {
  model: string
  messages?: Message[]
  /**
   * Stays unknown because one rule tests whether it is a list at all.
   */
  input?: unknown
}

/**
 * Any truthy result of `isBroken` counts as broken, so a rule can return the offending value
 * itself, such as `stream_options`. The second argument is an empty list when the body has no
 * `messages`, which lets rules walk it without a check.
 */
type Rule = [status: number, message: string, isBroken: (body: Body, messages: Message[]) => unknown]

/** Refuses a request for the first rule that it breaks. */
const refuseBy = (rules: Rule[]) => (request: ReceivedRequest) => {
  const body = request.body as Body
  // The order of the rules decides which message a request gets when it breaks several. For kimi,
  // a temperature of 0.6 together with missing thoughts is answered with the temperature message.
  // When no rule is broken, the empty list leaves both names undefined, and the next line then
  // returns undefined.
  const [status, message] = rules.find(([, , isBroken]) => isBroken(body, body.messages ?? [])) ?? []
  return status && message ? { status, message } : undefined
}

/**
 * The signature that services of both dialects with signed calls send, and Google's own word for a call that nobody has
 * signed.
 */
export const SIGNATURE = 'signed by the scripted model'
/**
 * Compares whole strings, so a signature that was cut or changed counts as none, and so does a
 * missing one.
 */
const isSigned = (signature?: string) =>
  signature === SIGNATURE || signature === 'skip_thought_signature_validator'

/**
 * Searches the JSON text, so it finds a word at any depth, as a key or as a value.
 */
const holds = (body: unknown, text: string) => JSON.stringify(body).includes(text)
/**
 * The place is fixed by the rule and not worked out from the request: `forbidden('body',
 * 'messages', '1', ...)` names message 1 wherever the field was found.
 */
const forbidden = (...place: string[]) =>
  `{"detail":[{"type":"extra_forbidden","loc":${JSON.stringify(place)},"msg":"Extra inputs are not permitted"}]}`
/**
 * Messages without calls pass whatever they hold, and so does an empty list. With calls, an empty
 * `reasoning_content` counts as missing.
 */
const hasThoughtsWithCalls = (messages: Message[]) =>
  messages.every(({ tool_calls, reasoning_content }) => !tool_calls || reasoning_content)

/**
 * The messages are fixed texts, so an index in them need not match the offending message. A
 * default such as `temperature = 1` lets a request pass that leaves the field out. The patterns
 * with `(?!...)` match a signature that does not begin with the expected seal, and one such
 * signature is enough to refuse. Google's rule looks at the first call of each message only, so
 * later calls beside it may go unsigned. Llama's rule exempts tool messages: user, user is
 * refused, but assistant, tool, tool, assistant passes.
 */
export const SERVICES: Record<string, Service> = {
  claude: {
    refuse: refuseBy([
      [
        400,
        '`temperature` may only be set to 1 when thinking is enabled.',
        ({ thinking, temperature = 1 }) => thinking && temperature !== 1,
      ],
      [
        400,
        'messages.1.content.0: Invalid `signature` in `thinking` block',
        ({ messages }) => /"signature":"(?!sealed-claude)/.test(JSON.stringify(messages)),
      ],
    ]),
  },
  google: {
    dialect: 'signed calls',
    refuse: refuseBy([
      [
        400,
        'Invalid JSON payload received. Unknown name "reasoning_content" at \'messages[1]\': Cannot find field.',
        (_body, messages) => messages.some(({ reasoning_content }) => reasoning_content),
      ],
      [
        400,
        'Function call is missing a thought_signature in functionCall parts. This is required for tools to work correctly, and missing thought_signature may lead to degraded model performance.',
        (_body, messages) =>
          messages.some(
            ({ tool_calls: [call] = [] }) => call && !isSigned(call.extra_content?.google?.thought_signature),
          ),
      ],
    ]),
  },
  openrouter: {
    dialect: 'details',
    refuse: refuseBy([
      [
        400,
        'Gemini models require OpenRouter reasoning details to be preserved in each request. Upstream error: Function call is missing a thought_signature in functionCall parts.',
        (_body, messages) =>
          messages.some(
            ({ tool_calls, reasoning_details = [] }) =>
              tool_calls && !reasoning_details.some(({ data }) => isSigned(data)),
          ),
      ],
    ]),
  },
  mistral: {
    dialect: 'parts',
    refuse: refuseBy([
      [422, forbidden('body', 'stream_options', 'include_usage'), ({ stream_options }) => stream_options],
      [
        422,
        forbidden('body', 'messages', '1', 'assistant', 'reasoning_content'),
        (_body, messages) => messages.some(({ reasoning_content }) => reasoning_content),
      ],
      [
        400,
        'Tool call id was call_1 but must be a-z, A-Z, 0-9, with a length of 9.',
        (_body, messages) =>
          messages.some(({ tool_call_id }) => tool_call_id && !/^[a-z\d]{9}$/i.test(tool_call_id)),
      ],
      [
        400,
        "Unexpected role 'user' after role 'tool'",
        (_body, messages) =>
          messages.some(({ role }, index) => role === 'user' && messages[index - 1]?.role === 'tool'),
      ],
    ]),
  },
  /** A server with a model that sees no pictures. */
  llama: {
    refuse: refuseBy([
      [
        500,
        'image input is not supported - hint: if this is unexpected, you may need to provide the mmproj',
        (body) => holds(body, 'image_url'),
      ],
      [
        400,
        'Conversation roles must alternate user/assistant/user/assistant/...',
        (_body, messages) =>
          messages.some(({ role }, index) => role !== 'tool' && role === messages[index - 1]?.role),
      ],
    ]),
  },
  deepseek: {
    refuse: refuseBy([
      [
        400,
        'Failed to deserialize the JSON body into the target type: messages[0]: unknown variant `image_url`, expected `text` at line 1 column 197',
        (body) => holds(body, 'image_url'),
      ],
      [
        400,
        'Missing `reasoning_content` field in the assistant message at message index 1.',
        (_body, messages) => !hasThoughtsWithCalls(messages),
      ],
    ]),
  },
  kimi: {
    refuse: refuseBy([
      [
        400,
        'invalid temperature: only 1 is allowed for this model',
        ({ temperature = 1 }) => temperature !== 1,
      ],
      [
        400,
        'thinking is enabled but reasoning_content is missing in assistant tool call message at index 1',
        (_body, messages) => !hasThoughtsWithCalls(messages),
      ],
    ]),
  },
  openai: {
    refuse: refuseBy([
      [
        400,
        "Additional properties are not allowed ('reasoning_content' was unexpected) - 'messages.1'",
        (_body, messages) => messages.some(({ reasoning_content }) => reasoning_content),
      ],
      [
        400,
        "Invalid 'messages[2].content[0].type': image URLs are only allowed for messages with role 'user'",
        (_body, messages) =>
          messages.some(({ role, content }) => role === 'tool' && holds(content, 'image_url')),
      ],
      [
        400,
        'The encrypted content seal... could not be verified. Reason: Encrypted content could not be decrypted or parsed.',
        ({ input }) => /"encrypted_content":"(?!sealed-openai)/.test(JSON.stringify(input)),
      ],
    ]),
  },
  codex: {
    refuse: refuseBy([
      [400, 'Instructions are required', ({ instructions }) => !instructions],
      [400, 'Input must be a list', ({ input }) => !Array.isArray(input)],
      [400, 'Store must be set to false', ({ store }) => store !== false],
      [400, 'Stream must be set to true', ({ stream }) => stream !== true],
      [400, 'Unsupported parameter: max_output_tokens', ({ max_output_tokens }) => max_output_tokens],
    ]),
  },
  azure: {
    // Depends on path and headers alone, so it is a function of its own and not a list of rules
    // over the body. The path is judged first: an unknown path without a key gets 404, not 401.
    refuse: ({ path, headers }) => {
      const isDeployment = /\/openai\/deployments\/[^/]+\/chat\/completions\?api-version=/.test(path)
      // The newer route must end in lowercase letters and slashes: `/openai/v1/responses` passes,
      // but the same path with `?api-version=` behind it gets 404. The deployments route is the
      // reverse and needs that query.
      if (!isDeployment && !/\/openai\/v1\/[a-z/]+$/.test(path))
        return { status: 404, message: 'Resource not found' }
      // The newer route, /openai/v1, takes the key as other services do, too.
      const hasKey = headers['api-key'] || (!isDeployment && headers.authorization)
      return hasKey
        ? undefined
        : { status: 401, message: 'Access denied due to invalid subscription key or wrong API endpoint.' }
    },
  },
}

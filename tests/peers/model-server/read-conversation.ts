/** The same view of a request in whichever of the three formats it came. */
import type { ReceivedRequest } from './script.ts'

export interface Conversation {
  system: string
  /** What the user last said, without the reminders and times that the application adds. */
  asked: string
  /** The result that the conversation ends in, when it ends in one. */
  result: string | undefined
  tools: OfferedTool[]
  wantsThinking: boolean
}

export interface OfferedTool {
  name: string
  schema: { properties?: Record<string, { type?: string; enum?: unknown[] }>; required?: string[] }
}

type Json = Record<string, unknown>

export function readConversation({ body, format }: ReceivedRequest): Conversation {
  const request = body as Json
  const given = format === 'openai-responses' ? request.input : request.messages
  const entries = (typeof given === 'string' ? [{ role: 'user', content: given }] : given) as Json[]
  const instructions = entries.filter(({ role }) => role === 'system' || role === 'developer')
  const asked = entries
    .filter(({ role }) => role === 'user')
    .map(({ content }) =>
      readText(content)
        .replace(/<system-reminder>[\s\S]*?<\/system-reminder>/g, '')
        .replace(/\[\w{3} \d+ \w+ \d{4}, \d\d:\d\d\]/, '')
        .trim(),
    )
    .findLast(Boolean)
  const thinking = request.thinking as Json | undefined
  return {
    system: [request.system, request.instructions, ...instructions.map(({ content }) => content)]
      .map(readText)
      .join('\n'),
    asked: asked ?? '',
    result: readResult(entries.findLast((entry) => !isPictures(entry)) ?? {}),
    tools: ((request.tools ?? []) as Json[]).map((tool) => {
      const definition = (tool.function ?? tool) as Json
      const schema = definition.parameters ?? definition.input_schema ?? {}
      return { name: String(definition.name), schema: schema as OfferedTool['schema'] }
    }),
    wantsThinking:
      thinking?.type === 'enabled' ||
      Boolean(request.reasoning_effort ?? request.enable_thinking ?? request.reasoning),
  }
}

/** Some formats have the pictures of a result in a message of their own behind it. */
const isPictures = ({ content }: Json) =>
  Array.isArray(content) &&
  content.length > 0 &&
  content.every(({ type }) => /^(input_image|image_url)$/.test(type))

function readResult(last: Json): string | undefined {
  if (last.role === 'tool') return readText(last.content)
  if (last.type === 'function_call_output') return readText(last.output)
  const results = Array.isArray(last.content) ? last.content.filter(({ type }) => type === 'tool_result') : []
  return results.length ? results.map(({ content }) => readText(content)).join('\n\n') : undefined
}

function readText(content: unknown): string {
  if (typeof content === 'string') return content
  return Array.isArray(content) ? content.map((part) => part.text ?? '').join('\n') : ''
}

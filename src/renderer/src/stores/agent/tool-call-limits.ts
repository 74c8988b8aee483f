/**
 * Tools may take and give any amount of text and pictures. What the stores keep of a call is shortened here, so that the
 * views and the settings file stay small.
 */
import type { ImageBlock, TextBlock, ToolResultContent } from '../../base/api/messages.ts'
import { cutText } from '../../base/cut-text.ts'
import type { ToolCallState } from './tool-calls.ts'

const INPUT_LIMIT = 8000
const KEPT_TEXT_LIMIT = 2000
const KEPT_ITEMS = 20
const OUTPUT_LIMIT = 12000
const IMAGE_LIMIT = 4096

/** What a card shows of a call even when its input was too long to keep. */
const KEPT_FIELDS = [
  'path',
  'file_path',
  'source_path',
  'target_path',
  'cwd',
  'command',
  'pattern',
  'include',
  'owner',
  'repo',
  'url',
  'name',
  'subagent_type',
]

/** Takes a whole call or a patch: an absent field stays absent. */
export function limitToolCall<Call extends Partial<ToolCallState>>(call: Call): Call {
  const limited = { ...call }
  if (call.input) limited.input = limitInput(call.input)
  if (call.output) limited.output = limitOutput(call.output)
  return limited
}

function limitInput(input: Record<string, unknown>): Record<string, unknown> {
  const text = serialize(input)
  if (text !== undefined && text.length <= INPUT_LIMIT) return input
  const kept: Record<string, unknown> = {}
  for (const field of KEPT_FIELDS) {
    const value = Object.hasOwn(input, field) ? limitField(input[field]) : undefined
    if (value !== undefined) kept[field] = value
  }
  const preview = text === undefined ? '[unserializable input]' : cutText(text, INPUT_LIMIT)
  return { _truncated: true, ...kept, preview }
}

function serialize(input: object): string | undefined {
  try {
    return JSON.stringify(input)
  } catch {
    return undefined
  }
}

function limitField(value: unknown): unknown {
  if (typeof value === 'string') return cutText(value, KEPT_TEXT_LIMIT)
  if (isPlain(value)) return value
  if (Array.isArray(value) && value.every(isPlain)) return value.slice(0, KEPT_ITEMS).map(limitField)
  return undefined
}

function isPlain(value: unknown): boolean {
  return value === null || ['string', 'number', 'boolean'].includes(typeof value)
}

function limitOutput(output: ToolResultContent): ToolResultContent {
  if (typeof output === 'string') return cutText(output, OUTPUT_LIMIT)
  const kept: (TextBlock | ImageBlock)[] = []
  let length = 0
  for (const block of output) {
    if (block.type === 'text') {
      const text = cutText(block.text, OUTPUT_LIMIT)
      kept.push({ ...block, text })
      length += text.length
    } else kept.push(limitImage(block))
    if (length >= OUTPUT_LIMIT) {
      kept.push({ type: 'text', text: `[tool output truncated after ${OUTPUT_LIMIT} chars]` })
      break
    }
  }
  return kept
}

function limitImage(block: ImageBlock): TextBlock | ImageBlock {
  if (block.source.type !== 'base64' || block.source.data.length <= IMAGE_LIMIT) return block
  return { type: 'text', text: `[image data omitted, ${block.source.data.length} base64 chars]` }
}

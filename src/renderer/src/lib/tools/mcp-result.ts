/** Turns the answer of a server into what the model reads: pictures as pictures, other files as a word on them. */
import { type ImageBlock, type ToolResultContent, textsOf } from '../../base/api/messages.ts'
import { isObject } from '../../base/api/wire-json.ts'
import { checkLength } from './answer-length.ts'

export const ASK_FOR_LESS = 'Ask the tool for less at a time.'

export function toToolResult(result: unknown): ToolResultContent {
  const { content, structuredContent, ...rest } = Object(result)
  if (!Array.isArray(content)) return checkLength(JSON.stringify(result), ASK_FOR_LESS)
  const pictures: ImageBlock[] = []
  const described = {
    ...rest,
    content: content.map((item) => withoutBytes(item, pictures)),
    // Newer servers send their result twice, as text and as `structuredContent`. The model needs it once.
    ...(structuredContent !== undefined && !saysSame(content, structuredContent) && { structuredContent }),
  }
  const files = new Set(content.map(bytesOf).filter(Boolean))
  const text = JSON.stringify(described, (_name, value) => (files.has(value) ? undefined : value))
  checkLength(text, ASK_FOR_LESS)
  return pictures.length ? [{ type: 'text', text }, ...pictures] : text
}

/** The bytes of a picture, sound or file. In other items, "data" is meant for the model. */
function bytesOf(item: unknown): unknown {
  const { type, data, resource } = Object(item)
  return type === 'image' || type === 'audio' ? data : Object(resource).blob
}

/** Takes the bytes out of an item: as letters, one file would fill the model's context. */
function withoutBytes(item: unknown, pictures: ImageBlock[]): unknown {
  const { type, data, mimeType, resource } = Object(item)
  if (type === 'resource' && isObject(resource) && typeof resource.blob === 'string') {
    const { blob, ...described } = resource
    return { type, resource: { ...described, ...takeBytes(blob, described.mimeType, pictures) } }
  }
  return (type === 'image' || type === 'audio') && typeof data === 'string'
    ? { type, mimeType, ...takeBytes(data, mimeType, pictures) }
    : item
}

function takeBytes(data: string, mimeType: unknown, pictures: ImageBlock[]): object {
  if (!String(mimeType).startsWith('image/')) return { bytes: Math.floor((data.length * 3) / 4) }
  pictures.push({ type: 'image', source: { type: 'base64', mediaType: String(mimeType), data } })
  return {}
}

/** Whether one of the texts has all of the structured content: as the same JSON, or as the only text in it. */
function saysSame(content: unknown[], structured: unknown): boolean {
  const values = Object.values(Object(structured))
  const whole = [JSON.stringify(structured), ...(values.length === 1 ? values : [])]
  return textsOf(content as []).some((text) => whole.includes(text) || whole.includes(compact(text)))
}

function compact(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text))
  } catch {
    return text
  }
}

/** What somebody has written, out of the JSON text that each type of message has in a form of its own. */
import { noteFile, notePlace } from '../notes.ts'

/** Notes by the type of a message. A video has a picture as well, which only stands for it. */
const NOTES: Record<string, (content: Content) => string> = {
  file: ({ file_name }) => noteFile(file_name),
  media: ({ file_name }) => noteFile(file_name),
  folder: ({ file_name }) => noteFile(file_name),
  location: ({ name, latitude, longitude }) => notePlace(name, latitude, longitude),
  sticker: () => '[User sent a sticker]',
  merge_forward: () => '[User forwarded messages that cannot be read here]',
}

export interface Mention {
  /** The placeholder in the text, such as "@_user_1". */
  key?: string
  name?: string
  id?: { open_id?: string }
}

interface PostPart {
  tag?: string
  text?: string
  href?: string
  image_key?: string
}

interface Content {
  text?: string
  image_key?: string
  file_name?: string
  /** Of a place. */
  name?: string
  latitude?: string
  longitude?: string
  /** Of a rich text: lines of parts. */
  title?: string
  content?: PostPart[][]
}

export function readMessage(
  type: string,
  json: string,
  mentions: Mention[],
): { text: string; pictures: string[] } {
  const content = parse(json)
  const note = NOTES[type]?.(Object(content))
  if (note) return { text: note, pictures: [] }
  if (typeof content === 'string') return { text: withoutMentions(content, mentions), pictures: [] }
  const lines = Array.isArray(content.content) ? content.content : []
  const texts = [content.title, content.text, ...lines.map((parts) => parts.map(textOf).join(''))]
  const parts = [content, ...lines.flat().filter(({ tag }) => tag === 'img')]
  const pictures = parts.flatMap(({ image_key }) => image_key ?? [])
  return { text: withoutMentions(texts.filter(Boolean).join('\n'), mentions), pictures }
}

const textOf = ({ text = '', href }: PostPart) => (href && href !== text ? `${text} (${href})` : text)

function parse(json: string): Content | string {
  try {
    return Object(JSON.parse(json))
  } catch {
    return json
  }
}

/** Removes the longest keys first, since "@_user_1" is also the beginning of "@_user_10". */
function withoutMentions(text: string, mentions: Mention[]): string {
  const keys = mentions.flatMap(({ key }) => key || []).sort((a, b) => b.length - a.length)
  return keys.reduce((rest, key) => rest.replaceAll(key, '').trim(), text.trim())
}

/** What somebody has written, out of the JSON text that each type of message has in a form of its own. */

export interface Mention {
  /** What stands for it in the text. */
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
  /** Of a rich text: lines of parts. */
  title?: string
  content?: PostPart[][]
}

export function readMessage(json: string, mentions: Mention[]): { text: string; pictures: string[] } {
  const content = parse(json)
  if (typeof content === 'string') return { text: withoutMentions(content, mentions), pictures: [] }
  const lines = Array.isArray(content.content) ? content.content : []
  const texts = [content.title, content.text, ...lines.map((parts) => parts.map(textOf).join(''))]
  const pictures = [content, ...lines.flat()].flatMap(({ image_key }) => image_key ?? [])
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

/** The longest first: the key of the first person is also the beginning of the tenth one's. */
function withoutMentions(text: string, mentions: Mention[]): string {
  const keys = mentions.flatMap(({ key }) => key || []).sort((a, b) => b.length - a.length)
  return keys.reduce((rest, key) => rest.replaceAll(key, '').trim(), text.trim())
}

/** Some models write their reasoning into the answer, between think tags. */

/** Finds an opening tag anywhere in a text. */
export const THINK_OPEN_TAG_RE = /<\s*think\s*>/i

const ANY_TAG = /<\s*\/?\s*think\s*>/gi
/** From an opening tag to the nearest closing one, or to the end of the text. */
const SECTION = /<\s*think\s*>([\s\S]*?)(?:(<\s*\/\s*think\s*>)|$)/gi

export interface ThinkSegment {
  type: 'text' | 'think'
  content: string
  /** Of thinking only: whether a closing tag has ended it. */
  closed?: boolean
}

export function stripThinkTagMarkers(text: string): string {
  return text.replace(ANY_TAG, '')
}

/** Without the reasoning, also where it has not ended yet. */
export function stripThinkTags(text: string): string {
  return stripThinkTagMarkers(text.replace(SECTION, '')).trim()
}

export function parseThinkTags(text: string): ThinkSegment[] {
  if (!THINK_OPEN_TAG_RE.test(text)) return [{ type: 'text', content: stripThinkTagMarkers(text) }]
  const segments: ThinkSegment[] = []
  const addText = (part: string) => {
    const content = stripThinkTagMarkers(part)
    if (content.trim()) segments.push({ type: 'text', content })
  }
  let end = 0
  for (const section of text.matchAll(SECTION)) {
    addText(text.slice(end, section.index))
    const [whole, content = '', closingTag] = section
    segments.push({ type: 'think', content: stripThinkTagMarkers(content), closed: Boolean(closingTag) })
    end = section.index + whole.length
  }
  addText(text.slice(end))
  return segments
}

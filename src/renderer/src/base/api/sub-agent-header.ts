/**
 * The result of a sub-agent begins with a header that tells the views how the run went. No model is sent it: it holds
 * everything that the sub-agent has read, which is what the sub-agent was to keep out of the conversation.
 */
export const META_PREFIX = '<!--subagent-meta:'
export const META_SUFFIX = '-->\n'

/** A text without a whole header is all body. */
export function splitSubAgentHeader(text: string): { header?: string; body: string } {
  const end = text.startsWith(META_PREFIX) ? text.indexOf(META_SUFFIX) : -1
  if (end < 0) return { body: text }
  return { header: text.slice(META_PREFIX.length, end), body: text.slice(end + META_SUFFIX.length) }
}

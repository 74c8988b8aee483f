/**
 * Servers refuse a request with half an emoji in it, as is left where a text was cut, and with it every later request
 * of the conversation. JSON has them as "\ud83d"; in a text that itself speaks of one, the backslash is escaped.
 */
export function writeJson(value: unknown): string {
  const text = JSON.stringify(value)
  if (!text.includes('\\ud')) return text
  return text.replace(/\\(?:ud...|.)/g, (escaped) => (escaped.startsWith('\\ud') ? '\ufffd' : escaped))
}

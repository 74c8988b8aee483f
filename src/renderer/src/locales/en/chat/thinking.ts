/**
 * The unit belongs to the text, so `seconds` is a bare number: 12 gives "Thought for 12s".
 */
export const thinking = {
  thoughtFor: 'Thought for {{seconds}}s',
  thinkingFor: 'Thinking for {{seconds}}s',
  thinkingEllipsis: 'Thinking…',
  thoughts: 'Thoughts',
}

/** A conversation as a text to read, to hand on or to paste elsewhere. Thinking and pictures stay behind. */

import { withoutReminders } from '#shared/reminders.ts'
import { isReplaced, isSummary } from '../../base/api/context.ts'
import type {
  ContentBlock,
  CutOffBlock,
  TokenUsage,
  ToolResultContent,
  UnifiedMessage,
} from '../../base/api/messages.ts'
import { splitSubAgentHeader } from '../../base/api/sub-agent-header.ts'
import { stripThinkTags } from '../../base/api/think-tags.ts'
import { answerFailure } from '../../locales/answer-failure.ts'
import { texts } from '../../locales/texts.ts'
import type { Session } from '../../stores/chat/session.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'

/**
 * Reads just the messages held in the session, so they must be loaded beforehand. Builds one flat
 * list of lines, joined at the end; an empty string in it becomes a blank line.
 */
export function sessionToMarkdown(session: Session): string {
  const messages = session.messages.filter((message) => message.role !== 'system' && !isReplaced(message))
  const lines = [
    `# ${shownTitle(session.title)}`,
    '',
    `- **Mode**: ${texts.t(`mode.${session.mode}`)}`,
    `- **Messages**: ${messages.length}`,
    `- **Created**: ${new Date(session.createdAt).toLocaleString()}`,
    `- **Updated**: ${new Date(session.updatedAt).toLocaleString()}`,
  ]
  if (session.workingFolder) lines.push(`- **Working Folder**: \`${session.workingFolder}\``)
  if (session.pinned) lines.push('- **Pinned**: Yes')
  const said = messages.flatMap(messageLines)
  // The totals take the unfiltered messages: tokens spent on a replaced answer were still used.
  // Spreading into an array literal, unlike spreading into push, has no limit on the number of
  // arguments.
  return [...lines, '', '---', '', ...said, ...totalLines(session.messages)].join('\n')
}

/**
 * Blocks that yield an empty string, such as thinking, are dropped before joining, so they leave
 * no extra blank lines.
 */
export function contentToMarkdown(content: string | ContentBlock[]): string {
  if (typeof content === 'string') return toText(content)
  return content.map(blockToMarkdown).filter(Boolean).join('\n\n')
}

/** Leaves out what a model has thought aloud, or was told beside the words of the user. */
const toText = (text: string) =>
  withoutReminders(/^\s*<\s*think\s*>/i.test(text) ? stripThinkTags(text) : text)

/**
 * Made once and shared, because setting up a locale format anew for each message is slow in long
 * conversations.
 */
const TIME = new Intl.DateTimeFormat([], { hour: '2-digit', minute: '2-digit' })

/**
 * Ends with an empty line, which separates the message from the next heading or from the totals.
 */
function messageLines(message: UnifiedMessage): string[] {
  const { role, content, createdAt, usage } = message
  const speaker = isSummary(message) ? 'Summary' : role === 'user' ? 'User' : 'Assistant'
  const time = TIME.format(createdAt)
  const lines = [`## ${speaker} <sub>${time}</sub>`, '', contentToMarkdown(content)]
  // Summaries show their tokens too; just those of the user's messages are left out.
  if (usage && speaker !== 'User') lines.push('', `<sub>Tokens: ${describeUsage(usage)}</sub>`)
  return [...lines, '']
}

function describeUsage(usage: TokenUsage): string {
  const parts = [`${usage.inputTokens} in`, `${usage.outputTokens} out`]
  if (usage.cacheReadTokens) parts.push(`${usage.cacheReadTokens} cached`)
  if (usage.reasoningTokens) parts.push(`${usage.reasoningTokens} reasoning`)
  return parts.join(' / ')
}

/**
 * Messages without usage count as 0. When input and output are both 0 there is no closing section,
 * whatever the other counts say.
 */
function totalLines(messages: UnifiedMessage[]): string[] {
  const sum = (field: Exclude<keyof TokenUsage, 'requestTimings'>) =>
    messages.reduce((total, { usage }) => total + (usage?.[field] ?? 0), 0)
  const [input, output] = [sum('inputTokens'), sum('outputTokens')]
  if (input + output === 0) return []
  const others = [
    [sum('cacheReadTokens'), 'cache read'],
    [sum('cacheCreationTokens'), 'cache write'],
    [sum('reasoningTokens'), 'reasoning'],
  ].flatMap(([count, name]) => (count ? `${count} ${name}` : []))
  // With 5 in, 2 out and 4 read from the cache, this gives "7 (5 input + 2 output | 4 cache
  // read)". The other counts are listed but not added to the total.
  const details = [`${input} input + ${output} output`, ...(others.length ? [others.join(', ')] : [])]
  return ['---', '', `**Total tokens**: ${input + output} (${details.join(' | ')})`, '']
}

/**
 * Typed by the reasons themselves, so a new reason without words here fails to compile.
 */
const CUT_OFFS: Record<CutOffBlock['reason'], string> = {
  length: 'length limit',
  filter: 'content filter',
  rounds: 'as many rounds as allowed',
  stopped: 'stopped by the user',
  message: 'made way for the next message',
  interrupted: 'the application was closed',
  silent: 'the model gave no answer',
  team: 'its team was interrupted',
}

function blockToMarkdown(block: ContentBlock): string {
  switch (block.type) {
    case 'text':
      return toText(block.text)
    case 'failure':
      return `> **Error:** ${answerFailure(block)}`
    case 'cut_off':
      return `> **Cut off:** ${CUT_OFFS[block.reason]}`
    case 'tool_use': {
      const { name, input } = block
      if (name !== 'Task')
        return `**Tool Call: \`${name}\`**\n${fence(JSON.stringify(input, null, 2), 'json')}`
      // The prompt stands in when there is no description. With neither, the line ends after the
      // dash, and a missing type shows as "?".
      return `**🧠 Task: \`${input.subagent_type ?? '?'}\`** — ${input.description ?? input.prompt ?? ''}`
    }
    case 'tool_result':
      return `**Tool Result** (${block.isError ? 'error' : 'success'}):\n${fence(resultText(block.content))}`
    // Thinking and other kinds without a case end here, and contentToMarkdown then drops the empty
    // string.
    default:
      return ''
  }
}

function resultText(content: ToolResultContent): string {
  if (typeof content === 'string') return splitSubAgentHeader(content).body
  const texts = content.map((block) => {
    if (block.type === 'text') return block.text
    return block.type === 'image' ? `[Image: ${readMediaType(block.source)}]` : ''
  })
  // An empty list of blocks would leave an empty fence, so it gets the placeholder instead.
  return texts.join('\n') || '[Image]'
}

/**
 * A source that names no media type shows as "[Image: image]".
 */
const readMediaType = (source: object) => ('mediaType' in source ? source.mediaType : 'image')

/** The fence is longer than any run of backquotes in the text, which would otherwise end it early. */
function fence(text: string, language = ''): string {
  const runs: string[] = text.match(/`{3,}/g) ?? []
  // Starting from 2 gives a fence of three backquotes when the text has no run that long; a run of
  // four gives five. Reducing avoids passing every length as an argument to Math.max, which fails
  // on very many runs.
  const longest = runs.reduce((most, { length }) => Math.max(most, length), 2)
  const mark = '`'.repeat(longest + 1)
  return `${mark}${language}\n${text}\n${mark}`
}

/** Answers any conversation well enough to try the application without an account. */
import { type Conversation, type OfferedTool, readConversation } from './read-conversation.ts'
import type { ReceivedRequest, Step } from './script.ts'

/**
 * The first case that fits decides: a request for a title, a result to explain, a tool to call,
 * and otherwise the fixed answer.
 */
export function answerFriendly(request: ReceivedRequest): Step[] {
  const conversation = readConversation(request)
  const { system, asked, result, wantsThinking } = conversation
  // The answer is JSON in a single step, as the title is read by a program. A message without
  // words gets the title "A picture".
  if (/title generator/i.test(system)) {
    return [{ text: JSON.stringify({ title: asked.slice(0, 30) || 'A picture', icon: 'sparkles' }) }]
  }
  const thinking = wantsThinking ? speak('thinking', think(conversation)) : []
  // This comes before `chooseTool`, so that the result of a tool is answered in words and does not
  // lead to a further call.
  if (result !== undefined) return [...thinking, ...speak('text', explainResult(result))]
  const call = chooseTool(conversation)
  return call
    ? [...thinking, ...speak('text', `I will use **${call.tool}** for that.`), call]
    : [...thinking, ...speak('text', answer(asked))]
}

/** Sends the text word by word, at the pace of a quick model. */
function speak(kind: 'text' | 'thinking', content: string): Step[] {
  // Each piece takes the space before its word along: "Hi there" gives "Hi" and " there", so the
  // pieces put together are the text again, except for space at its end. An empty text gives no
  // pieces.
  const words = content.match(/\s*\S+\s*?/g) ?? []
  const pieces = words.flatMap((word): Step[] => [
    kind === 'text' ? { text: word } : { thinking: word },
    { delay: 15 },
  ])
  // The signature follows in a step without words, after the whole thought. `findFault` refuses a
  // thought without one for some models when the conversation is sent back.
  return kind === 'text' ? pieces : [...pieces, { thinking: '', signature: 'c2NyaXB0ZWQ=' }]
}

const think = ({ asked, result }: Conversation) =>
  result === undefined
    ? `The user says: "${asked.slice(0, 120)}". I look at what they need and whether one of my tools helps.`
    : 'The tool has answered. I sum up what matters in it.'

function explainResult(result: string): string {
  const excerpt = result.length > 800 ? `${result.slice(0, 800)}\n…` : result
  return `The tool answered:\n\n\`\`\`\n${excerpt}\n\`\`\`\n\nAsk for another tool, or for anything else.`
}

/** Which tool the model calls for which wish of the user. It calls the first one that matches and is offered. */
const WISHES: { tool: string; when: RegExp; input(match: RegExpMatchArray): object }[] = [
  {
    tool: 'Bash',
    when: /(?:run|execute|command|运行|执行)[^`]*`([^`]+)`/i,
    // The first element of a match is the whole text that matched, so it is skipped; the group
    // behind it is the command between the backticks.
    input: ([, command]) => ({ command }),
  },
  {
    tool: 'Write',
    when: /(?:write|create|写|创建).*?([\w./-]+\.\w+)/i,
    input: ([, file_path]) => ({ file_path, content: '# Written by the scripted model\n\nHello!\n' }),
  },
  {
    tool: 'Read',
    when: /(?:read|open|show|读|打开).*?([\w./-]+\.\w+)/i,
    // "Read README.md" gives `README.md`: the group needs a dot with letters behind it, so words
    // before the name are passed over.
    input: ([, file_path]) => ({ file_path }),
  },
  {
    tool: 'Grep',
    when: /(?:search|find|搜索|查找)[^"“]*["“]([^"”]+)["”]/i,
    input: ([, pattern]) => ({ pattern }),
  },
  { tool: 'LS', when: /\b(?:files?|folders?|list)\b|文件|目录/i, input: () => ({ path: '.' }) },
]

function chooseTool({ asked, tools }: Conversation): { tool: string; input: object } | undefined {
  for (const { tool, when, input } of WISHES) {
    const match = asked.match(when)
    // A wish that matches is passed over if its tool is not offered, and a later one may still
    // fit.
    if (match && tools.some(({ name }) => name === tool)) return { tool, input: input(match) }
  }
  // If no wish fits, the user can name a tool outright, in its exact case. The name is escaped
  // because a dot in it would otherwise match any character.
  const named = tools.find(({ name }) => new RegExp(`\\b${RegExp.escape(name)}\\b`).test(asked))
  return named && { tool: named.name, input: inventInput(named, asked) }
}

/** Fills what the tool requires, so that every tool can be tried by its name. */
function inventInput({ schema }: OfferedTool, asked: string): object {
  const entries = (schema.required ?? []).map((name) => {
    const { type, enum: choices } = schema.properties?.[name] ?? {}
    const values: Record<string, unknown> = { number: 1, integer: 1, boolean: true, array: [], object: {} }
    // The first of the allowed values goes before one by type, and what has neither gets the
    // user's words. Asked "go", a required integer, a choice of "fast" or "slow" and a string
    // become 1, "fast" and "go".
    return [name, choices?.[0] ?? values[type ?? ''] ?? asked]
  })
  return Object.fromEntries(entries)
}

const answer = (
  asked: string,
) => `You said: “${asked.slice(0, 200) || 'nothing in words'}”. I am a **scripted model**: I understand little, but I stream like a real one.

| Ask me | What happens |
| --- | --- |
| “List the files here” | I call a tool and read its answer |
| “Read README.md” | The same with a file |
| “Run \`ls -la\`” | You are asked for approval first |
| Anything else | This answer |

Code looks like this:

\`\`\`ts
export function greet(name: string): string {
  return \`Hello, \${name}!\`
}
\`\`\`

Tools are offered in the two working modes, not in a plain chat.`

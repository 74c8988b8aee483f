/*
 * Shows on one page what answers consist of: Markdown, a diagram, a diff, icons and text typed by
 * hand. Typed text goes into own and is drawn twice, with and without skipHighlight, for
 * comparison. The button runs stream, which fills text by the clock and passes it to the streaming
 * view; isStreaming keeps the button disabled until the whole answer is there.
 */
import { useState } from 'react'
import { DiffBlock } from '../components/chat/diff/DiffBlock.tsx'
import { MermaidBlock } from '../components/markdown/diagrams/MermaidBlock.tsx'
import { MarkdownContent } from '../components/markdown/MarkdownContent.tsx'
import { StreamingMarkdownContent } from '../components/markdown/StreamingMarkdownContent.tsx'
import { ModelIcon, ProviderIcon } from '../components/models/icons/ModelIcon.tsx'
import { Button } from '../components/ui/Button.tsx'
import { Textarea } from '../components/ui/Textarea.tsx'
import { ANSWER, writeLongAnswer } from './answer-texts.ts'

/** What answers are made of; the buttons let a long one arrive as fast as the fastest models write. */
export function AnswerSamples() {
  const [text, setText] = useState('')
  const [isStreaming, setStreaming] = useState(false)
  const [own, setOwn] = useState('')

  const stream = () => {
    // Taken once per run, so that each tick cuts a longer piece from the same text.
    const answer = writeLongAnswer()
    const startedAt = performance.now()
    setStreaming(true)
    const timer = setInterval(() => {
      // Counts from the elapsed time, not from the number of ticks, so a late tick catches up: 33
      // ms give 264 characters, 100 ms give 800.
      const end = Math.round((performance.now() - startedAt) * CHARACTERS_PER_MS)
      setText(answer.slice(0, end))
      // Checked after setText, so the last tick still shows the rest. An end beyond the text does
      // no harm, since slice stops at its length.
      if (end < answer.length) return
      clearInterval(timer)
      setStreaming(false)
    }, FLUSH_MS)
  }
  return (
    <div className="ui-conversation">
      <div className="ui-column flex flex-col gap-7">
        <MarkdownContent text={ANSWER} />
        <MermaidBlock code={'sequenceDiagram\n  Anna->>Server: 订单\n  Server-->>Anna: done'} />
        <DiffBlock
          filePath="src/billing/invoice-date.ts"
          oldStr={CHANGE.join('\n')}
          newStr={CHANGE.join('\n')
            .replace('.toISOString().slice(0, 10)', '')
            .replace('return ', 'return dayIn(account.tz, ')}
        />
        <div className="flex flex-wrap items-center gap-2">
          {MODELS.map((modelId) => (
            <ModelIcon key={modelId} modelId={modelId} />
          ))}
          {PROVIDERS.map((builtinId) => (
            <ProviderIcon key={builtinId} builtinId={builtinId} />
          ))}
        </div>
        <Textarea aria-label="Own answer" value={own} onChange={(event) => setOwn(event.target.value)} />
        <section aria-label="Shown answer">
          <MarkdownContent text={own} />
        </section>
        <section aria-label="The same while it grows">
          <MarkdownContent text={own} skipHighlight />
        </section>
        <Button className="self-start" onClick={stream} disabled={isStreaming}>
          Stream a long answer
        </Button>
        <section aria-label="Long answer" data-streaming={isStreaming}>
          <StreamingMarkdownContent text={text} isStreaming={isStreaming} />
        </section>
      </div>
    </div>
  )
}

/**
 * Eleven lines, of which the tenth is the one that differs between the two sides; the nine above
 * it give the diff a run of unchanged lines. The constants can stand below the component because
 * they are read when it renders, after the module has loaded.
 */
const CHANGE = [
  "import { dayIn } from '../time/day-in.ts'",
  ...Array.from({ length: 7 }, (_, line) => `// ${line}`),
  'export function invoiceDate(invoice: Invoice, account: Account) {',
  '  return invoice.closedAt.toISOString().slice(0, 10)',
  '}',
]
/**
 * The ids also serve as React keys, so a name may not appear twice.
 */
const MODELS =
  'gpt-5 claude-4 gemini-3 deepseek-v3 qwen3 glm-4.6 mimo minimax-m2 kimi-k2 grok-4 llama-4 mistral ernie-5 hunyuan nemotron step3 doubao unknown'.split(
    ' ',
  )
const PROVIDERS = [
  'anthropic',
  'moonshot',
  'ollama',
  'openrouter',
  'azure-openai',
  'gitee-ai',
  'ombrel-ai',
  'own',
]

/** 2,000 pieces of 4 characters a second, handed on in the rhythm of the chat. */
const CHARACTERS_PER_MS = 8
/**
 * Milliseconds between two updates, about 30 a second.
 */
const FLUSH_MS = 33

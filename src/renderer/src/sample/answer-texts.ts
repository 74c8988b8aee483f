/**
 * Builds two Markdown answers from shared blocks: a short one with many kinds of markup, and a
 * very long one generated chapter by chapter. The blocks carry no line breaks at their ends, so
 * whatever inserts them must put blank lines around them.
 */
const CODE = `\`\`\`ts
export const dayIn = (zone: string, at: Date) =>
  new Intl.DateTimeFormat('sv-SE', { timeZone: zone }).format(at) // 2025-03-01
\`\`\``

/**
 * The blank line after it matters, because text directly below a Markdown table is read as one
 * more row. `--:` aligns the last column to the right.
 */
const TABLE = `| Place | Zone it uses | Wrong for | Invoices |
|---|---|---|--:|
| \`billing/invoice-date.ts\` | UTC, fixed | everyone east of UTC | 1,284 |
| \`mail/templates/发票通知.zh.hbs\` | the server’s | Asia/Shanghai, Asia/Tokyo | 317 |`

const DIAGRAM = `\`\`\`mermaid
flowchart LR
  A[Invoice closed] --> B{Customer's zone?}
  B -->|known| C[Date there]
  B -->|未知| D[Asia/Shanghai]
\`\`\``

/**
 * The `bash` block is indented by three spaces to stay inside the first list item; without them it
 * would end the list.
 */
export const ANSWER = `The date is formatted in the server’s zone, **UTC**. Midnight in Tokyo is 15:00 UTC of the day before, so *every* invoice closed before 09:00 local time gets the earlier date: see [the list of zones](https://www.iana.org/time-zones). 请同时检查中文邮件模板。

Two places do not use the customer’s own zone:

${TABLE}

One function will serve both:

${CODE}

${DIAGRAM}

## What is left

1. Run the tests again

   \`\`\`bash
   npm test -- src/billing
   \`\`\`
2. Write to the ~~two~~ three customers[^1]
   - [x] Tokyo
   - [ ] 上海

> Dates without a zone are only half a date.

\`\`\`
src/
├── billing/
└── mail/
\`\`\`

![A chart](https://example.com/chart.png)

[^1]: They have already asked.`

/**
 * Ends in a space so that `repeat` keeps the copies apart.
 */
const PARAGRAPH =
  'The retry after a timeout does not look whether the first try went through, and so a customer whose mail server is slow gets two reminders. 每个客户只应收到一封催款函。 '

/** About 20,000 words. */
export function writeLongAnswer(): string {
  const code = Array.from(
    { length: 30 },
    (_, line) => `const value${line} = compute(${line}, 'text') // ${line}`,
  )
  // `chapter` counts from 0 and the headings from 1. Every third chapter gets the code, 30 in all,
  // and the other 60 the table. The diagram comes at 7, 37 and 67, which are chapters 8, 38 and
  // 68.
  const chapters = Array.from(
    { length: 90 },
    (_, chapter) => `## Chapter ${chapter + 1}

${PARAGRAPH.repeat(4)}

- First, \`sent_at\` is written **before** the mail goes out
- Then the job asks for it[^${chapter + 1}]

${PARAGRAPH.repeat(2)}

${chapter % 3 === 0 ? `\`\`\`ts\n${code.join('\n')}\n\`\`\`` : TABLE}

${chapter % 30 === 7 ? DIAGRAM : PARAGRAPH}
`,
  )
  // One note for each chapter's reference, by the same number.
  const notes = chapters.map((_, index) => `[^${index + 1}]: As chapter ${index + 1} of the handbook says.`)
  return [...chapters, ...notes].join('\n')
}

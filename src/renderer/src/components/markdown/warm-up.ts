/** One of each, since the browser compiles what reads them with the first. */
const SAMPLE = `# A *b* **c** \`d\` ~~e~~
- [f](https://g.h "i")
- [ ] https://j.k

1. l

> **m。**中

| n | o |
|---|--:|
| p | q |

![r](s)`

/**
 * The first text of a page takes a tenth of a second more to read than every later one. So that nobody waits for it who
 * opens a conversation, it is one that nobody sees, read while the page has nothing else to do.
 */
export function warmUpMarkdown(): () => void {
  const idle = requestIdleCallback(() => {
    // Whoever needs them later tells the user.
    readSample().catch((error) => console.warn('[Markdown] It is not ready yet:', error))
  })
  return () => cancelIdleCallback(idle)
}

async function readSample() {
  const [{ default: Markdown }, ...plugins] = await Promise.all([
    import('react-markdown'),
    import('remark-gfm'),
    import('remark-cjk-friendly'),
  ])
  Markdown({ children: SAMPLE, remarkPlugins: plugins.map((plugin) => plugin.default) })
}

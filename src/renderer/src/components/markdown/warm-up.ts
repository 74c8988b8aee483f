/** Has one of each element, since the browser compiles the code for an element when it first meets one. */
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
 * The first text that a page reads takes a tenth of a second longer than every later one. So that nobody who opens a
 * conversation waits for that, the page reads a sample beforehand, when it has nothing else to do.
 */
export function warmUpMarkdown(): () => void {
  const idle = requestIdleCallback(() => {
    // If something could not be loaded, whoever needs it later tells the user.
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

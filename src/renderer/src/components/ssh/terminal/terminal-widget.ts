/**
 * The widget of a terminal, joined to the one that the host keeps. Loaded with the first terminal. What arrives goes
 * straight to it, and the host hears how much has been drawn: a program that prints faster waits for it.
 */
import { FitAddon } from '@xterm/addon-fit'
import { SearchAddon } from '@xterm/addon-search'
import { Unicode11Addon } from '@xterm/addon-unicode11'
import { WebLinksAddon } from '@xterm/addon-web-links'
import { Terminal } from '@xterm/xterm'
import '@xterm/xterm/css/xterm.css'
import type { TerminalOutput } from '#shared/services/ssh.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { openOutside } from '../../../lib/open-outside.ts'
import { handleTerminalKey, type TerminalActions } from './terminal-keys.ts'
import { readPalette, searchColours } from './terminal-palette.ts'
import { scrollPrograms } from './terminal-wheel.ts'

export interface TerminalFind {
  /** From 1; 0 when the text is not there. */
  at: number
  count: number
}

export interface TerminalWidget {
  focus(): void
  clear(): void
  /** Finds the next or the previous place; an empty text ends the search. */
  find(text: string, way?: 'next' | 'previous'): void
  /** Reads the page's colours again, after a change of theme. */
  recolour(): void
  dispose(): void
}

export interface WidgetOptions extends TerminalActions {
  sessionId: string
  /** For a screen reader: how to leave it. */
  hint: string
  onFind(found: TerminalFind): void
}

export async function createTerminal(
  place: HTMLElement,
  { sessionId, hint, onFind, ...actions }: WidgetOptions,
): Promise<TerminalWidget> {
  const style = getComputedStyle(place)
  const [fontSize, fontFamily] = [Number.parseFloat(style.fontSize), style.fontFamily]
  // Cells are measured once: a font that came later would not fit into them.
  await Promise.all(
    ['', 'bold '].map((weight) => document.fonts.load(`${weight}${fontSize}px ${fontFamily}`)),
  )

  const terminal = new Terminal({
    allowProposedApi: true,
    cursorBlink: true,
    fontFamily,
    fontSize,
    lineHeight: 1.25,
    // Keeps text readable: programs choose its colour without knowing the background.
    minimumContrastRatio: 4.5,
    scrollback: 10_000,
    theme: readPalette(place),
    // A program can give its links any text, so only this title tells where they lead.
    linkHandler: {
      activate: (_, address) => openOutside(address),
      hover: (_, address) => place.setAttribute('title', address),
      leave: () => place.removeAttribute('title'),
    },
  })
  const fit = new FitAddon()
  const search = new SearchAddon()
  terminal.loadAddon(fit)
  terminal.loadAddon(search)
  terminal.loadAddon(new WebLinksAddon((_, address) => openOutside(address)))
  terminal.loadAddon(new Unicode11Addon())
  terminal.unicode.activeVersion = '11'
  terminal.open(place)
  terminal.attachCustomKeyEventHandler((press) => handleTerminalKey(press, terminal, actions))
  terminal.textarea?.setAttribute('aria-description', hint)
  scrollPrograms(terminal)
  place.addEventListener('paste', (event) => pasteText(event, terminal), true)
  search.onDidChangeResults(({ resultIndex, resultCount }) =>
    onFind({ at: resultIndex + 1, count: resultCount }),
  )

  const output = followOutput(terminal, sessionId)
  terminal.onData(output.type)
  terminal.onBinary((data) => output.type(Uint8Array.from(data, (letter) => letter.charCodeAt(0))))

  const tellSize = () =>
    ipcClient.send('SshService.resizeTerminal', { sessionId, cols: terminal.cols, rows: terminal.rows })
  terminal.onResize(tellSize)
  const observer = new ResizeObserver(() => {
    // Behind another tab the terminal has no size, and keeps the one it had.
    if (place.clientHeight) fit.fit()
  })
  observer.observe(place)
  fit.fit()
  tellSize()

  const decorations = { decorations: searchColours(place) }
  return {
    focus: () => terminal.focus(),
    clear: () => terminal.clear(),
    find(text, way) {
      if (!text) return search.clearDecorations()
      // With each typed letter, the search begins at the end again, where the newest lines are.
      if (!way) terminal.clearSelection()
      if (way === 'next') search.findNext(text, decorations)
      else search.findPrevious(text, decorations)
    },
    recolour() {
      terminal.options.theme = readPalette(place)
      decorations.decorations = searchColours(place)
    },
    dispose() {
      observer.disconnect()
      output.end()
      terminal.dispose()
    },
  }
}

/**
 * Shells hold pasted lines back until Enter, up to a sequence of control characters that ends the paste. A text that has it
 * within, as a web page can put into the clipboard, would run at once.
 */
function pasteText(event: ClipboardEvent, terminal: Terminal): void {
  event.preventDefault()
  event.stopPropagation()
  const text = event.clipboardData?.getData('text/plain') ?? ''
  terminal.paste(text.replace(/[^\P{Cc}\t\r\n]/gu, ''))
}

/** In bytes, for one piece of output. The page can be drawn between two pieces, but not while the widget works on one. */
const MOST_AT_ONCE = 32 * 1024

/**
 * Whether the widget itself sends this, and not the user: answers to programs that ask for its state or colours, and reports
 * of the mouse.
 */
const isReport = (data: string) =>
  data.startsWith('\x1b') && /^(?:\[[?>=<]?[\d;:]*(?:[cnRtIOMm]|\$y)|[\]P].)/.test(data.slice(1))

/** Brings every byte to the widget once and in order, through a tab that is opened again and a channel that breaks. */
function followOutput(terminal: Terminal, sessionId: string) {
  /** How much of all that the terminal ever printed has arrived here. */
  let taken = 0
  let isCaughtUp = false
  /** What the user types waits here until the output has caught up. */
  let typed: string[] = []
  let early: TerminalOutput[] | undefined = []
  let isOver = false

  const draw = ({ data, end }: TerminalOutput, drawn?: () => void) => {
    const isNew = end - taken
    if (isNew <= 0) return drawn?.()
    // More was printed meanwhile than the host has kept, so the new output does not follow what stands here.
    if (taken && isNew > data.length) terminal.reset()
    taken = end
    const confirm = () => {
      if (!isOver) ipcClient.send('SshService.confirmOutput', { sessionId, end })
      drawn?.()
    }
    for (let from = Math.max(0, data.length - isNew); from < data.length; from += MOST_AT_ONCE) {
      const to = from + MOST_AT_ONCE
      terminal.write(data.subarray(from, to), to < data.length ? undefined : confirm)
    }
  }
  const send = (data: string | Uint8Array) => ipcClient.send('SshService.sendInput', { sessionId, data })
  const catchUp = () => {
    isCaughtUp = true
    if (!isOver) for (const data of typed.splice(0)) send(data)
  }
  const watch = async () => {
    isCaughtUp = false
    // What was typed while the channel was broken is dropped, since nobody expects it to arrive any more.
    typed = []
    early = []
    const answer = await ipcClient.invoke('SshService.watchTerminal', { sessionId })
    const held = early ?? []
    early = undefined
    if (isOver) return
    if (answer.error === undefined) draw(answer, catchUp)
    else catchUp()
    for (const output of held) draw(output)
  }
  const stopListening = ipcClient.on('SshService.terminalOutput', ({ sessionId: id, ...output }) => {
    if (id !== sessionId) return
    if (early) early.push(output)
    else draw(output)
  })
  // `onStatus` tells how the channel stands at once, and again when it comes back.
  const stopFollowing = ipcClient.onStatus((status) => {
    if (status !== 'open') return
    watch().catch((error) => console.error('[SSH] A terminal cannot be followed:', error))
  })
  return {
    type(data: string | Uint8Array) {
      if (isCaughtUp) send(data)
      // Earlier output is drawn again here, with the questions that programs asked the terminal. Its answers must not reach
      // the program that runs now.
      else if (typeof data === 'string' && !isReport(data)) typed.push(data)
    },
    end() {
      isOver = true
      stopListening()
      stopFollowing()
      ipcClient.send('SshService.unwatchTerminal', { sessionId })
    },
  }
}

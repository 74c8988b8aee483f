/** The page's colours for the terminal's widget, which wants them as plain numbers. */
import type { ISearchOptions } from '@xterm/addon-search'
import type { ITheme } from '@xterm/xterm'

/**
 * Each name serves twice: "red" fills `red` from `--ansi-red` and `brightRed` from
 * `--ansi-bright-red`.
 */
const ANSI = ['black', 'red', 'green', 'yellow', 'blue', 'magenta', 'cyan', 'white'] as const

/**
 * The result is a snapshot, so it has to be read again after a change of theme. The reader gives
 * six digits, to which the scrollbar adds two for opacity: "55" is 85 of 255, a third.
 */
export function readPalette(place: HTMLElement): ITheme {
  const read = createReader(place)
  const capital = (name: string) => name.charAt(0).toUpperCase() + name.slice(1)
  return {
    background: read('--color-surface'),
    foreground: read('--color-ink'),
    cursor: read('--color-accent'),
    cursorAccent: read('--color-on-accent'),
    selectionBackground: read('--color-accent-soft'),
    selectionInactiveBackground: read('--color-accent-soft'),
    scrollbarSliderBackground: `${read('--color-control')}55`,
    scrollbarSliderHoverBackground: `${read('--color-control')}88`,
    scrollbarSliderActiveBackground: `${read('--color-control')}aa`,
    ...Object.fromEntries(
      ANSI.flatMap((name) => [
        [name, read(`--ansi-${name}`)],
        [`bright${capital(name)}`, read(`--ansi-bright-${name}`)],
      ]),
    ),
  }
}

export function searchColours(place: HTMLElement): NonNullable<ISearchOptions['decorations']> {
  const read = createReader(place)
  const [ground, mark] = [read('--color-warning-soft'), read('--color-warning')]
  return {
    matchBackground: ground,
    matchOverviewRuler: ground,
    activeMatchBackground: ground,
    activeMatchBorder: mark,
    activeMatchColorOverviewRuler: mark,
  }
}

/** Whatever a colour is made of, one painted dot tells what it looks like. */
function createReader(place: HTMLElement) {
  const dot = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  return (variable: string): string => {
    if (!dot) return '#808080'
    // A variable gets its value only on an element, and inside `place` the probe inherits those
    // that apply there.
    const probe = place.appendChild(document.createElement('i'))
    probe.style.color = `var(${variable})`
    // The computed style is live, so the colour must be read before the probe is removed. The
    // canvas accepts any CSS colour and turns it into plain channels.
    dot.fillStyle = getComputedStyle(probe).color
    probe.remove()
    dot.fillRect(0, 0, 1, 1)
    const [red = 0, green = 0, blue = 0] = dot.getImageData(0, 0, 1, 1).data
    // The padding keeps two digits for each channel: 255, 128 and 5 become "#ff8005", where 5
    // alone would give one digit.
    return `#${[red, green, blue].map((part) => part.toString(16).padStart(2, '0')).join('')}`
  }
}

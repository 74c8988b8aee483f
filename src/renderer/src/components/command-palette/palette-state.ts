import { create } from 'zustand'

/**
 * `openings` counts how often the palette was opened: each time it starts empty, even while the last one is still fading
 * out.
 */
export const usePaletteState = create(() => ({ isOpen: false, openings: 0 }))

export const closePalette = () => usePaletteState.setState({ isOpen: false })

export const togglePalette = () =>
  usePaletteState.setState(({ isOpen, openings }) =>
    isOpen ? { isOpen: false } : { isOpen: true, openings: openings + 1 },
  )

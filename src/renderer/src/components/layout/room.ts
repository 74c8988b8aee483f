/**
 * The conversation keeps 500 pixels, whatever is open. What has no room beside it lies over the page: first the list of
 * conversations, then the panels from the right.
 */
import { create } from 'zustand'
import { hasRightPanel, showsConversation, type UIState, useUIStore } from '../../stores/ui-store.ts'

export type Place = 'preview' | 'detail' | 'right' | 'list'

export interface Room {
  /** Whether each panel lies over the page, or would if it were open. */
  over: Record<Place, boolean>
  /** The preview may be narrower. */
  widths: Record<'preview' | 'detail' | 'right', number>
}

const CONVERSATION = 500
/** The width of the navigation rail with the line beside it. */
const RAIL = 65
/** In narrower windows all panels and the list lie over the page. */
const NARROW = 1000
/** How much of the page stays free, to click on, beside a panel that lies over it. */
const MARGIN = 40

const DETAIL = 480
const RIGHT = 384
/** The width of the right panel while the preview or the details are open, too. */
const RIGHT_COMPACT = 256

export function isOpen(place: Place, ui: UIState): boolean {
  if (place === 'list') return ui.leftSidebarOpen
  if (place === 'right') return ui.rightPanelOpen && hasRightPanel(ui)
  return showsConversation(ui) && (place === 'preview' ? ui.previewPanelOpen : ui.detailPanelOpen)
}

export function findRoom(width: number, ui: UIState): Room {
  const isCompact = isOpen('preview', ui) || isOpen('detail', ui)
  const right = isCompact ? RIGHT_COMPACT : RIGHT
  const needs = { preview: 320, detail: 360, right, list: 280 }
  let free = width - RAIL - CONVERSATION
  const liesOver = (place: Place) => {
    const hasRoom = width >= NARROW && needs[place] <= free
    if (hasRoom && isOpen(place, ui)) free -= needs[place]
    return !hasRoom
  }
  // The panels take their room in this order, so the preview is the last that has to lie over the page.
  const over = {
    preview: liesOver('preview'),
    detail: liesOver('detail'),
    right: liesOver('right'),
    list: liesOver('list'),
  }
  const longest = width - RAIL - MARGIN
  const spare = Math.max(0, free)
  const detail = Math.min(DETAIL, over.detail ? longest : needs.detail + (isOpen('preview', ui) ? 0 : spare))
  const preview = over.preview ? longest : needs.preview + spare
  return { over, widths: { preview, detail, right: over.right ? Math.min(RIGHT, longest) : right } }
}

/** The room in the window as it is now, kept up to date by `keepRoom`. */
export const useRoom = create<Room>(() => findRoom(Number.POSITIVE_INFINITY, useUIStore.getInitialState()))

/** Whether a panel lies over the page, which Escape closes. The preview does not count: only its own button closes it. */
export const isAnythingOver = () =>
  (['detail', 'right', 'list'] as const).some(
    (place) => useRoom.getState().over[place] && isOpen(place, useUIStore.getState()),
  )

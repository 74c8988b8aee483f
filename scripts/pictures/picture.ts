import type { Locator, Page } from 'playwright-core'
import type { AgentWindow, openAgentWindow } from '#tests/support/agent-window.ts'

/** A picture of the running application: of a part of its window, large enough to be read beside a text. */
export interface Picture {
  /** The size of the whole window, 1280 × 800 by default. */
  size?: { width: number; height: number }
  language?: 'en'
  /** Takes no dark picture, for places that cannot switch to it, such as the README. */
  lightOnly?: boolean
  /**
   * Saves the picture once more, half as fine, in a file that ends in "-small", for phones that would wait for the large
   * one.
   */
  alsoSmall?: boolean
  /** How the window is set up before it opens. */
  options?: Parameters<typeof openAgentWindow>[2]
  /** Opens what the picture is to show, as a user would, and returns that element or the page. */
  show(window: AgentWindow): Promise<Locator | Page>
  /**
   * Free space around that element, in pixels: one number for all edges, or one for the sides and one for above and below.
   */
  margin?: number | [sides: number, ends: number]
}

/** By the names of their files. */
export type Pictures = Record<string, Picture>

import type { Locator, Page } from 'playwright-core'
import type { AgentWindow, openAgentWindow } from '#tests/support/agent-window.ts'

/** A picture of the running application: of a part of its window, large enough to be read beside a text. */
export interface Picture {
  /** Of the whole window, which is 1280 × 800 otherwise. */
  size?: { width: number; height: number }
  language?: 'en'
  /** Where nobody switches, as in the README. */
  lightOnly?: boolean
  /** Half as fine once more, in a file that ends in "-small", for phones that would wait for the large one. */
  alsoSmall?: boolean
  /** What is there before the window opens. */
  options?: Parameters<typeof openAgentWindow>[2]
  /** Goes where a user would go, and answers what is to be seen. */
  show(window: AgentWindow): Promise<Locator | Page>
  /** Free room around what is seen, in pixels: the same everywhere, or at the sides and above and below. */
  margin?: number | [sides: number, ends: number]
}

/** By the names of their files. */
export type Pictures = Record<string, Picture>

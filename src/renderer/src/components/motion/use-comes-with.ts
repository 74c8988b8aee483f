import { useState } from 'react'

/**
 * Whether the panels that are open now came with what they stand beside, such as another conversation. Then they are there
 * at once, as `custom` of their `AnimatePresence`: pushing in, they would move what has just begun to be read.
 */
export function useComesWith(page: unknown, panels: unknown): boolean {
  const [last, setLast] = useState({ page, panels, isTogether: false })
  if (last.page === page && last.panels === panels) return last.isTogether
  const isTogether = last.page !== page
  setLast({ page, panels, isTogether })
  return isTogether
}

import { isChatHidden, useUIStore } from '../../stores/ui-store.ts'
import { Toaster } from '../ui/Toaster.tsx'
import { useRoom } from './room.ts'

/**
 * Notices lie over the foot of the list. Without the list they move up, since a conversation has its field there, and the
 * end of its last answer.
 */
export function Notices() {
  const hasList = useUIStore((ui) => ui.leftSidebarOpen || isChatHidden(ui))
  const liesOver = useRoom(({ over }) => over.list)
  return <Toaster atHead={!hasList || liesOver} />
}

import { Suspense } from 'react'
import { pages } from '../../features/pages.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { SessionListPanel } from './SessionListPanel.tsx'

export function Layout() {
  const Page = useUIStore((ui) => pages.find(({ isOpen }) => isOpen(ui))?.component)
  return (
    <div className="flex h-full">
      <SessionListPanel />
      <Suspense>{Page && <Page />}</Suspense>
    </div>
  )
}

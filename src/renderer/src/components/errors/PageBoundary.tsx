import type { ReactNode } from 'react'
import { ErrorBoundary } from './ErrorBoundary.tsx'
import { PageErrorScreen } from './ErrorScreens.tsx'

/** What fails inside is told in its place, and costs nothing beside it. */
export function PageBoundary({ children }: { children: ReactNode }) {
  return (
    <ErrorBoundary renderFallback={(error, reset) => <PageErrorScreen error={error} onReset={reset} />}>
      {children}
    </ErrorBoundary>
  )
}

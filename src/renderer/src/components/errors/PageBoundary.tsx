import type { ReactNode } from 'react'
import { ErrorBoundary } from './ErrorBoundary.tsx'
import { PageErrorScreen } from './ErrorScreens.tsx'

/** Shows a failure in place of what has failed inside, and keeps it from everything outside. */
export function PageBoundary({ children }: { children: ReactNode }) {
  return (
    <ErrorBoundary renderFallback={(error, reset) => <PageErrorScreen error={error} onReset={reset} />}>
      {children}
    </ErrorBoundary>
  )
}

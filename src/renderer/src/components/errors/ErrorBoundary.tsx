import { Component, type ErrorInfo, type ReactNode } from 'react'
import { AppErrorScreen } from './ErrorScreens.tsx'

interface ErrorBoundaryProps {
  children: ReactNode
  renderFallback?(error: unknown, reset: () => void): ReactNode
  fallback?: ReactNode
}

interface ErrorBoundaryState {
  hasError: boolean
  error: unknown
  /** The chain of views in which the error happened. */
  errorInfo: string | null
}

const SOUND: ErrorBoundaryState = { hasError: false, error: null, errorInfo: null }

/** Shows a way out in place of views that fail while they are drawn, which would leave the window blank. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = SOUND

  static getDerivedStateFromError(error: unknown) {
    return { hasError: true, error }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('[ErrorBoundary]', error, componentStack)
    this.setState({ errorInfo: componentStack ?? null })
  }

  override render() {
    const { children, renderFallback, fallback } = this.props
    const { hasError, error, errorInfo } = this.state
    if (!hasError) return children
    const reset = () => this.setState(SOUND)
    if (renderFallback) return renderFallback(error, reset)
    return fallback ?? <AppErrorScreen error={error} componentStack={errorInfo} onReset={reset} />
  }
}

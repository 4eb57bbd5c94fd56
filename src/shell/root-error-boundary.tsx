/*
 * Catches errors thrown while the tree below it renders and shows a full-page message in its
 * place. Nothing sets `failed` back to false, so reloading the page is the way out.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '@/ui/button'

/** The root error boundary: an error here has unmounted the whole app. */
export class RootErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  /**
   * React calls this before it renders again, so `render` already sees the flag and leaves out the
   * children that threw.
   */
  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    console.error('Platform Router Error:', error, componentStack)
  }

  override render() {
    if (!this.state.failed) return this.props.children
    return (
      <main role="alert" className="grid min-h-dvh place-items-center px-6 text-center">
        <div>
          <h1 className="font-semibold text-ink text-lg">Something went wrong</h1>
          <p className="mt-1 mb-5 max-w-sm text-pretty text-ink-soft">
            There was an error loading the application. Please refresh the page.
          </p>
          <Button variant="primary" onClick={() => window.location.reload()}>
            Refresh Page
          </Button>
        </div>
      </main>
    )
  }
}

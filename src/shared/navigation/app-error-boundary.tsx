import { House, RotateCw, TriangleAlert } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { logSystemError } from '@/foundation/backend/system-errors'
import { PageLoadError } from '@/foundation/runtime/load-page'
import { ERROR_REDIRECT_SECONDS, getStoredLandingPath } from '@/shared/navigation/landing'
import { Button } from '@/ui/button'

const LONGEST_STACK = 2000

interface AppErrorBoundaryProps {
  children: ReactNode
  /** A failure is forgotten when this changes. */
  resetKey?: unknown
  /** What the reports name as the place of the failure. */
  source?: string
  /** Where a failed page leads, if not to the back office. */
  homePath?: string
}

interface State {
  error: Error | null
  secondsLeft: number | null
}

const WELL: State = { error: null, secondsLeft: null }

/** A page that works even where the person's first page is the one that failed. */
function workingPage(): string {
  const landing = getStoredLandingPath()
  return landing === window.location.pathname ? '/profile' : landing
}

/** A page that throws shows a fallback, and the rest of the app stays mounted. */
export class AppErrorBoundary extends Component<AppErrorBoundaryProps, State> {
  override state = WELL
  #timer: ReturnType<typeof setInterval> | undefined

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { error: error instanceof Error ? error : new Error(String(error)) }
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    console.error('AppErrorBoundary caught:', error, componentStack)
    // Without a connection nobody can be told, and no other page would load either.
    if (error instanceof PageLoadError) return
    this.#startCountdown()
    void logSystemError(this.props.source ?? 'react:render', error?.message || 'React render error', {
      code: error?.name,
      detail: {
        message: error?.message,
        stack: error?.stack?.slice(0, LONGEST_STACK) ?? '',
        componentStack: componentStack?.slice(0, LONGEST_STACK) ?? '',
        path: window.location.pathname,
      },
    })
  }

  override componentDidUpdate({ resetKey }: AppErrorBoundaryProps, before: State) {
    // A page that fails on arrival came with the new key: rendering it again would report it twice.
    if (before.error && resetKey !== this.props.resetKey) this.#recover()
  }

  override componentWillUnmount() {
    this.#stopCountdown()
  }

  #startCountdown() {
    if (this.#timer) return
    let secondsLeft = ERROR_REDIRECT_SECONDS
    this.setState({ secondsLeft })
    this.#timer = setInterval(() => {
      secondsLeft -= 1
      this.setState({ secondsLeft })
      if (secondsLeft === 0) this.#leave()
    }, 1000)
  }

  #stopCountdown() {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  #recover() {
    this.#stopCountdown()
    this.setState(WELL)
  }

  #leave = () => {
    this.#stopCountdown()
    window.location.assign(this.props.homePath ?? workingPage())
  }

  #tryAgain = () => {
    if (this.state.error instanceof PageLoadError) window.location.reload()
    else this.#recover()
  }

  override render() {
    const { error, secondsLeft } = this.state
    if (!error) return this.props.children
    return (
      <div className="grid min-h-[60dvh] place-items-center p-4">
        <section
          role="alert"
          className="flex w-full max-w-md flex-col items-center rounded-xl border border-line bg-surface px-6 py-8 text-center"
        >
          <span className="mb-4 grid size-11 place-items-center rounded-full bg-danger-surface text-danger">
            <TriangleAlert aria-hidden="true" className="size-5" />
          </span>
          <h1 className="font-semibold text-base text-ink">This section hit a problem</h1>
          <p className="mt-1.5 text-pretty text-ink-soft text-sm">
            {error instanceof PageLoadError
              ? error.message
              : 'Something went wrong loading this page. Our team has been notified.'}
            {secondsLeft ? (
              // Read out once, not every second.
              <span aria-hidden="true" className="tabular-nums">
                {` Taking you somewhere that works in ${secondsLeft}s.`}
              </span>
            ) : null}
          </p>
          <div className="mt-6 flex flex-wrap justify-center gap-2">
            <Button variant="primary" icon={<House />} onClick={this.#leave}>
              Go to a working page
            </Button>
            <Button icon={<RotateCw />} onClick={this.#tryAgain}>
              Try again
            </Button>
          </div>
        </section>
      </div>
    )
  }
}

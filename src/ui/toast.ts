export type ToastVariant = 'default' | 'destructive' | 'success' | 'warning' | 'info'

export interface ToastRequest {
  title: string
  description?: string
  variant?: ToastVariant
}

const waiting: ToastRequest[] = []
let watcher: (() => void) | null = null

/** Shows a short notice, from a screen or from anywhere else. */
export function toast(request: ToastRequest): void {
  waiting.push(request)
  watcher?.()
}

/** For the toast area alone: the notices that nobody has shown yet. */
export function takeToasts(): ToastRequest[] {
  return waiting.splice(0)
}

export function watchToasts(onToast: () => void): () => void {
  watcher = onToast
  if (waiting.length > 0) onToast()
  return () => {
    if (watcher === onToast) watcher = null
  }
}

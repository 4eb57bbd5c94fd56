export type ToastVariant = 'default' | 'destructive' | 'success' | 'warning' | 'info'

export interface ToastRequest {
  title: string
  description?: string
  variant?: ToastVariant
}

const waiting: ToastRequest[] = []
let watcher: (() => void) | null = null

/** Shows a toast; works outside components too. */
export function toast(request: ToastRequest): void {
  waiting.push(request)
  watcher?.()
}

export function toastError(title: string, description?: string): void {
  toast({ title, description, variant: 'destructive' })
}

/** For the toast area and tests: the toasts that haven't been shown yet. */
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

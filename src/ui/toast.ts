export type ToastVariant = 'default' | 'destructive' | 'success' | 'warning' | 'info'

export interface ToastRequest {
  title: string
  description?: string
  variant?: ToastVariant
  /** Gone as soon as the page itself says something newer: see `withdrawToasts`. */
  isPassing?: boolean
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

const onWithdrawal = new Set<() => void>()

/** Takes the passing toasts away, which would cover what is newer. */
export function withdrawToasts(): void {
  for (const withdraw of onWithdrawal) withdraw()
}

export function watchWithdrawal(withdraw: () => void): () => void {
  onWithdrawal.add(withdraw)
  return () => void onWithdrawal.delete(withdraw)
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

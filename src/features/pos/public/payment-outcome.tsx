import { type ReactNode, useEffect } from 'react'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import { AuthCard } from '@/shared/sign-in/auth-card'
import { AuthPage } from '@/shared/sign-in/auth-page'
import { Button } from '@/ui/button'

const STAY_MS = 10_000

/** Browsers only close windows that a page opened, and leave the others as they are. */
function closeWindow(): void {
  try {
    window.close()
  } catch {
    console.log('Auto-close not supported')
  }
}

export interface PaymentOutcomeProps {
  icon: ReactNode
  title: string
  children: ReactNode
  notes: [mark: string, text: string][]
}

/** Tells the payer, on the payer's own device, how a payment at the till ended; the till finds out by itself. */
export function PaymentOutcome({ icon, title, children, notes }: PaymentOutcomeProps) {
  useDocumentTitle(title)
  useEffect(() => {
    const timer = setTimeout(closeWindow, STAY_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <AuthPage width={420}>
      <AuthCard className="flex flex-col items-center text-center">
        {icon}
        <h1 className="mt-4 font-semibold text-ink text-xl tracking-tight">{title}</h1>
        <p className="mt-1 text-ink-soft">{children}</p>
        <ul className="mt-6 grid w-full gap-2 rounded-lg bg-canvas p-4 text-left text-ink-soft text-sm">
          {notes.map(([mark, text]) => (
            <li key={text} className="flex gap-2.5">
              <span aria-hidden="true" className="w-5 shrink-0 text-center">
                {mark}
              </span>
              {text}
            </li>
          ))}
        </ul>
        <p className="mt-6 text-ink-faint text-sm">You can safely close this page.</p>
        <Button size="lg" className="mt-3 w-full" onClick={closeWindow}>
          Close Window
        </Button>
      </AuthCard>
    </AuthPage>
  )
}

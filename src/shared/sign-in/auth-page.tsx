import type { ReactNode } from 'react'

export interface AuthPageProps {
  children: ReactNode
  /** The widest that the content gets, in pixels. */
  width?: number
}

/** The background of a sign-in card. The card keeps its distance from the top as its content grows. */
export function AuthPage({ children, width = 460 }: AuthPageProps) {
  return (
    <div className="mv-v2 relative isolate flex min-h-dvh flex-col items-center px-4 pt-[calc(max(1.5rem,26dvh-7rem)+var(--safe-top))] pb-[calc(2rem+var(--safe-bottom))]">
      <div
        aria-hidden="true"
        className="pointer-events-none absolute inset-x-0 top-0 -z-10 h-[30rem] max-h-full bg-[radial-gradient(44rem_22rem_at_50%_-4rem,rgb(var(--brand-500)/0.13),transparent)]"
      />
      <main className="w-full [--auth-radius:calc(var(--mv-radius)*1.375)]" style={{ maxWidth: width }}>
        {children}
      </main>
    </div>
  )
}

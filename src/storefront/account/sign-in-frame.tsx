/*
 * Lays out a full-height page with a link back to the shop, a heading, a subtitle and the form
 * passed as children. The login, forgotten password and reset pages share it and set the document
 * title themselves.
 */
import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { PAGE_WIDTH } from '../frame/shop-styles'

interface SignInFrameProps {
  title: string
  subtitle: string
  children: ReactNode
}

/** The page around the forms that lead into a shopper's account. */
export function SignInFrame({ title, subtitle, children }: SignInFrameProps) {
  // On small screens the panel blends into the page. From `sm` up it becomes a bordered card on a
  // tinted canvas.
  return (
    <div className="flex min-h-dvh flex-col bg-surface sm:bg-canvas">
      <header className={cn(PAGE_WIDTH, 'py-4')}>
        <Link to="/" className={buttonStyles({ variant: 'ghost', className: '-ml-3.5' })}>
          <ArrowLeft aria-hidden="true" /> Back to Shop
        </Link>
      </header>
      <main className="mx-auto w-full max-w-md rounded-xl border-line bg-surface px-4 pt-4 pb-10 sm:mt-[4vh] sm:mb-12 sm:border sm:p-10">
        <h1 className="font-semibold text-3xl text-ink tracking-tight">{title}</h1>
        <p className="mt-2 text-ink-soft">{subtitle}</p>
        <div className="mt-7">{children}</div>
      </main>
    </div>
  )
}

/*
 * Presentational pieces for choosing and reviewing AI media: a labelled group, toggle buttons, a
 * pickable result and a progress message. None keeps state: the parent says what is active or
 * picked and learns of clicks through ordinary button props. The mode card is a choice button with
 * a fixed layout, while the result tile draws a button of its own.
 */
import { Check, Sparkles } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'

/**
 * A fieldset doesn't shrink below its content by default, so `min-w-0` is what lets wide children
 * wrap or scroll inside a narrow panel.
 */
export function Block({ label, note, children }: { label: string; note?: string; children: ReactNode }) {
  return (
    <fieldset className="flex min-w-0 flex-col gap-2">
      <legend className="mb-2 font-medium text-ink text-sm">
        {label} {note && <span className="font-normal text-ink-faint">{note}</span>}
      </legend>
      {children}
    </fieldset>
  )
}

/** A button that is outlined and tinted while it is the chosen one. */
export function ChoiceButton({
  active,
  className,
  ...rest
}: ComponentProps<'button'> & { active?: boolean }) {
  // The caller's props are spread last and can replace `type` or `aria-pressed`. `className` is
  // taken out first, so that it joins the styles here instead of replacing them.
  return (
    <button
      type="button"
      aria-pressed={active}
      className={cn(
        'focus-ring inline-flex pointer-coarse:min-h-11 items-center gap-2 rounded-lg border px-3 py-1.5 text-left text-sm disabled:cursor-not-allowed disabled:opacity-50 [&_svg]:size-4 [&_svg]:shrink-0',
        active
          ? 'border-brand-600 bg-brand-50 text-brand-700'
          : 'border-line-strong text-ink enabled:hover:bg-canvas',
        className,
      )}
      {...rest}
    />
  )
}

interface ModeCardProps {
  active: boolean
  onClick: () => void
  icon: ReactNode
  title: string
  subtitle: string
  disabled?: boolean
}

/**
 * `active`, `onClick` and `disabled` pass through `button` untouched.
 */
export function AiMediaModeCard({ icon, title, subtitle, ...button }: ModeCardProps) {
  return (
    <ChoiceButton {...button} className="flex-col items-start gap-1 p-3">
      <span className="flex items-center gap-2 font-medium">
        {icon}
        {title}
      </span>
      <span className="text-ink-soft text-xs">{subtitle}</span>
    </ChoiceButton>
  )
}

/** A result that can be picked. */
export function PreviewTile({
  picked,
  children,
  className,
  ...rest
}: ComponentProps<'button'> & { picked: boolean }) {
  // `aria-pressed` already tells screen readers about the pick, so the tick is hidden from them.
  return (
    <button
      type="button"
      aria-pressed={picked}
      className={cn(
        'focus-ring relative block w-full overflow-hidden rounded-lg border-2 bg-canvas',
        picked ? 'border-brand-600' : 'border-line',
        className,
      )}
      {...rest}
    >
      {children}
      <Badge className="absolute top-1.5 left-1.5 bg-surface">AI preview</Badge>
      {picked && (
        <Check
          aria-hidden="true"
          className="absolute top-1.5 right-1.5 size-5 rounded-full bg-brand-600 p-0.5 text-white"
        />
      )}
    </button>
  )
}

export function Working({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <div role="status" className="flex flex-col items-center gap-2 py-12 text-center text-ink-soft text-sm">
      <Sparkles aria-hidden="true" className="size-8 animate-pulse text-brand-600" />
      <p className="font-medium text-ink">{title}</p>
      {children}
    </div>
  )
}

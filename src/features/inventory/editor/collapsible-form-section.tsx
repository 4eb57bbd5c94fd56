import { ChevronDown, ChevronUp } from 'lucide-react'
import { type ReactNode, useId } from 'react'

export interface CollapsibleFormSectionProps {
  sectionKey: string
  title: string
  icon: ReactNode
  /** The collapsed sections; sections are open by default. */
  collapsed: Readonly<Record<string, boolean>>
  onToggle: (sectionKey: string) => void
  /** Hides the contents while collapsed instead of unmounting them, for controls with their own state. */
  keepsContents?: boolean
  children: ReactNode
}

/** A collapsible form section; its controls are unmounted while it is closed. */
export function CollapsibleFormSection({
  sectionKey,
  title,
  icon,
  collapsed,
  onToggle,
  keepsContents = false,
  children,
}: CollapsibleFormSectionProps) {
  const id = useId()
  const isOpen = !collapsed[sectionKey]
  return (
    <section aria-labelledby={id} className="min-w-0 rounded-xl border border-line bg-surface">
      <h3>
        <button
          type="button"
          id={id}
          aria-expanded={isOpen}
          onClick={() => onToggle(sectionKey)}
          className="focus-ring-inside tap-height flex w-full items-center gap-2.5 rounded-xl px-4 py-2.5 text-left font-semibold text-ink text-sm [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-ink-faint"
        >
          {icon}
          <span className="min-w-0 flex-1">{title}</span>
          {isOpen ? <ChevronUp aria-hidden="true" /> : <ChevronDown aria-hidden="true" />}
        </button>
      </h3>
      {(isOpen || keepsContents) && (
        <div hidden={!isOpen} className="border-line-soft border-t p-4">
          {children}
        </div>
      )}
    </section>
  )
}

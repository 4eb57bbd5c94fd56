/*
 * Shows one provider as a card whose switches belong to the caller: enabled and inStore come in as
 * props, and a flip is only reported through onToggle or onToggleInStore. The card itself keeps
 * just whether its settings are open and whether it was on at the last render. From these it
 * unfolds when it goes on and folds when it goes off, and between such changes the heading
 * decides. With onToggleInStore there are two switches, and being on online counts as being on
 * in-store.
 */
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { CardHeading } from '@/shared/providers/card-heading'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { ToggleSwitch } from '@/ui/toggle-switch'

export interface ProviderCardProps {
  title: string
  description: string
  icon: LucideIcon
  /** On; for a payment method, accepted online. */
  enabled: boolean
  onToggle: (enabled: boolean) => void
  inStore?: boolean
  /** With it the card has a second switch, for the till. */
  onToggleInStore?: (inStore: boolean) => void
  /** Takes the status's place while that isn't true yet: "Not saved". */
  warning?: string
  badge?: string
  /** For a card that was turned on just before its first render. */
  startsOpen?: boolean
  /** The settings, while it is on. */
  children?: ReactNode
}

/**
 * Online is asked first because it includes in-store, so inStore matters only while enabled is
 * false. Without onToggleInStore it is ignored, and the status is Active or Off.
 */
function statusOf({ enabled, inStore, onToggleInStore }: ProviderCardProps): string {
  if (enabled) return onToggleInStore ? 'Online + In-store' : 'Active'
  return onToggleInStore && inStore ? 'In-store only' : 'Off'
}

/** A connector or payment method that is switched on and off, its settings folded beneath. */
export function ProviderCard(props: ProviderCardProps) {
  const { title, description, icon, enabled, onToggle, inStore = false, onToggleInStore } = props
  const isOn = enabled || (onToggleInStore !== undefined && inStore)
  const [isOpen, setIsOpen] = useState(props.startsOpen ?? false)
  const [wasOn, setWasOn] = useState(isOn)
  const id = useId()
  // Set during the render, so that React renders again before the old fold is shown. Only a change
  // counts: a card that is on from the start stays folded without startsOpen, and going online
  // from in-store leaves the fold as it was.
  if (wasOn !== isOn) {
    setWasOn(isOn)
    setIsOpen(isOn)
  }
  // While this is false the heading gets no onOpenChange, and no settings are shown even if isOpen
  // is true.
  const hasSettings = isOn && Boolean(props.children)
  return (
    <section aria-labelledby={id} className="rounded-xl border border-line bg-surface">
      <div className={cn('flex items-start gap-x-4 gap-y-3 px-5 py-4', onToggleInStore && 'flex-wrap')}>
        <CardHeading
          id={id}
          title={title}
          description={description}
          icon={icon}
          isOn={isOn}
          badges={
            <>
              <Badge tone={props.warning ? 'warning' : isOn ? 'success' : 'neutral'}>
                {props.warning ?? statusOf(props)}
              </Badge>
              {props.badge && <Badge tone="brand">{props.badge}</Badge>}
            </>
          }
          isOpen={isOpen}
          onOpenChange={hasSettings ? setIsOpen : undefined}
        />
        {onToggleInStore ? (
          <div className="flex flex-wrap gap-x-6 gap-y-2 text-ink-soft text-sm max-sm:w-full sm:flex-col">
            <span className="flex items-center justify-between gap-3">
              Online
              <ToggleSwitch checked={enabled} onCheckedChange={onToggle} aria-label={`${title} online`} />
            </span>
            <span
              className="flex items-center justify-between gap-3"
              title={enabled ? 'Accepting a method online means it is also accepted in-store' : undefined}
            >
              In-store
              <ToggleSwitch
                checked={isOn}
                disabled={enabled}
                onCheckedChange={onToggleInStore}
                aria-label={`${title} in-store`}
              />
            </span>
          </div>
        ) : (
          <ToggleSwitch checked={enabled} onCheckedChange={onToggle} aria-label={title} />
        )}
      </div>
      {hasSettings && isOpen && (
        <div className="flex flex-col gap-4 border-line-soft border-t px-5 py-4">{props.children}</div>
      )}
    </section>
  )
}

/*
 * Shows how many permissions are being granted and, once opened, a checkbox for each. The ticks
 * belong to the parent: this component gets them as `granted` and reports a whole new list on
 * every change, so closing the list loses nothing.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { effectOfScope } from '@/services/connect/protocol'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { CONNECT_CONSENT_WORDING } from './consent-scopes'

interface GrantListProps {
  scopes: string[]
  granted: string[]
  /** Whether the app is sent events, which some permissions are for. */
  receivesEvents: boolean
  onGrantedChange: (granted: string[]) => void
}

/** What a permission does, and what it doesn't do yet. */
function hintOf(scope: string, receivesEvents: boolean): string | undefined {
  // There are three outcomes. An `address` effect gives the plain description, an `events` effect
  // gives the sentence about events if the app receives them, and everything else adds that it
  // isn't available yet. Without wording, only that last sentence remains.
  const effect = effectOfScope(scope)
  const description = CONNECT_CONSENT_WORDING[scope]?.description
  if (effect === 'address') return description
  if (effect === 'events' && receivesEvents)
    return 'The app is told when something changes. It cannot look things up yet.'
  return [description, 'Not available to apps yet.'].filter(Boolean).join('. ')
}

export function GrantList({ scopes, granted, receivesEvents, onGrantedChange }: GrantListProps) {
  const [isExpanded, setIsExpanded] = useState(false)
  // With all of 5 ticked the count is of 5 permissions; with 3 it reads "3 of 5 permissions".
  const count =
    granted.length === scopes.length
      ? formatCount(scopes.length, 'permission')
      : `${granted.length} of ${scopes.length} permissions`
  // A change filters `scopes` instead of appending to `granted`, which keeps the order and rules
  // out duplicates: with `a` and `c` granted, ticking `b` gives `a`, `b`, `c`.
  return (
    <div className="rounded-lg border border-line">
      <button
        type="button"
        aria-expanded={isExpanded}
        className="focus-ring flex w-full items-center justify-between gap-3 rounded-lg p-3 text-left"
        onClick={() => setIsExpanded(!isExpanded)}
      >
        <span>
          <span className="block font-medium text-ink text-sm">Granting {count}</span>
          <span className="block text-ink-faint text-xs">
            Tap to see each one and uncheck any you'd rather not grant
          </span>
        </span>
        <ChevronDown
          aria-hidden="true"
          className={cn('size-4 shrink-0 text-ink-faint transition-transform', isExpanded && 'rotate-180')}
        />
      </button>
      {isExpanded && (
        <div className="flex flex-col gap-3 border-line border-t p-3 pointer-coarse:gap-0">
          {scopes.map((scope) => (
            <Checkbox
              key={scope}
              label={CONNECT_CONSENT_WORDING[scope]?.label ?? scope}
              hint={hintOf(scope, receivesEvents)}
              className={cn(!granted.includes(scope) && 'opacity-60')}
              checked={granted.includes(scope)}
              onCheckedChange={(checked) =>
                onGrantedChange(scopes.filter((one) => (one === scope ? checked : granted.includes(one))))
              }
            />
          ))}
        </div>
      )}
    </div>
  )
}

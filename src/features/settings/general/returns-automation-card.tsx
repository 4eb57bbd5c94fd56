/*
 * Shows whether returns automation is on for the store and switches it. The state comes from the
 * store's settings, but during a save the value being saved is shown instead. Opened with
 * `#returns` in the address, the card scrolls itself into view.
 */
import { ArrowRight, RotateCcw } from 'lucide-react'
import { Link, useLocation } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import type { Store } from '@/foundation/backend/records'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Badge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { setReturnsEnabled } from './store-details-service'

/** Returns link to it, and it stands at the end of a long form. */
const reveal = (card: HTMLElement | null) => card?.scrollIntoView({ block: 'center' })

/**
 * Both the heading and the accessible name of the switch, which has no visible label of its own.
 */
const TITLE = 'Returns & refunds automation'

const SWITCHED_ON = {
  title: 'Returns automation enabled',
  description:
    'Returns now automate stock restock + accounting, and customers can lodge returns through your storefront.',
}
const SWITCHED_OFF = {
  title: 'Returns automation disabled',
  description:
    'Returns will be handled outside the system — no stock or accounting changes are applied automatically.',
}

/**
 * Takes the store from its parent and keeps no copy, so the switch follows the stored value when a
 * new store is passed in.
 */
export function ReturnsAutomationCard({ store }: { store: Store }) {
  const { mayOpen } = usePermissions()
  const { hash } = useLocation()
  const save = useStoreMutation({
    mutationFn: setReturnsEnabled,
    invalidates: [[]],
    // The second argument is the value that was sent, so the toast tells of the change just made.
    successToast: (_, enabled) => (enabled ? SWITCHED_ON : SWITCHED_OFF),
    errorToast: 'Could not update returns setting',
  })
  // `===` binds tighter than `??`, so this is the pending value or else the comparison. `??` keeps
  // a pending `false`, where `||` would fall back to the stored `true` and make the switch jump
  // back. `Object(null)` is an empty object, so a store without settings counts as off.
  const isOn = save.pendingInput ?? Object(store.settings).returns_enabled === true

  // `reveal` is a constant outside the component, so React calls it when the element is attached
  // and not on every render, which would pull the page back. The link to the return window needs
  // both the automation on and the right to open that page.
  return (
    <Card>
      <div ref={hash === '#returns' ? reveal : undefined} className="flex items-start gap-3">
        <RotateCcw aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-ink-soft" />
        <div className="flex min-w-0 flex-1 flex-col gap-2">
          <h3 className="font-semibold text-sm">{TITLE}</h3>
          <p className="max-w-prose text-pretty text-ink-soft text-sm">
            When enabled, returns are automated end to end — approved returns restock inventory and post the
            refund / store-credit and inventory accounting entries, and customers can lodge returns from your
            storefront. When disabled, returns are handled outside the system (e.g. items damaged in transit
            or a wrong item) with no automatic stock or accounting changes.
          </p>
          <div className="flex flex-wrap items-center gap-2">
            <Badge tone={isOn && !save.isPending ? 'success' : 'neutral'}>
              {save.isPending ? 'Saving…' : isOn ? 'Automation on' : 'Automation off'}
            </Badge>
            {isOn && mayOpen('/returns') && (
              <Link to="/returns?tab=settings" className={buttonStyles({ variant: 'ghost', size: 'sm' })}>
                Set the return window <ArrowRight aria-hidden="true" />
              </Link>
            )}
          </div>
        </div>
        <ToggleSwitch aria-label={TITLE} checked={isOn} busy={save.isPending} onCheckedChange={save.mutate} />
      </div>
    </Card>
  )
}

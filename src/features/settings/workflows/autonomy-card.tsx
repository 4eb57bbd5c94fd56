/*
 * Shows whether the assistant may manage the store's workflows by itself, and lets a manager
 * switch that on or off. The current state comes from autonomyQuery, and one mutation handles both
 * directions, with true or false as its argument. The two directions differ on purpose in the
 * interface: turning off happens at once, while turning on first opens a dialog that explains what
 * will happen and asks for a second click. Once a change succeeds, the autonomy query is
 * invalidated so that the card can show the new state.
 */
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { setAutonomyEnabled } from '@/services/assistant/standing-workflows'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Skeleton } from '@/ui/skeleton'
import { autonomyQuery } from './workflows-service'

/**
 * Without canManage the card still shows the current state and its texts, and just the button is
 * disabled. A paused reason appears while autonomy is enabled; when it is off, the reason is
 * ignored even if one is stored.
 */
export function AutonomyCard({ storeId, canManage }: { storeId: string; canManage: boolean }) {
  const name = useAssistantDisplayName()
  const query = useQuery(autonomyQuery(storeId))
  // Kept outside the QueryState callback, because hooks may not be called inside a render function
  // that runs conditionally.
  const [isExplaining, setIsExplaining] = useState(false)
  const turn = useStoreMutation({
    mutationFn: setAutonomyEnabled,
    invalidates: [['autonomy']],
    // Closing waits for success, so a failed attempt leaves the explanation open with its button
    // ready for another try. After turning off, the dialog is already closed and this changes
    // nothing.
    onSuccess: () => setIsExplaining(false),
    // The second argument is the value given to mutate, so the text follows what was requested:
    // mutate(true) announces that the assistant is managing, mutate(false) that it was turned off.
    // The card's own enabled value is not used, as it may not have been refreshed yet.
    successToast: (_, on) =>
      on
        ? {
            title: `${name} is now managing your workflows`,
            description: 'Anything that costs money will still wait for your approval.',
          }
        : { title: 'Turned off', description: 'Your existing workflows keep running as they were.' },
    errorToast: (_, on) => (on ? 'Could not turn this on' : 'Could not change this'),
  })
  // Ignored while the request is pending, so the dialog cannot vanish before its outcome is known.
  // The Cancel button and the dialog's own close control share this rule.
  const close = () => !turn.isPending && setIsExplaining(false)

  return (
    <QueryState
      isExtra
      query={query}
      loading={<Skeleton className="h-24" />}
      errorTitle={`Whether ${name} manages these could not be loaded`}
    >
      {({ enabled, pausedReason }) => (
        <Card>
          <div className="flex flex-wrap items-start gap-3 text-sm">
            <Sparkles
              aria-hidden="true"
              className={cn(
                'size-9 shrink-0 rounded-lg p-2',
                enabled ? 'bg-brand-50 text-brand-700' : 'bg-canvas text-ink-faint',
              )}
            />
            <div className="min-w-0 grow basis-52">
              <h3 className="font-medium text-ink">{`Let ${name} manage these for you`}</h3>
              <p className="text-pretty text-ink-soft">
                {enabled
                  ? `${name} keeps this list current: setting up rules worth running, adjusting ones that drift and retiring ones that stopped earning their place. Anything that costs money still waits for you.`
                  : `${name} can watch your store and keep this list current on its own. It still asks before anything that costs money.`}
              </p>
              {enabled && pausedReason && <p className="mt-1 text-warning-ink">{pausedReason}</p>}
            </div>
            <div className="flex items-center gap-2">
              {enabled && <Badge tone="success">On</Badge>}
              <Button
                busy={turn.isPending}
                disabled={!canManage}
                onClick={() => (enabled ? turn.mutate(false) : setIsExplaining(true))}
              >
                {enabled ? 'Turn off' : 'Turn on'}
              </Button>
            </div>
          </div>
          {isExplaining && (
            <Dialog
              title={`Let ${name} manage your workflows`}
              onClose={close}
              bodyClassName="flex flex-col gap-3 text-ink-soft text-sm"
              footer={
                <>
                  <Button disabled={turn.isPending} onClick={close}>
                    Cancel
                  </Button>
                  <Button variant="primary" busy={turn.isPending} onClick={() => turn.mutate(true)}>
                    Turn it on
                  </Button>
                </>
              }
            >
              <p>{`${name} will watch how your store is doing and keep this list current: setting up, adjusting and retiring rules.`}</p>
              <p>
                <b className="text-ink">It still asks before anything that costs money.</b> Discounts, gift
                cards and price changes are prepared as drafts and wait for your approval, as before.
              </p>
              <p>
                It never re-starts a workflow you paused, and it writes down everything it does, with the
                numbers behind it.
              </p>
            </Dialog>
          )}
        </Card>
      )}
    </QueryState>
  )
}

/*
 * Lists the slots for other versions of the store's logo in a section that can be folded. One
 * query supplies the rows; each slot is matched to its row by key and handed to a card, which does
 * its own saving. The panel holds only what the cards share: whether the section is open and which
 * slot's guidance is being edited.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { LogoVariantCard } from './logo-variant-card'
import { LOGO_VARIANT_SLOTS, logoVariantsQuery } from './logo-variants-service'

/**
 * Used for the skeletons and the real list alike, so the layout doesn't jump when the rows arrive.
 */
const GRID = 'grid gap-3 sm:grid-cols-2 lg:grid-cols-3'

export function LogoVariantsPanel({ storeLogoUrl }: { storeLogoUrl: string | null }) {
  // Runs while the section is folded too, because the badge, the button's text and the opening by
  // itself depend on the count.
  const query = useQuery(logoVariantsQuery(useStoreId()))
  const count = query.data?.length ?? 0
  // Three states: undefined means not decided yet, true and false are decided. Setting it during
  // render makes React render again at once, and the check for undefined ends the loop. With two
  // rows loaded it goes from undefined to true; after "Hide" it is false, so later fetches don't
  // open it again.
  const [isOpen, setIsOpen] = useState<boolean>()
  // A single key rather than a flag for each card: opening the guidance of "icon" closes that of
  // "wordmark".
  const [editedSlot, setEditedSlot] = useState<string | null>(null)
  // Opens by itself once there are versions; only the toggle closes it.
  if (isOpen === undefined && count > 0) setIsOpen(true)

  // Goes through the fixed slots, not the rows, so empty slots get a card as well. Only the
  // primary slot falls back to the main logo.
  return (
    <section className="flex flex-col gap-3 border-line-soft border-y py-4">
      <div className="flex items-start justify-between gap-4">
        <div>
          <h3 className="flex flex-wrap items-center gap-2 font-medium text-sm">
            Other versions of your logo {count > 0 && <Badge>{count} added</Badge>}
          </h3>
          <p className="text-ink-faint text-xs">
            Optional — a light-ink mark for dark backgrounds, the symbol on its own for small spaces.
          </p>
        </div>
        <Button
          size="sm"
          variant="ghost"
          aria-expanded={isOpen === true}
          icon={<ChevronDown className={cn('transition-transform', isOpen && 'rotate-180')} />}
          onClick={() => setIsOpen(!isOpen)}
        >
          {isOpen ? 'Hide' : count > 0 ? 'Manage' : 'Add versions'}
        </Button>
      </div>
      {isOpen && (
        <>
          <p className="text-ink-soft text-sm">
            Your main logo is used everywhere unless you add a version made for a particular place. These are
            used on your storefront, on generated banners and in emails.
          </p>
          <QueryState
            query={query}
            loading={
              <div className={GRID}>
                {LOGO_VARIANT_SLOTS.map(({ key }) => (
                  <Skeleton key={key} className="h-48" />
                ))}
              </div>
            }
          >
            {(rows) => (
              <ul className={GRID}>
                {LOGO_VARIANT_SLOTS.map((slot) => (
                  <LogoVariantCard
                    key={slot.key}
                    slot={slot}
                    row={rows.find(({ variant }) => variant === slot.key)}
                    fallbackUrl={slot.key === 'primary' ? storeLogoUrl : null}
                    isEditing={editedSlot === slot.key}
                    onEditingChange={(isEditing) => setEditedSlot(isEditing ? slot.key : null)}
                  />
                ))}
              </ul>
            )}
          </QueryState>
        </>
      )}
    </section>
  )
}

/*
 * Lists the regions that currencies are mapped to, for reading only, and says which currency
 * serves everywhere else. Everything comes from the pricing choices the caller has loaded; the
 * dialog fetches and changes nothing. Its two ways out are callbacks, one to close and one to go
 * where regions are edited.
 */
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import type { PricingChoices } from '../pricing-queries'

interface PricingRegionsDialogProps {
  choices: PricingChoices
  onClose: () => void
  /**
   * Called from the notice and from the empty state. The dialog doesn't close itself here, so the
   * caller has to do that as well as switch tabs.
   */
  onConfigure: () => void
}

/**
 * `displayName` appears as a second line when it differs from the short name: "UK (GBP)" gets
 * "United Kingdom" below it, while a region with one name shows it once. Currency and display name
 * together form the key, so one currency may have many regions.
 */
export function PricingRegionsDialog({
  choices: { regions, currencies },
  onClose,
  onConfigure,
}: PricingRegionsDialogProps) {
  const defaultCode = currencies.find((one) => one.is_default)?.currency_code
  // Undefined when no currency is marked for all other regions. The notice at the end then says
  // that the default currency is used for them. Without a default currency or without regions,
  // that notice is left out.
  const fallbackCode = currencies.find((one) => one.is_fallback)?.currency_code
  return (
    <Dialog
      title="Pricing Regions"
      size="lg"
      onClose={onClose}
      bodyClassName="flex flex-col gap-4 text-sm"
      footer={<Button onClick={onClose}>Close</Button>}
    >
      <Notice title="Pricing regions are managed through Currency Configuration">
        <p>
          Geographic regions are defined in the Currency Management tab. Each region is automatically
          available for pricing rules.
        </p>
        <Button size="sm" className="mt-2" onClick={onConfigure}>
          Go to Currency Management
        </Button>
      </Notice>
      <div>
        <h3 className="font-semibold">{`Available Regions (${regions.length})`}</h3>
        <p className="text-ink-soft">
          These regions are configured in Currency Management and can be used in pricing rules
        </p>
      </div>
      {regions.length === 0 && (
        <EmptyState
          title="No regions configured yet"
          description="Add geographic regions in Currency Management to enable location-based pricing"
          action={<Button onClick={onConfigure}>Configure Regions</Button>}
        />
      )}
      {regions.map(({ name, displayName, currency }) => (
        <div key={currency + displayName} className="flex items-center justify-between gap-3">
          <div>
            <p className="font-medium">{`${name} (${currency})`}</p>
            {displayName !== name && <p className="text-ink-faint text-xs">{displayName}</p>}
          </div>
          <Badge tone="success">Active</Badge>
        </div>
      ))}
      {regions.length > 0 && defaultCode && (
        <Notice title={`Default Currency: ${defaultCode}`}>
          {fallbackCode
            ? `${fallbackCode} is used for all regions not explicitly mapped above`
            : 'Used for all regions not explicitly mapped above'}
        </Notice>
      )}
    </Dialog>
  )
}

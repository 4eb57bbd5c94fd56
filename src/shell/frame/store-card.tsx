/*
 * Draws one store as a card with its name, code, description and state, plus a badge for the
 * person's role if one is given. The same markup serves as a button or as a plain box, depending
 * on whether a handler is passed. The role only affects the badge, and the selection only the look
 * and the pressed state.
 */
import { Check, Star, Store as StoreIcon } from 'lucide-react'
import type { Store } from '@/foundation/backend/records'
import { useRoleLabel } from '@/shared/rights/use-role-label'
import { Badge, type Tone } from '@/ui/badge'
import { cn } from '@/ui/cn'

/**
 * Roles without an entry get the neutral tone. An admin is among them and is coloured through the
 * class name of the badge instead.
 */
const TONE: Record<string, Tone> = { owner: 'brand', manager: 'success' }

/**
 * A component of its own because it calls a hook: StoreCard can leave it out when there is no role
 * without breaking the order of its own hooks.
 */
function StoreRoleBadge({ role }: { role: string }) {
  return (
    <Badge
      tone={TONE[role] ?? 'neutral'}
      icon={role === 'owner' ? <Star aria-hidden="true" className="fill-warning text-warning" /> : undefined}
      className={role === 'admin' ? 'bg-(--mv-series-4)/10 text-(--mv-series-4)' : undefined}
    >
      {useRoleLabel(role)}
    </Badge>
  )
}

export interface StoreCardProps {
  store: Store
  /**
   * Draws the highlight and the check mark in either form, but is announced as pressed only when
   * the card is a button.
   */
  isSelected: boolean
  /**
   * Null, undefined and an empty string all leave the badge out.
   */
  userRole?: string | null
  /** Without it the card can't be clicked. */
  onSelect?: () => void
}

export function StoreCard({ store, isSelected, userRole, onSelect }: StoreCardProps) {
  // The button attributes are spread in under the same condition, so a div never gets a type or
  // aria-pressed.
  const Card = onSelect ? 'button' : 'div'
  return (
    <Card
      {...(onSelect && { type: 'button', 'aria-pressed': isSelected, onClick: onSelect })}
      className={cn(
        'focus-ring flex w-full items-start gap-3 rounded-lg border p-3.5 text-left transition-colors',
        isSelected
          ? 'border-brand-600 bg-brand-50 shadow-sm ring-1 ring-brand-600'
          : 'border-line bg-surface hover:border-line-strong',
      )}
    >
      <StoreIcon aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-brand-700" />
      <span className="flex min-w-0 flex-1 flex-col gap-1">
        <span className="flex items-start gap-1.5 font-semibold text-ink text-sm">
          <span className="line-clamp-2 wrap-anywhere">{store.store_name}</span>
          {isSelected && <Check aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-brand-600" />}
        </span>
        <span className="text-ink-soft text-xs">
          Code: <span className="font-mono">{store.store_code}</span>
        </span>
        {store.description && <span className="line-clamp-2 text-ink-soft text-xs">{store.description}</span>}
        <span className="flex gap-1.5 empty:hidden">
          {store.business_type && (
            <Badge className="capitalize">{store.business_type.replace('_', ' ')}</Badge>
          )}
          {!store.is_active && <Badge tone="danger">Inactive</Badge>}
        </span>
      </span>
      {userRole && <StoreRoleBadge role={userRole} />}
    </Card>
  )
}

/*
 * Lists pricing rules with their discount, period and status, and opens a read-only dialog with
 * the details of one. The list changes nothing itself: editing, deleting and switching a rule on
 * or off are handed to the parent through callbacks. Its only state is the rule whose details are
 * open. Without the permission to change rules, the edit and delete buttons disappear and the
 * status button is disabled, but the details remain available.
 */
import { Eye, Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatPeriod, formatTimeAgo } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
import { discountText, type PricingRule } from '@/services/pricing/pricing-rules'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { shorten } from '../labels'
import { PriorityBadge } from '../priority-badge'

/**
 * Labels by the value of applies_to, shared by the table column and the details dialog.
 */
const TARGETS: Record<string, string> = {
  all: 'All Products',
  category: 'Specific Categories',
  product: 'Specific Products',
  collection: 'Specific Collections',
}

const validPeriod = ({ start_date, end_date }: PricingRule) =>
  formatPeriod(start_date, end_date) ?? 'No date restriction'

function RuleDetailsDialog({ rule, onClose }: { rule: PricingRule; onClose: () => void }) {
  const { has_time_restrictions, start_time, end_time, apply_to_days } = rule
  // A condition carries either a single value or a list. An empty value falls through to the list,
  // so A and B are shown as "A, B".
  const conditions = rule.conditions.map(
    (one) =>
      `${capitalize(humanizeSnakeCase(one.condition_type))}: ${one.value || one.value_array?.join(', ')}`,
  )
  // The order of the keys is the order on screen, and each key is the heading of its section. A
  // time range needs the flag and both times, whereas the days are listed whenever there are some.
  const sections = {
    'Time Restrictions': [
      has_time_restrictions && start_time && end_time
        ? `${start_time} - ${end_time}`
        : 'No time restrictions',
      ...(apply_to_days?.length ? [`Days: ${apply_to_days.join(', ')}`] : []),
    ],
    Conditions: conditions.length > 0 ? conditions : ['No conditions'],
    'Applies to': [
      rule.target_ids?.length
        ? `${TARGETS[rule.applies_to ?? 'all']} (${rule.target_ids.length})`
        : 'All Products',
      `Created: ${formatTimeAgo(rule.created_at)}`,
    ],
  }
  return (
    <Dialog
      title={rule.name}
      description={rule.description}
      onClose={onClose}
      bodyClassName="flex flex-col gap-4"
      footer={<Button onClick={onClose}>Close</Button>}
    >
      {Object.entries(sections).map(([title, lines]) => (
        <section key={title} className="text-sm">
          <h3 className="font-medium">{title}</h3>
          {lines.map((line) => (
            <p key={line} className="text-ink-soft">
              {line}
            </p>
          ))}
        </section>
      ))}
    </Dialog>
  )
}

interface PricingRulesListProps {
  rules: PricingRule[]
  empty: ReactNode
  onEdit: (rule: PricingRule) => void
  onDelete: (rule: PricingRule) => void
  onToggleActive: (rule: PricingRule) => void
}

export function PricingRulesList({ rules, empty, onEdit, onDelete, onToggleActive }: PricingRulesListProps) {
  const { formatPrice, currencyCode } = useCurrency()
  // Holds the rule object and not its id, so an open dialog keeps showing the rule as it was when
  // opened, even if the list is loaded again.
  const [viewedRule, setViewedRule] = useState<PricingRule | null>(null)
  const mayChange = usePermissions().mayDo('change_pricing_rules')
  // Has to stay below the hooks. Returning earlier would change the number of hooks called once
  // the first rule arrives, which React doesn't allow.
  if (rules.length === 0) return empty

  // Used twice: under the name in the table cell and as the secondary line of the list.
  const summary = (rule: PricingRule) => shorten(rule.description ?? '', 50, '…')
  // A rule without a currency counts as one in the current currency. If that is EUR, an amount of
  // 5 in EUR goes through formatPrice, while 5 in USD is written as "USD 5", so it never appears
  // under the wrong currency.
  const discount = (rule: PricingRule) =>
    discountText(rule, (amount) =>
      (rule.currency_code ?? currencyCode) === currencyCode
        ? formatPrice(amount)
        : `${rule.currency_code} ${amount}`,
    )
  // Serves as both the trailing element and the status column, which is hidden on mobile. The
  // parent receives the rule with its present state and has to derive the new one.
  const status = (rule: PricingRule) => (
    <button
      type="button"
      className="enabled:cursor-pointer rounded-full pointer-coarse:min-h-11"
      disabled={!mayChange}
      onClick={() => onToggleActive(rule)}
    >
      <StatusBadge tone={rule.is_active ? 'success' : 'neutral'}>
        {rule.is_active ? 'Active' : 'Inactive'}
      </StatusBadge>
    </button>
  )
  return (
    <>
      <ResponsiveDataList<PricingRule>
        label="Pricing rules"
        items={rules}
        rowKey={(rule) => rule.id}
        primary={(rule) => rule.name}
        secondary={summary}
        trailing={status}
        columns={[
          {
            key: 'name',
            header: 'Rule Name',
            mobile: 'hidden',
            // Hidden on mobile, where the primary and secondary lines already carry the name and
            // the summary.
            cell: (rule) => (
              <>
                <p className="font-medium">{rule.name}</p>
                <p className="text-ink-faint text-xs">{summary(rule)}</p>
              </>
            ),
          },
          { key: 'priority', header: 'Priority', cell: (rule) => <PriorityBadge priority={rule.priority} /> },
          { key: 'discount', header: 'Discount', numeric: true, cell: discount },
          {
            key: 'targets',
            header: 'Applies To',
            tablet: 'hidden',
            mobileLabel: 'Applies to',
            // A scope that has no label is shown by its raw value rather than left blank.
            cell: ({ applies_to }) => TARGETS[applies_to ?? ''] ?? applies_to,
          },
          { key: 'period', header: 'Valid Period', mobileLabel: 'Valid period', cell: validPeriod },
          { key: 'status', header: 'Status', mobile: 'hidden', cell: status },
        ]}
        actionsHeader="Actions"
        actions={(rule) => (
          <>
            <IconButton size="sm" label="View details" icon={<Eye />} onClick={() => setViewedRule(rule)} />
            {mayChange && (
              <>
                <IconButton size="sm" label="Edit rule" icon={<Pencil />} onClick={() => onEdit(rule)} />
                <IconButton size="sm" label="Delete rule" icon={<Trash2 />} onClick={() => onDelete(rule)} />
              </>
            )}
          </>
        )}
      />
      {viewedRule && <RuleDetailsDialog rule={viewedRule} onClose={() => setViewedRule(null)} />}
    </>
  )
}

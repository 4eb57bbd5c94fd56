/*
 * Lists the standing rules that an agency gives to new stores, with buttons for managers to pause,
 * edit or remove each one. Pausing and removing are mutations held here, while editing is handed
 * to the parent through `onEdit`. Both mutations invalidate the defaults query, and the list
 * changes once the parent passes the fresh `rules` down. Removal asks for confirmation first.
 */
import { Pause, Pencil, Play, Trash2 } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStandingRuleInterval, standingRuleTemplate } from '@/services/agencies/standing-rules'
import { Badge, StatusBadge } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { removeRuleQuestion } from './remove-rule-question'
import {
  type AgencyWorkflowDefault,
  deleteAgencyWorkflowDefault,
  setAgencyWorkflowDefaultEnabled,
  workflowDefaultsQuery,
} from './rules-service'

/**
 * Used twice: as the last column and as the `trailing` part, because that column is hidden on
 * mobile.
 */
const givenBadge = ({ enabled }: AgencyWorkflowDefault) => (
  <StatusBadge tone={enabled ? 'success' : 'neutral'}>{enabled ? 'Yes' : 'Paused'}</StatusBadge>
)

/**
 * The template's blurb wins over the description stored with the rule. The stored text is the
 * fallback for a template key that isn't known, and such a rule gets no money badge either.
 */
function Blurb({ rule, moneyLabel }: { rule: AgencyWorkflowDefault; moneyLabel: string }) {
  const kind = standingRuleTemplate(rule.templateKey)
  return (
    <span className="flex flex-col items-start gap-1 whitespace-normal text-ink-soft text-xs">
      {kind?.blurb ?? rule.description}
      {kind?.money && <Badge tone="warning">{moneyLabel}</Badge>}
    </span>
  )
}

/**
 * Columns marked hidden on mobile have their content repeated through `primary`, `secondary` and
 * `trailing` below. A change to one of them usually needs the same change there.
 */
const COLUMNS: DataListColumn<AgencyWorkflowDefault>[] = [
  {
    key: 'rule',
    header: 'Rule',
    mobile: 'hidden',
    cell: (rule) => (
      <>
        <p className="font-medium text-ink">{rule.name}</p>
        <Blurb rule={rule} moneyLabel="Asks the merchant before anything costs money" />
      </>
    ),
  },
  {
    key: 'interval',
    header: 'How often',
    mobile: 'meta',
    cell: (rule) => formatStandingRuleInterval(rule.intervalHours),
  },
  { key: 'given', header: 'Given to new stores', mobile: 'hidden', cell: givenBadge },
]

export function DefaultRulesList({
  rules,
  onEdit,
}: {
  rules: AgencyWorkflowDefault[]
  onEdit: (rule: AgencyWorkflowDefault) => void
}) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  // Has to be the key that the page's defaults query uses, or the rows would keep their old state
  // after a change.
  const invalidates = [workflowDefaultsQuery(agency.id).queryKey]
  const toggle = useAppMutation({
    // Sends the opposite of what the row shows: a rule with `enabled` true is saved as false. The
    // input is the whole rule, so the busy check compares its `id`.
    mutationFn: ({ id, enabled }: AgencyWorkflowDefault) =>
      setAgencyWorkflowDefaultEnabled(agency.id, id, !enabled),
    invalidates,
    errorToast: 'Could not change that',
  })
  const remove = useAppMutation({
    // The input is the id itself, unlike `toggle`, so the busy check compares
    // `remove.pendingInput` directly.
    mutationFn: (id: string) => deleteAgencyWorkflowDefault(agency.id, id),
    invalidates,
    errorToast: 'Could not remove that',
  })

  // Deletes the agency's default only. `RunningRulesList` holds the action that takes a rule out
  // of a store.
  async function askToRemove({ id, name }: AgencyWorkflowDefault) {
    const message = `New stores will no longer start with "${name}". Stores that already have it keep it — it is theirs now.`
    // `removeRuleQuestion` supplies the title and buttons, so only the consequence is worded here.
    // Nothing is sent unless the answer is yes.
    if (await confirm(removeRuleQuestion(message))) remove.mutate(id)
  }

  // One dialog serves every row, since `askToRemove` puts the rule's name in the message.
  return (
    <>
      <ResponsiveDataList
        label="Standing rules"
        items={rules}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        primary={({ name }) => name}
        secondary={(rule) => <Blurb rule={rule} moneyLabel="Asks before spending" />}
        trailing={givenBadge}
        actionsHeader="Actions"
        actions={(rule) => {
          // Only the row whose rule was sent is blocked while a change is under way. Either
          // mutation blocks both the toggle and the remove button, so one rule can't be switched
          // and deleted at the same time from here.
          const busy = toggle.pendingInput?.id === rule.id || remove.pendingInput === rule.id
          return (
            <ManagersOnly>
              <IconButton
                label={rule.enabled ? 'Stop giving this to new stores' : 'Give this to new stores again'}
                icon={rule.enabled ? <Pause /> : <Play />}
                busy={busy}
                onClick={() => toggle.mutate(rule)}
              />
              <IconButton label="Edit" icon={<Pencil />} onClick={() => onEdit(rule)} />
              <IconButton
                label="Remove"
                icon={<Trash2 />}
                disabled={busy}
                onClick={() => askToRemove(rule)}
              />
            </ManagersOnly>
          )
        }}
      />
      {dialog}
    </>
  )
}

/*
 * Lists the rules at work in the merchants' own stores and lets managers pause, resume or remove
 * them there. All three actions go through one mutation, which names the workflow and the action.
 * The backend can refuse in a normal answer, so `onSuccess` also has to report refusals. The list
 * is refetched through the merchant workflows key and comes back as a new `workflows` prop.
 */
import { Pause, Play, Trash2 } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { formatStandingRuleInterval } from '@/services/agencies/standing-rules'
import { StatusBadge } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { toast, toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { removeRuleQuestion } from './remove-rule-question'
import {
  type AgencyMerchantWorkflow,
  type MerchantWorkflowAction,
  merchantWorkflowsQuery,
  setAgencyMerchantWorkflow,
} from './rules-service'

/**
 * Typed loosely, so a lookup can miss. The origin column then says that the merchant asked for the
 * rule.
 */
const ORIGINS: Record<string, string> = { agency: 'You', autonomous: 'Set up automatically' }
/**
 * The keys are the values that `paused_by` can have. With no `Record<string, string>` here, a new
 * value in the database types makes `statusBadge` fail to compile until it gets a text.
 */
const PAUSES = { merchant: 'Paused by them', agency: 'Paused by you', breaker: 'Stopped after failures' }

const storeName = ({ store_name }: AgencyMerchantWorkflow) => store_name ?? 'Store'

/**
 * `enabled` decides first, so `paused_by` matters only for a rule that is stopped. A stopped rule
 * that names nobody reads just 'Paused'.
 */
const statusBadge = ({ enabled, paused_by }: AgencyMerchantWorkflow) =>
  enabled ? (
    <StatusBadge tone="success">Running</StatusBadge>
  ) : (
    <StatusBadge>{paused_by ? PAUSES[paused_by] : 'Paused'}</StatusBadge>
  )

const COLUMNS: DataListColumn<AgencyMerchantWorkflow>[] = [
  {
    key: 'store',
    header: 'Store',
    mobile: 'hidden',
    wraps: true,
    className: 'font-medium text-ink',
    cell: storeName,
  },
  { key: 'rule', header: 'Rule', mobile: 'hidden', className: 'text-ink', cell: ({ name }) => name },
  {
    key: 'interval',
    header: 'How often',
    tablet: 'hidden',
    mobile: 'meta',
    // A missing interval counts as 168 hours, the same fallback that `listAgencyWorkflowDefaults`
    // uses.
    cell: ({ interval_hours }) => formatStandingRuleInterval(interval_hours ?? 168),
  },
  {
    key: 'origin',
    header: 'Where it came from',
    tablet: 'hidden',
    mobile: 'meta',
    cell: ({ authored_by }) => ORIGINS[authored_by] ?? 'The merchant asked',
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
  {
    key: 'done',
    header: 'Has done',
    mobile: 'meta',
    // With 3 acted out of 12 runs this reads '3 of 12 checks'. Zero or null acted runs take the
    // 'nothing in' wording, and a null total counts as 0 there.
    cell: ({ runs_acted, runs_total }) =>
      runs_acted
        ? `${runs_acted} of ${runs_total} checks`
        : `nothing in ${formatCount(runs_total ?? 0, 'check')}`,
  },
]

export function RunningRulesList({ workflows }: { workflows: AgencyMerchantWorkflow[] }) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  const act = useAppMutation({
    // The input carries the whole workflow, though only its id is sent, because `onSuccess` needs
    // it to name the store.
    mutationFn: ({
      workflow,
      action,
    }: {
      workflow: AgencyMerchantWorkflow
      action: MerchantWorkflowAction
    }) => setAgencyMerchantWorkflow(workflow.workflow_id, action),
    invalidates: [merchantWorkflowsQuery(agency.id).queryKey],
    errorToast: 'Could not change that',
    // Runs for refusals too, since they arrive as data and not as errors. `errorToast` covers only
    // a call that failed.
    onSuccess({ ok, reason }, { workflow }) {
      // Tested before `ok` so that a merchant's own pause gets its explanation and not the general
      // error toast. A successful action shows no toast.
      if (reason === 'paused_by_merchant')
        toast({
          title: 'This one is the merchant’s call',
          description: `${storeName(workflow)} paused this rule themselves, so it stays paused until they start it again.`,
        })
      else if (!ok) toastError('Could not change that', reason)
    },
  })

  // Wording differs from the defaults list because this one takes the rule out of a store that is
  // already using it.
  async function askToRemove(workflow: AgencyMerchantWorkflow) {
    const message = `"${workflow.name}" will stop running in ${storeName(workflow)}. This removes it from their store, not just from your defaults.`
    // The only place that sends 'delete', so a rule can't be removed from this list without a yes.
    if (await confirm(removeRuleQuestion(message))) act.mutate({ workflow, action: 'delete' })
  }

  return (
    <>
      <ResponsiveDataList
        label="Rules in your merchants' stores"
        items={workflows}
        rowKey={({ workflow_id }) => workflow_id}
        columns={COLUMNS}
        primary={storeName}
        secondary={({ name }) => name}
        trailing={statusBadge}
        actionsHeader="Actions"
        actions={(workflow) => {
          // One mutation covers every action, so a single comparison blocks both buttons of the
          // row. Rows of other workflows stay usable.
          const busy = act.pendingInput?.workflow.workflow_id === workflow.workflow_id
          return (
            <ManagersOnly>
              <IconButton
                label={workflow.enabled ? 'Pause it in their store' : 'Start it again'}
                icon={workflow.enabled ? <Pause /> : <Play />}
                busy={busy}
                onClick={() => act.mutate({ workflow, action: workflow.enabled ? 'pause' : 'resume' })}
              />
              <IconButton
                label="Remove it from their store"
                icon={<Trash2 />}
                disabled={busy}
                onClick={() => askToRemove(workflow)}
              />
            </ManagersOnly>
          )
        }}
      />
      {dialog}
    </>
  )
}

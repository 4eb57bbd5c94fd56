/*
 * Lets an agency preview a look for its merchants' admin, apply it, go back to an earlier version
 * or remove it. The page loads the appearance with one query and hands it to the inner component,
 * which renders the draft, the live look and the history. Applying and reverting both need a
 * one-time code before their mutation runs, and reverting asks for confirmation first. After a
 * change the query is invalidated, so what is on screen comes from the backend and not from local
 * state.
 */
import { useQuery } from '@tanstack/react-query'
import { useStepUpPrompt } from '@/foundation/auth/use-step-up-prompt'
import { agencyDisplayName } from '@/foundation/auth/user-agencies'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SidewaysScroller } from '@/ui/sideways-scroller'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { AppearancePreview } from './appearance-preview'
import {
  type AgencyAppearance,
  agencyAppearanceQuery,
  approveAgencyAppearance,
  revertAgencyAppearance,
} from './appearance-service'
import { DescribeLookCard } from './describe-look-card'

/**
 * Keeps no copy of the look. The preview shows the draft if there is one, else the live look, else
 * an empty set of overrides.
 */
function Appearance({ live, draft, history }: AgencyAppearance) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  const { promptStepUp, dialog: stepUpDialog } = useStepUpPrompt()
  // The same key the page reads with, so either mutation brings back a fresh draft, live look and
  // history together.
  const invalidates = [agencyAppearanceQuery(agency.id).queryKey]
  const apply = useAppMutation({
    mutationFn: (code: string) => approveAgencyAppearance(agency.id, code),
    invalidates,
    successToast: {
      title: 'Look applied',
      description: 'Your merchants will see it the next time they load their admin.',
      variant: 'success',
    },
    errorToast: 'Could not apply',
  })
  // A null version removes the branding; a number goes back to that version.
  const revert = useAppMutation({
    mutationFn: ({ version, code }: { version: number | null; code: string }) =>
      revertAgencyAppearance(agency.id, version, code),
    invalidates,
    // Reads the version from the mutation's own variables, so the message fits the request that
    // was sent.
    successToast: (_, { version }) => (version ? `Back on version ${version}` : 'Branding removed'),
    errorToast: 'Could not change',
  })
  // Shared by all the buttons that change the live look, so an apply and a revert cannot be
  // started from here while the other is running.
  const busy = apply.isPending || revert.isPending
  // The label completes the prompt's wording, so callers pass a phrase that starts with a verb.
  const askForCode = (actionLabel: string) =>
    promptStepUp({ scope: 'agency_pricing', sender: 'agency-otp', agencyId: agency.id, actionLabel })

  // Without a code nothing is sent and the draft stays as it was.
  async function askToApply() {
    const code = await askForCode('apply this look to every merchant you manage')
    if (code) apply.mutate(code)
  }

  // Serves both the history's buttons, which pass a version, and "Remove branding", which passes
  // null. The choice is made by truthiness, so version numbers have to start above 0.
  async function askToRevert(version: number | null) {
    const isConfirmed = await confirm(
      version
        ? {
            title: `Go back to version ${version}?`,
            message: 'Your merchants will see that version the next time they load their admin.',
            confirmLabel: 'Go back',
          }
        : {
            title: 'Remove your branding?',
            message: 'Your merchants will see the standard look again.',
            confirmLabel: 'Remove branding',
            tone: 'danger',
            undo: null,
          },
    )
    // Comes before the code is requested, so a user who backs out is not asked for one.
    if (!isConfirmed) return
    const code = await askForCode(
      version ? `move every merchant back to version ${version}` : 'remove your branding from every merchant',
    )
    if (code) revert.mutate({ version, code })
  }

  // Used as the card's title only when there is no draft. With version 3 live it reads "Applied
  // (version 3)".
  const applied = live ? `Applied (version ${live.version})` : 'The standard look'
  return (
    <ManagersOnly className="flex flex-col gap-4">
      <PageHeader
        title="Appearance"
        description="Describe how your merchants' admin should look. You see it here first — nothing reaches them until you apply it."
        actions={
          live && (
            <Button disabled={busy} onClick={() => askToRevert(null)}>
              Remove branding
            </Button>
          )
        }
      />
      <DescribeLookCard draft={draft} live={live} />
      <Card
        title={draft ? 'Preview — not yet applied' : applied}
        description="A representation of your merchants' admin. No merchant data is shown."
        actions={
          draft && (
            <Button variant="primary" disabled={busy} onClick={askToApply}>
              {apply.isPending ? 'Applying…' : 'Apply to my merchants'}
            </Button>
          )
        }
      >
        <SidewaysScroller>
          <AppearancePreview look={(draft ?? live)?.overrides ?? {}} brandName={agencyDisplayName(agency)} />
        </SidewaysScroller>
      </Card>
      {history.length > 0 && (
        <section className="flex flex-col gap-3">
          <h2 className="font-semibold text-ink text-sm">Earlier versions</h2>
          <ResponsiveDataList
            label="Earlier versions"
            items={history}
            rowKey={({ version }) => version}
            primary={({ version }) => version}
            secondary={({ notes }) => notes || '—'}
            columns={[
              { key: 'version', header: 'Version', mobile: 'hidden', cell: ({ version }) => version },
              { key: 'notes', header: 'What changed', mobile: 'hidden', cell: ({ notes }) => notes || '—' },
            ]}
            actionsHeader="Actions"
            actions={({ version }) => (
              <Button size="sm" disabled={busy} onClick={() => askToRevert(version)}>
                Go back to this
              </Button>
            )}
          />
        </section>
      )}
      {dialog}
      {stepUpDialog}
    </ManagersOnly>
  )
}

/**
 * Appearance brings its own header but renders only with data. When the first load fails, the
 * title is therefore shown here, above the error.
 */
export default function AgencyAppearancePage() {
  const query = useQuery(agencyAppearanceQuery(useAgency().agency.id))
  return (
    <>
      {query.isLoadingError && <PageHeader title="Appearance" />}
      <QueryState
        query={query}
        loading={<PageSkeleton statCards={0} body="none" />}
        errorTitle="Could not load your appearance"
      >
        {(appearance) => <Appearance {...appearance} />}
      </QueryState>
    </>
  )
}

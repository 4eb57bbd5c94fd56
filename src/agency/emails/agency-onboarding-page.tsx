/*
 * Shows an agency's onboarding workflows as tabs, with counts above them and a panel for the
 * selected one. Workflows and triggers come from a single query. The page holds only two pieces of
 * state, the selected tab and what the dialog is editing. The dialog receives the trigger keys
 * already in use along with the full list of triggers.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail, Pause, Plus, Workflow } from 'lucide-react'
import { useState } from 'react'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { type AgencyOnboardingWorkflow, onboardingQuery } from './onboarding-service'
import { OnboardingWorkflowDialog } from './onboarding-workflow-dialog'
import { WorkflowPanel } from './workflow-panel'

function OnboardingStats({ workflows }: { workflows: AgencyOnboardingWorkflow[] }) {
  // An example for the three counts: workflow A is on and has three emails, one of them off;
  // workflow B is off and has two emails that are on. That makes 1 active workflow, 2 emails
  // sending and 2 paused, namely B and the one email in A.
  const active = workflows.filter(({ enabled }) => enabled)
  const sending = active.flatMap(({ steps }) => steps).filter(({ enabled }) => enabled).length
  // Workflows and emails are counted by their own switches. An email that is on inside a paused
  // workflow is therefore neither sending nor paused in these numbers.
  const paused = [...workflows, ...workflows.flatMap(({ steps }) => steps)].filter(
    ({ enabled }) => !enabled,
  ).length
  return (
    <StatGrid className="lg:grid-cols-3">
      <StatCard
        label="Active workflows"
        value={active.length}
        icon={<Workflow />}
        detail={active.length ? 'Running for new merchants' : 'No merchant onboarding is running'}
      />
      <StatCard label="Emails sending" value={sending} icon={<Mail />} detail="Across all active workflows" />
      <StatCard
        label="Paused"
        value={paused}
        icon={<Pause />}
        detail={paused ? 'Workflows and emails switched off' : 'Nothing switched off'}
      />
    </StatGrid>
  )
}

export default function AgencyOnboardingPage() {
  const query = useQuery(onboardingQuery(useAgency().agency.id))
  // Empty defaults cover the time before data arrives, so the lookups below and the dialog's props
  // need no extra checks.
  const { workflows = [], triggers = [] } = query.data ?? {}
  const [selectedId, setSelectedId] = useState('')
  // Three cases in one value: null means closed, an empty object opens the dialog for a new
  // workflow, and an object with `workflow` opens it for editing. The object is spread into the
  // dialog as props.
  const [editing, setEditing] = useState<{ workflow?: AgencyOnboardingWorkflow } | null>(null)
  // The initial empty id matches no workflow, so the first one is selected. The same fallback
  // applies when the selected workflow is no longer in a reloaded list. The tab panel is keyed by
  // this workflow's id, so switching tabs mounts a fresh panel and no local state carries over.
  const selected = workflows.find(({ id }) => id === selectedId) ?? workflows[0]
  // Shown in one of two places: in the header when there is a workflow, otherwise inside the empty
  // state. While the list is loading it is in neither.
  const newButton = (
    <ManagersOnly>
      <Button variant="primary" icon={<Plus />} onClick={() => setEditing({})}>
        New workflow
      </Button>
    </ManagersOnly>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Onboarding"
        description="The emails your merchants receive as they get set up. They go out under your brand, and replies reach your support address."
        actions={selected && newButton}
      />
      <QueryState query={query} errorTitle="Failed to load your onboarding workflows">
        {() => (
          <>
            <OnboardingStats workflows={workflows} />
            {selected ? (
              <Tabs
                label="Workflows"
                items={workflows.map(({ id, name, enabled }) => ({
                  value: id,
                  label: enabled ? name : `${name} (paused)`,
                }))}
                value={selected.id}
                onValueChange={setSelectedId}
              >
                <TabPanel key={selected.id} value={selected.id}>
                  <WorkflowPanel
                    workflow={selected}
                    trigger={triggers.find(({ key }) => key === selected.trigger_key)}
                    onEdit={() => setEditing({ workflow: selected })}
                  />
                </TabPanel>
              </Tabs>
            ) : (
              <EmptyState
                icon={<Workflow />}
                title="No onboarding workflows"
                description="Your merchants receive nothing when they finish setting up. Add a workflow to change that."
                action={newButton}
              />
            )}
          </>
        )}
      </QueryState>
      {editing && (
        <OnboardingWorkflowDialog
          {...editing}
          triggers={triggers}
          usedTriggerKeys={workflows.map(({ trigger_key }) => trigger_key)}
          onClose={() => setEditing(null)}
        />
      )}
    </div>
  )
}

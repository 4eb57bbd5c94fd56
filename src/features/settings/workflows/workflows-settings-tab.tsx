/*
 * Lays out the workflows settings page: a heading with a create button, the autonomy card, and
 * tabs for the workflows, their activity and the limits. One query supplies both workflows and
 * runs, and one list state supplies the search, type filter and page for the first two tabs.
 * Filtering happens here in the browser, with each run judged through the workflow it belongs to.
 * Creating a workflow opens the assistant with a prepared prompt rather than a form.
 */
import { useQuery } from '@tanstack/react-query'
import { History, Plus, SearchX, Workflow } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { WORKFLOW_IDEAS_PROMPT } from '@/services/assistant/standing-workflows'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import { WORKFLOW_CATEGORY_LABELS, WORKFLOW_TEMPLATES } from '@/services/assistant/workflow-templates'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Skeleton } from '@/ui/skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { SectionHeading } from '../section-heading'
import { AutonomyCard } from './autonomy-card'
import { RunEntry } from './run-entry'
import { WorkflowCard } from './workflow-card'
import { WorkflowSettingsPanel } from './workflow-settings-panel'
import { type AutomationWorkflow, workflowsQuery } from './workflows-service'

const TABS = [
  { value: 'configuration', label: 'Configuration' },
  { value: 'activity', label: 'Activity' },
  { value: 'settings', label: 'Settings' },
]
/**
 * "all" is written before the spread so that it heads the menu. It is also the value that
 * matches() treats as no type filter, so change the two together.
 */
const TYPES = Object.entries({ all: 'All types', ...WORKFLOW_CATEGORY_LABELS }).map(([value, label]) => ({
  value,
  label,
}))
const LOADING = (
  <div className="flex flex-col gap-3">
    {[1, 2, 3].map((block) => (
      <Skeleton key={block} className="h-24" />
    ))}
  </div>
)

/**
 * Gives undefined for a missing workflow or a template_key with no template. Such an entry still
 * shows under "all" but matches no specific type.
 */
const templateOf = (workflow: AutomationWorkflow | undefined) =>
  workflow && WORKFLOW_TEMPLATES[workflow.template_key]

export function WorkflowsSettingsTab() {
  const storeId = useStoreId()
  const name = useAssistantDisplayName()
  const assistant = useAssistantPanel()
  const { hasPermission } = usePermissions()
  const canManage = hasPermission(PERMISSIONS.MANAGE_SETTINGS)
  // Managing settings is enough to see the activity; someone who can't manage needs the reports
  // permission.
  const canSeeRuns = canManage || hasPermission(PERMISSIONS.VIEW_REPORTS)
  // The hook comes first on purpose. With canManage on the left, && would skip the hook call
  // whenever it was false, and React needs the same hooks to run on every render.
  const canCreate = useAssistantEnabled() && canManage
  const query = useQuery(workflowsQuery(storeId))
  const [tab, setTab] = useState('configuration')
  // Shared by the Configuration and Activity tabs, so a search typed in one still applies in the
  // other. At 10 rows a page, the 200 runs fetched by default fill 20 pages.
  const list = useListState({ filters: { search: '', type: 'all' }, pageSize: 10 })

  // Until data arrives both lists are empty, so the code below can run on every render without
  // checking for it.
  const { workflows = [], runs = [] } = query.data ?? {}
  const { search, type } = list.filters
  // An entry must pass the type filter and contain the search text in its workflow's name or one
  // of the given texts. Case and outer spaces in the search are ignored, so " Stock " finds "Watch
  // slow stock". An empty search matches everything, because every string includes the empty one,
  // and this holds for missing texts too as they become "".
  const matches = (workflow: AutomationWorkflow | undefined, text: (string | null | undefined)[]) =>
    (type === 'all' || templateOf(workflow)?.category === type) &&
    [workflow?.name, ...text].some((one) => (one ?? '').toLowerCase().includes(search.trim().toLowerCase()))
  // Lets a run find its workflow by id without scanning the list for each row.
  const byId = new Map(workflows.map((workflow) => [workflow.id, workflow]))
  const shownWorkflows = workflows.filter((one) => matches(one, [one.description, templateOf(one)?.label]))
  // A run whose workflow is not in the list is matched on its summary alone, and drops out once a
  // specific type is chosen.
  const shownRuns = runs.filter((run) => matches(byId.get(run.workflow_id), [run.summary]))
  // Counted before filtering, so the badge in the heading does not change as someone searches.
  const runningCount = workflows.filter(({ enabled }) => enabled).length
  const askForIdeas = () => assistant.open(WORKFLOW_IDEAS_PROMPT)

  // Wraps a tab's content in the loading state and the shared filter controls. The body is built
  // by the caller before the query has settled, when the lists are still empty, but it sits inside
  // the function given to QueryState along with the controls. The controls are left out when there
  // are neither workflows nor runs, as there would be nothing to filter.
  const listSection = (subject: string, body: ReactNode) => (
    <QueryState query={query} loading={LOADING}>
      {() => (
        <div ref={list.topRef} className="flex flex-col gap-3">
          {workflows.length + runs.length > 0 && (
            <div className="grid gap-2 sm:grid-cols-[1fr_12rem]">
              <SearchField
                label={`Search ${subject}`}
                placeholder={`Search ${subject}…`}
                value={search}
                onValueChange={(text) => list.setFilters({ search: text })}
              />
              <Select
                aria-label="Filter by what the workflow acts on"
                options={TYPES}
                value={type}
                onValueChange={(next) => list.setFilters({ type: next })}
              />
            </div>
          )}
          {body}
        </div>
      )}
    </QueryState>
  )
  // Takes the whole filtered list: pageOf picks the rows to draw, while the footer needs the full
  // count. With 23 matches, page 3 holds the last 3. The comma in <Row,> makes the parser read a
  // type parameter instead of a JSX tag.
  const paged = <Row,>(rows: Row[], label: string, render: (row: Row) => ReactNode) => (
    <div>
      <Card flush>
        <ul className="divide-y divide-line">{list.pageOf(rows).map(render)}</ul>
      </Card>
      <PaginationFooter label={label} {...list.pagination(rows.length)} />
    </div>
  )

  return (
    <div className="flex flex-col gap-4">
      <SectionHeading
        title="Workflows"
        description={`Standing instructions ${name} keeps acting on — rotating collections, watching for slow stock — long after the conversation that set them up.`}
        actions={
          <>
            {runningCount > 0 && <Badge tone="success">{`${runningCount} running`}</Badge>}
            <Button variant="primary" icon={<Plus />} disabled={!canCreate} onClick={askForIdeas}>
              Create workflow
            </Button>
          </>
        }
      />
      <AutonomyCard storeId={storeId} canManage={canManage} />
      <Tabs
        label="Workflows"
        items={TABS}
        value={tab}
        onValueChange={(next) => {
          setTab(next)
          // The tabs share one page number, so page 5 of the activity could lie beyond the end of
          // a short workflow list. Going back to page 1 avoids an empty page.
          list.setPage(1)
        }}
        asksFirst
      >
        <TabPanel value="configuration">
          {listSection(
            'workflows',
            workflows.length === 0 ? (
              <EmptyState
                icon={<Workflow />}
                title="No workflows yet"
                description={`Ask ${name} for something you want kept up to date — “keep my featured collection showing what's actually selling” — and it can set it up to run on its own.`}
                action={<Button disabled={!canCreate} onClick={askForIdeas}>{`Ask ${name}`}</Button>}
              />
            ) : shownWorkflows.length === 0 ? (
              <EmptyState
                icon={<SearchX />}
                title="No workflows match"
                description="Try a different type, or clear the search."
              />
            ) : (
              <>
                <Notice>
                  Workflows never spend money on their own. Anything involving a discount, a gift card, or a
                  price change is prepared as a draft for you to approve — you'll get an email when one is
                  waiting.
                </Notice>
                {paged(shownWorkflows, 'workflows', (workflow) => (
                  <WorkflowCard key={workflow.id} workflow={workflow} canManage={canManage} />
                ))}
              </>
            ),
          )}
        </TabPanel>
        <TabPanel value="activity">
          {listSection(
            'activity',
            !canSeeRuns ? (
              <EmptyState
                icon={<History />}
                title="Your role does not include this activity"
                description="It shows the store's sales figures. Ask your store's owner or administrator if you need to see it."
              />
            ) : shownRuns.length === 0 ? (
              <EmptyState
                icon={<History />}
                title="Nothing here yet"
                description="Every time a workflow runs, what it did — and the numbers behind it — is recorded here."
              />
            ) : (
              paged(shownRuns, 'runs', (run) => (
                <RunEntry key={run.id} run={run} name={byId.get(run.workflow_id)?.name} />
              ))
            ),
          )}
        </TabPanel>
        <TabPanel value="settings">
          <WorkflowSettingsPanel storeId={storeId} />
        </TabPanel>
      </Tabs>
    </div>
  )
}

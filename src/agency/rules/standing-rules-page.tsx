/*
 * Brings together the rules an agency gives to new stores and those already running at its
 * merchants, in two tabs. The page owns both queries and the state of the add or edit dialog, and
 * the lists get loaded rows as props. Mutations in the lists and the dialog invalidate the query
 * keys used here, which is how their changes return to the page. The defaults query also feeds the
 * header's badge and the limit on adding.
 */
import { useQuery } from '@tanstack/react-query'
import { ListChecks, Plus } from 'lucide-react'
import { useState } from 'react'
import { MAX_STANDING_RULES } from '@/services/agencies/standing-rules'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { DefaultRulesList } from './default-rules-list'
import { RuleDialog } from './rule-dialog'
import { type AgencyWorkflowDefault, merchantWorkflowsQuery, workflowDefaultsQuery } from './rules-service'
import { RunningRulesList } from './running-rules-list'

export default function StandingRulesPage() {
  const { agency } = useAgency()
  // The same data serves the tab and the header, so the badge, the limit and the list change
  // together after a refetch.
  const defaults = useQuery(workflowDefaultsQuery(agency.id))
  // Starts with the page and not with its tab, so the count in the tab's label can appear before
  // the tab is opened.
  const running = useQuery(merchantWorkflowsQuery(agency.id))
  const [tab, setTab] = useState('defaults')
  // Null keeps the dialog closed, an empty object opens it for a new rule, and an object with a
  // `rule` opens it for that one. A bare optional rule couldn't tell closed from adding.
  const [editing, setEditing] = useState<{ rule?: AgencyWorkflowDefault } | null>(null)
  // Empty until the defaults load, so the badge is hidden and the limit isn't reached during that
  // time. `QueryState` gets the query itself and shows the loading and error cases.
  const rules = defaults.data ?? []
  // Paused rules aren't counted. With five rules, two of them paused, the badge reads '3 handed
  // out'.
  const handedOut = rules.filter(({ enabled }) => enabled).length
  // Paused rules do count towards the limit, so pausing one doesn't make room for another;
  // removing one does.
  const isFull = rules.length >= MAX_STANDING_RULES
  // The dialog is mounted only while `editing` is set, so each opening starts with fresh default
  // values and a new id for a rule to be added. It sits outside the tabs because the header
  // button, the empty state and the rows all open the same one.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Standing rules"
        description="What every store you onboard starts out doing. A merchant can pause or change any of these from their own settings — they belong to the store from the moment it is created."
        actions={
          <ManagersOnly>
            {handedOut > 0 && <Badge tone="success">{`${handedOut} handed out`}</Badge>}
            <Button
              variant="primary"
              icon={<Plus />}
              disabled={isFull}
              title={isFull ? `You can hand out up to ${MAX_STANDING_RULES} rules` : undefined}
              onClick={() => setEditing({})}
            >
              Add a rule
            </Button>
          </ManagersOnly>
        }
      />
      <Tabs
        label="Standing rules"
        items={[
          { value: 'defaults', label: 'What new stores get' },
          { value: 'running', label: running.data ? `Running now (${running.data.length})` : 'Running now' },
        ]}
        value={tab}
        onValueChange={setTab}
      >
        <TabPanel value="defaults">
          <QueryState
            query={defaults}
            errorTitle="Could not load your rules"
            empty={
              <EmptyState
                icon={<ListChecks />}
                title="No standing rules yet"
                description="Add the things you would set up by hand for every client anyway — keeping product pages searchable, watching for stock that stopped moving — and each new store starts with them already running."
                action={
                  <ManagersOnly>
                    <Button onClick={() => setEditing({})}>Add a rule</Button>
                  </ManagersOnly>
                }
              />
            }
          >
            {(loaded) => <DefaultRulesList rules={loaded} onEdit={(rule) => setEditing({ rule })} />}
          </QueryState>
        </TabPanel>
        <TabPanel value="running">
          <QueryState
            query={running}
            errorTitle="Could not load what is running"
            empty={
              <EmptyState
                icon={<ListChecks />}
                title="Nothing running yet"
                description="Once your merchants have standing rules — ones you hand out, ones they ask for, or ones set up for them automatically — they show up here."
              />
            }
          >
            {(workflows) => <RunningRulesList workflows={workflows} />}
          </QueryState>
        </TabPanel>
      </Tabs>
      <p className="text-ink-soft text-xs">
        Changing anything here affects stores you onboard from now on. Stores you already have keep what they
        were given — including any changes the merchant has made since.
      </p>
      {editing && <RuleDialog {...editing} onClose={() => setEditing(null)} />}
    </div>
  )
}

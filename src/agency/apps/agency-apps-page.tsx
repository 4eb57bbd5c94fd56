/*
 * Shows an agency the apps it provides to its merchants and opens one dialog for both adding and
 * editing. The list comes from agencyExtensionsQuery, and QueryState hands the loaded rows to the
 * statistics and the responsive list. The same small helpers feed the table cells and the parts
 * used as primary, secondary and trailing content, so both layouts word an app alike. Which dialog
 * is open, if any, rests on the single editedApp state, which the add button, the row buttons and
 * the dialog's close handler all set.
 */
import { useQuery } from '@tanstack/react-query'
import { Blocks, Pencil, Plus, Store } from 'lucide-react'
import { useState } from 'react'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ManagersOnly } from '../managers-only'
import { TitledCell } from '../titled-cell'
import { useAgency } from '../use-agency'
import { AgencyAppDialog } from './agency-app-dialog'
import { providerInterfaceNoun } from './app-values'
import { type AgencyExtension, agencyExtensionsQuery } from './apps-service'

/**
 * Tells where a merchant meets the app. A provider interface wins over a tab, the same precedence
 * appValuesOf applies when saving: with provides set to 'TaxProvider' the text is "Appears with
 * tax", whatever surface holds. Without one, a truthy surface.tab decides, and a null surface
 * falls through to the Extensions wording.
 */
function placeOf({ provides, surface }: AgencyExtension): string {
  if (provides) return `Appears with ${providerInterfaceNoun(provides)}`
  return surface?.tab ? 'Its own settings tab' : 'Listed under Extensions'
}

/**
 * Used both as the cell of the "New merchants" column and as the list's trailing content, so the
 * column can be hidden on mobile without losing the badge.
 */
const installBadge = ({ install_by_default }: AgencyExtension) =>
  install_by_default ? <Badge tone="success">Get it automatically</Badge> : <Badge>They choose</Badge>

/**
 * The columns marked hidden on mobile repeat what the page also passes as primary, secondary and
 * trailing. A new hidden column needs a place there too, or its content is missing on small
 * screens.
 */
const COLUMNS: DataListColumn<AgencyExtension>[] = [
  {
    key: 'app',
    header: 'App',
    mobile: 'hidden',
    cell: (app) => <TitledCell title={app.name} detail={placeOf(app)} />,
  },
  {
    key: 'runs',
    header: 'Runs',
    // Any execution value other than 'hosted' reads as running on the agency's own servers. The
    // app form knows just 'remote' besides it.
    cell: ({ execution }) => (execution === 'hosted' ? 'On Merovant' : 'On your servers'),
  },
  { key: 'merchants', header: 'Merchants', numeric: true, cell: (app) => app.installs_enabled },
  { key: 'new', header: 'New merchants', mobile: 'hidden', cell: installBadge },
]

export default function AgencyAppsPage() {
  const { agency } = useAgency()
  const query = useQuery(agencyExtensionsQuery(agency.id))
  // Three states in one value: undefined means no dialog, null means a new app, and a row means
  // editing that app. useState without an argument starts at undefined, so the page opens with the
  // dialog closed. Test against undefined rather than for truthiness, or the null of "Add an app"
  // would show nothing.
  const [editedApp, setEditedApp] = useState<AgencyExtension | null>()
  // Kept as one element because it appears twice: in the page header, and through firstStep in the
  // empty list under the label "Add your first app".
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditedApp(null)}>
      Add an app
    </Button>
  )
  // The dialog is mounted while editedApp is not undefined and unmounted on close, so local state
  // inside it doesn't carry over from one app to the next.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Apps"
        description="The integrations you provide your merchants. Build one once and everyone you onboard can use it."
        actions={<ManagersOnly>{add}</ManagersOnly>}
      />
      <QueryState query={query} errorTitle="Could not load your apps">
        {(apps) => (
          <ManagersOnly>
            {apps.length > 0 && (
              <StatGrid>
                <StatCard label="Apps" value={apps.length} icon={<Blocks />} />
                <StatCard
                  label="Merchants using them"
                  value={apps.reduce((sum, app) => sum + app.installs_enabled, 0)}
                  icon={<Store />}
                />
              </StatGrid>
            )}
            <h2 className="font-semibold text-ink">Your apps</h2>
            <ResponsiveDataList
              label="Your apps"
              items={apps}
              rowKey={({ id }) => id}
              columns={COLUMNS}
              primary={({ name }) => name}
              secondary={placeOf}
              trailing={installBadge}
              actionsHeader="Actions"
              actions={(app) => (
                <IconButton label="Edit" icon={<Pencil />} onClick={() => setEditedApp(app)} />
              )}
              empty={
                <EmptyState
                  icon={<Blocks />}
                  title="No apps yet"
                  description="Build the integration your market needs — a local payment method, a courier, your own CRM sync — and every merchant you onboard can use it."
                  action={firstStep(add, 'Add your first app')}
                />
              }
            />
          </ManagersOnly>
        )}
      </QueryState>
      {editedApp !== undefined && (
        <AgencyAppDialog agencyId={agency.id} app={editedApp} onClose={() => setEditedApp(undefined)} />
      )}
    </div>
  )
}

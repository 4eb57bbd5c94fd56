/*
 * Shows an agency's Connect apps with their totals and lets managers register new ones. The page
 * owns two pieces of state: whether the registration dialog is open, and the client secret to be
 * shown. A secret comes up from either the registration dialog or the list, after a rotation, and
 * both routes end in the same ConnectSecretDialog.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleOff, Link2, Plus } from 'lucide-react'
import { useState } from 'react'
import { agencyDisplayName } from '@/foundation/auth/user-agencies'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { ConnectAppList } from './connect-app-list'
import { agencyConnectClientsQuery } from './connect-apps-service'
import { ConnectSecretDialog, type ShownSecret } from './connect-secret-dialog'
import { RegisterConnectAppDialog } from './register-connect-app-dialog'

export default function AgencyConnectAppsPage() {
  const { agency } = useAgency()
  const query = useQuery(agencyConnectClientsQuery(agency.id))
  const [isRegistering, setIsRegistering] = useState(false)
  // Kept here because the registration dialog is gone by the time its secret is shown. `kind`
  // tells a new app's secret from a rotated one, and closing the secret dialog sets this back to
  // null.
  const [shownSecret, setShownSecret] = useState<ShownSecret | null>(null)
  // The quotation marks are part of the text, since it is placed in the middle of longer
  // sentences.
  const login = `"Login with ${agencyDisplayName(agency)}"`
  // Used twice, in the page header and in the empty state, so both open the same dialog and both
  // are limited by ManagersOnly.
  const registerButton = (
    <ManagersOnly>
      <Button variant="primary" icon={<Plus />} onClick={() => setIsRegistering(true)}>
        Register app
      </Button>
    </ManagersOnly>
  )
  // Both dialogs are mounted only while needed, so each opening starts with fresh state. They sit
  // outside QueryState, which keeps them independent of how the list is loading.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Connect apps"
        description={`Register a ${login} app so your merchants can authorize your tools under your own brand — you decide exactly which permissions each app can request.`}
        actions={registerButton}
      />
      <QueryState query={query} errorTitle="Failed to load your Connect apps">
        {(clients) => {
          // Counted from the loaded clients, and the disabled ones are the rest: 5 apps with 3
          // active leave 2 disabled.
          const active = clients.filter(({ is_active }) => is_active).length
          return (
            <>
              <StatGrid className="lg:grid-cols-3">
                <StatCard
                  label="Connect apps"
                  value={clients.length}
                  detail="Registered under your brand"
                  icon={<Link2 />}
                />
                <StatCard
                  label="Active"
                  value={active}
                  detail="Available to your merchants"
                  icon={<CircleCheck />}
                />
                <StatCard
                  label="Disabled"
                  value={clients.length - active}
                  detail="Turned off for now"
                  icon={<CircleOff />}
                />
              </StatGrid>
              {clients.length > 0 ? (
                <ConnectAppList
                  clients={clients}
                  onRotated={(secret) => setShownSecret({ secret, kind: 'rotated' })}
                />
              ) : (
                <EmptyState
                  icon={<Link2 />}
                  title="No Connect apps yet"
                  description={`Register your first ${login} app to let your merchants authorize your tools under your own brand.`}
                  action={registerButton}
                />
              )}
            </>
          )
        }}
      </QueryState>
      {isRegistering && (
        <RegisterConnectAppDialog
          onClose={() => setIsRegistering(false)}
          onRegistered={(secret) => {
            // Closes the registration dialog as the secret appears, so that the two dialogs do not
            // lie on top of each other.
            setIsRegistering(false)
            setShownSecret({ secret, kind: 'created' })
          }}
        />
      )}
      {shownSecret && <ConnectSecretDialog {...shownSecret} onClose={() => setShownSecret(null)} />}
    </div>
  )
}

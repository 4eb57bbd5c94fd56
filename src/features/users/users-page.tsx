/*
 * Builds the user management page: it loads the store's roles, works out what the current user may
 * do, and shows only the tabs they have a right to. The role list comes first because the rights
 * depend on it. The actor's role and rights are worked out in one place and passed down, so the
 * tabs, the add button and the user list follow the same decision. A single form state serves both
 * adding and editing.
 */
import { useQuery } from '@tanstack/react-query'
import { History, Mail, Plus, Shield, Users } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import type { Role } from '@/foundation/backend/records'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import type { StoreUser } from '@/foundation/users/user-service'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ReadOnlyNotice } from '@/shared/rights/read-only'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ActivityLog } from './activity/activity-log'
import { InvitationsTab } from './invitations-tab'
import { RoleManagement } from './roles/role-management'
import { staffRights } from './staff-rights'
import { activityQuery, rolesQuery, standardRolesQuery } from './staff-service'
import { UserFormModal } from './user-form-modal'
import { UsersTab } from './users-tab'

/**
 * Each value doubles as a key of the rights, so a new tab needs a right of the same name. The
 * order also matters: the first permitted tab is the fallback.
 */
const TABS = [
  { value: 'users', label: 'Users', icon: <Users aria-hidden="true" /> },
  { value: 'roles', label: 'Roles & Permissions', shortLabel: 'Roles', icon: <Shield aria-hidden="true" /> },
  { value: 'activity', label: 'Activity Log', shortLabel: 'Activity', icon: <History aria-hidden="true" /> },
  { value: 'invites', label: 'Invited Users', shortLabel: 'Invites', icon: <Mail aria-hidden="true" /> },
] as const

function ActivityTab() {
  return (
    <QueryState query={useQuery(activityQuery(useStoreId()))} errorTitle="Failed to load data">
      {(entries) => <ActivityLog entries={entries} />}
    </QueryState>
  )
}

/**
 * The standard roles are loaded here and not with the page, so the other tabs neither wait for
 * them nor fail with them.
 */
function RolesTab(props: Omit<ComponentProps<typeof RoleManagement>, 'standardRoles'>) {
  return (
    <QueryState query={useQuery(standardRolesQuery)} errorTitle="Failed to load data">
      {(standardRoles) => <RoleManagement {...props} standardRoles={standardRoles} />}
    </QueryState>
  )
}

function StaffArea({ roles }: { roles: Role[] }) {
  const storeId = useStoreId()
  const { store } = useCurrentStore()
  const { user, getUserRoleInStore } = useAuth()
  const [wantedTab, setTab] = useTabParam(TABS)
  // Null means closed, an empty object means adding, and an object with a user means editing that
  // user.
  const [form, setForm] = useState<{ user?: StoreUser } | null>(null)

  // The role and permissions on the account belong to its home store, so they must not count in
  // another one.
  const atHome = user?.store_id === storeId ? user : null
  // Ownership outranks any recorded role. After it comes the role held in this store, and then the
  // account's own role, but only at home; otherwise the role is null.
  const actorRole =
    store?.owner_id === user?.id ? 'owner' : (getUserRoleInStore(storeId) ?? atHome?.role ?? null)
  const rights = staffRights(actorRole, roles, atHome?.permissions ?? [])
  const tabs = TABS.filter(({ value }) => rights[value])
  // A wanted tab without its right gives way to the first permitted one: a manager who asks for
  // 'roles' but may only see 'users' lands there. With no rights at all it is undefined, and no
  // tabs are drawn.
  const tab = rights[wantedTab] ? wantedTab : tabs[0]?.value

  // False without the right to invite, which renders nothing. The header shows the button only on
  // the users tab, and the invitations tab gets it too.
  const addButton = rights.invites && (
    <Button variant="primary" icon={<Plus />} onClick={() => setForm({})}>
      <span>
        Add<span className="max-sm:sr-only"> User</span>
      </span>
    </Button>
  )

  // The form sits outside the tabs, so it doesn't depend on which panel is showing.
  return (
    <>
      <PageHeader title="User Management" actions={tab === 'users' && addButton} />
      {tab && (
        <Tabs label="User Management" items={tabs} value={tab} onValueChange={setTab}>
          <TabPanel value="users" className="flex flex-col gap-4">
            {!rights.invites && <ReadOnlyNotice of="your store’s people" />}
            <UsersTab
              roles={roles}
              actorRole={actorRole}
              mayManage={rights.invites}
              onEdit={(edited) => setForm({ user: edited })}
            />
          </TabPanel>
          {rights.roles && (
            <TabPanel value="roles" keepsContents>
              <RolesTab roles={roles} currentUserRole={actorRole} />
            </TabPanel>
          )}
          <TabPanel value="activity">
            <ActivityTab />
          </TabPanel>
          <TabPanel value="invites">
            <InvitationsTab addButton={addButton} />
          </TabPanel>
        </Tabs>
      )}
      {form && (
        <UserFormModal
          user={form.user}
          roles={roles}
          currentUserRole={actorRole}
          onClose={() => setForm(null)}
        />
      )}
    </>
  )
}

export default function UsersPage() {
  // StaffArea is rendered only with loaded roles. An empty list in the meantime would give other
  // rights: an admin would briefly be allowed to invite, which their role's own permissions may
  // not include.
  const roles = useQuery(rolesQuery(useStoreId()))
  return (
    <div className="flex flex-col gap-4">
      <QueryState
        query={roles}
        loading={<PageSkeleton statCards={0} body="table" />}
        pageTitle="User Management"
        errorTitle="Failed to load data"
      >
        {(loaded) => <StaffArea roles={loaded} />}
      </QueryState>
    </div>
  )
}

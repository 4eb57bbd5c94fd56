/*
 * Lays out the user's profile page as two tabs, one with the form for name and picture and one for
 * changing the password, with `useTabParam` supplying the open tab.
 */
import { KeyRound, User } from 'lucide-react'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ChangePasswordForm } from '@/shared/profile/change-password-form'
import { ProfileForm } from '@/shared/profile/profile-form'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'

/**
 * Each `value` must match that of a `TabPanel` below, or its tab has nothing to show. `as const`
 * keeps the values as literal types.
 */
const TABS = [
  { value: 'profile', label: 'Profile', icon: <User aria-hidden="true" /> },
  { value: 'password', label: 'Password', icon: <KeyRound aria-hidden="true" /> },
] as const

export default function ProfilePage() {
  const [tab, setTab] = useTabParam(TABS)
  return (
    <div className="flex max-w-4xl flex-col gap-4">
      <PageHeader title="My Profile" description="Manage your personal information and account security" />
      <Tabs label="My Profile" items={TABS} value={tab} onValueChange={setTab} asksFirst>
        <TabPanel value="profile">
          <ProfileForm />
        </TabPanel>
        <TabPanel value="password">
          <ChangePasswordForm />
        </TabPanel>
      </Tabs>
    </div>
  )
}

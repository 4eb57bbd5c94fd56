import { useAuth } from '@/foundation/auth/use-auth'
import { PageNotFound } from '@/shared/navigation/page-not-found'
import { isAppOnlyHost } from './surface'

export default function NotFoundPage() {
  const { user, isLoading } = useAuth()
  // The others see it within the back office, or within the public site.
  if (user) return <PageNotFound home="/dashboard-redirect" />
  if (isLoading) return null
  if (!isAppOnlyHost()) return <PageNotFound home="/" homeLabel="Go to the Home Page" />
  return (
    <main className="grid min-h-dvh place-items-center bg-canvas">
      <PageNotFound home="/dashboard" />
    </main>
  )
}

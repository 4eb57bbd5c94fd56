import { BroadcastManager } from '@/shared/notices/broadcast-manager'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'

export default function AgencyMessagesPage() {
  return (
    <ManagersOnly>
      <BroadcastManager agencyId={useAgency().agency.id} />
    </ManagersOnly>
  )
}

import { BroadcastManager } from '@/shared/notices/broadcast-manager'
import { useAgency } from '../use-agency'

export default function AgencyMessagesPage() {
  return <BroadcastManager agencyId={useAgency().agency.id} />
}

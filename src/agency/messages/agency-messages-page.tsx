/*
 * Shows the agency's broadcasts, which only managers can edit here.
 */
import { BroadcastManager } from '@/shared/notices/broadcast-manager'
import { useAgency, useIsManager } from '../use-agency'

export default function AgencyMessagesPage() {
  return <BroadcastManager agencyId={useAgency().agency.id} isReadOnly={!useIsManager()} />
}

/*
 * Shows the shared broadcast manager with a null agencyId, so no agency is named.
 */
import { BroadcastManager } from '@/shared/notices/broadcast-manager'

export default function OperatorBroadcastsPage() {
  return <BroadcastManager agencyId={null} />
}

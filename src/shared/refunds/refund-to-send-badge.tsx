import { Badge } from '@/ui/badge'

/** Marks what still has a refund that staff must send. */
export const RefundToSendBadge = () => <Badge tone="warning">Refund to send</Badge>

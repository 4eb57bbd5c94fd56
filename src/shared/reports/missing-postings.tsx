import type { ReactNode } from 'react'
import { formatCount, plural } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'

interface MissingPostingsProps {
  failed: number
  waiting: number
  /** The figures that are read from the books. */
  figures: string
  /** Leads to the failed ones. */
  review?: ReactNode
  isRefreshing: boolean
  onRefresh: () => void
}

/** Says what figures from the books lack until the posting queue is done. */
export function MissingPostings({
  failed,
  waiting,
  figures,
  review,
  isRefreshing,
  onRefresh,
}: MissingPostingsProps) {
  return (
    <>
      {failed > 0 && (
        <Notice
          tone="danger"
          title={`${formatCount(failed, 'transaction')} did not reach the ledger`}
          action={review}
        >
          {figures} exclude {plural(failed, 'it', 'them')} until the posting succeeds.
        </Notice>
      )}
      {waiting > 0 && (
        <Notice
          title={`${formatCount(waiting, 'transaction')} ${plural(waiting, 'is', 'are')} not in the ledger yet`}
          action={
            <Button size="sm" busy={isRefreshing} onClick={onRefresh}>
              Refresh
            </Button>
          }
        >
          {figures} exclude {plural(waiting, 'it', 'them')}. Posting goes on while a page is open: refresh
          until this notice is gone.
        </Notice>
      )}
    </>
  )
}

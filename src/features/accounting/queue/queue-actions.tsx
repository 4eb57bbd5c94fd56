/*
 * Offers the ways out of a failed posting: retry one sale, retry all failed ones, or write to
 * support. Both retries only queue the work again, and a worker does the posting later. Each one
 * invalidates the BOOKS queries on completion, so the screens built on them can pick up the new
 * state.
 */
import { Mail, RefreshCw } from 'lucide-react'
import { mailtoLink } from '@/foundation/deployment/platform-addresses'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { retryAllFailedPostings, retryPostingQueueItem } from '@/services/accounting/posting-status'
import { Button, buttonStyles } from '@/ui/button'
import { Notice } from '@/ui/notice'
import type { ToastRequest } from '@/ui/toast'
import { BOOKS } from '../accounting-queries'

/**
 * Lets a success handler return a toast that looks like a failure.
 */
const refusal = (title: string): ToastRequest => ({ title, variant: 'destructive' })

/**
 * Each button owns its mutation, so retrying one sale shows only that button as busy.
 */
export function RetryButton({ id }: { id: string }) {
  const retry = useStoreMutation({
    mutationFn: (storeId) => retryPostingQueueItem(id, storeId),
    invalidates: [BOOKS],
    // The call can resolve and still report a refusal, so success has to be checked here.
    // errorToast covers the case where the call itself throws.
    successToast: ({ success, error }) =>
      success
        ? 'Transaction queued for retry. Worker will process it shortly.'
        : refusal(`Retry failed: ${error}`),
    errorToast: 'Failed to queue retry',
  })
  return (
    <Button size="sm" icon={<RefreshCw />} busy={retry.isPending} onClick={() => retry.mutate()}>
      Retry
    </Button>
  )
}

/**
 * Subject and body are percent-encoded because spaces, line breaks or an ampersand would otherwise
 * break the link. The CRLF pairs, the line break form mailto expects, put an empty line between
 * the paragraphs.
 */
function supportLink(storeId: string, failed: number): string {
  const subject = `Failed to process accounting entries for store id: ${storeId}`
  const body = [
    'Hello,',
    `I have ${failed} failed accounting entries that won't process after multiple retries.`,
    `Store ID: ${storeId}`,
    'Please assist.',
  ].join('\r\n\r\n')
  return `${mailtoLink('support')}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`
}

export function FailedPostingsNotice({ failed }: { failed: number }) {
  const storeId = useStoreId()
  const retryAll = useStoreMutation({
    mutationFn: retryAllFailedPostings,
    invalidates: [BOOKS],
    // Handles a resolved refusal as the single retry does. The count is the one the call returns,
    // which may differ from the number in the notice's title.
    successToast: ({ success, count, error }) =>
      success
        ? `${count} transactions queued for retry. Worker will process them shortly.`
        : refusal(`Bulk retry failed: ${error}`),
    errorToast: 'Failed to queue bulk retry',
  })
  return (
    <Notice tone="danger" title={`${formatCount(failed, 'transaction')} failed accounting processing`}>
      These transactions need attention. Click "Retry All Failed" to reprocess them, or contact support if the
      issue persists after 3 retries.
      <div className="mt-2 flex flex-wrap gap-2">
        <Button
          size="sm"
          variant="danger"
          icon={<RefreshCw />}
          busy={retryAll.isPending}
          onClick={() => retryAll.mutate()}
        >
          Retry All Failed
        </Button>
        <a href={supportLink(storeId, failed)} className={buttonStyles({ size: 'sm' })}>
          <Mail aria-hidden="true" /> Contact Support
        </a>
      </div>
    </Notice>
  )
}

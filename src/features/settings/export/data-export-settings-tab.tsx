/*
 * Starts an export of the current store's data, shows what an export contains and lists the recent
 * ones. The manifest and the jobs are separate queries, so one can fail or load without holding up
 * the other. Starting an export invalidates the job list, where the new job then appears. If the
 * answer already carries a link, the download begins at once; otherwise the user takes it from the
 * job's row when it is ready.
 */
import { useQuery } from '@tanstack/react-query'
import { Download } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Badge, type Tone } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { Skeleton } from '@/ui/skeleton'
import { SectionHeading } from '../section-heading'
import { type DataExportJob, exportJobsQuery, manifestQuery, startDataExport } from './export-service'

/**
 * Label and badge tone for each known status. Others, `pending` among them, fall back to "Pending"
 * in `JobRow`.
 */
const STATUSES: Record<string, [string, Tone]> = {
  complete: ['Ready', 'success'],
  failed: ['Failed', 'danger'],
  running: ['Preparing', 'warning'],
}

/** The response names the file. */
function download(url: string): void {
  // The link is clicked without ever being added to the page. Its empty `download` attribute asks
  // the browser to save the response instead of opening it.
  Object.assign(document.createElement('a'), { href: url, download: '' }).click()
}

/**
 * A complete job shows either a download button or the note that its link has expired, and just
 * its badge if it has no link at all. The number of files is the number of keys in `row_counts`,
 * not a sum: `{ orders: 50, customers: 20 }` gives 2 files.
 */
function JobRow({ job }: { job: DataExportJob }) {
  const timeZone = useStoreTimezone()
  const [label, tone] = STATUSES[job.status] ?? ['Pending', 'warning']
  const isComplete = job.status === 'complete'
  // Measured against the server's clock, because a device whose clock is an hour off would
  // misjudge a link that lives for one hour. Without an expiry date the link counts as valid. The
  // check runs on render, so an open page changes the row only when it renders again.
  const isExpired = job.expires_at !== null && new Date(job.expires_at) < new Date(serverNow())
  return (
    <li className="flex min-h-12 flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2 text-ink-soft">
      <span className="text-ink tabular-nums">{formatStoreDateTime(job.created_at, timeZone)}</span>
      <Badge tone={tone}>{label}</Badge>
      {job.row_counts && <span>{Object.keys(job.row_counts).length} files</span>}
      {isComplete && isExpired && <span className="ml-auto">link expired — export again</span>}
      {isComplete && !isExpired && job.download_url && (
        <a href={job.download_url} download className={buttonStyles({ size: 'sm', className: 'ml-auto' })}>
          Download
        </a>
      )}
    </li>
  )
}

export function DataExportSettingsTab() {
  const manifest = useQuery(manifestQuery)
  const jobs = useQuery(exportJobsQuery(useStoreId()))
  // `mutate` is called without input, since the hook supplies the store's id to `startDataExport`.
  const start = useStoreMutation({
    mutationFn: startDataExport,
    invalidates: [['export-jobs']],
    // An answer without a link is no failure: the export is still being prepared, and there is
    // nothing to download yet.
    onSuccess: ({ download_url }) => download_url && download(download_url),
    // Has to make the same distinction as `onSuccess`, or the toast would promise a download that
    // does not start.
    successToast: ({ download_url }) =>
      download_url
        ? {
            variant: 'success',
            title: 'Export ready',
            description: 'Your data export has been prepared. The download will start now.',
          }
        : {
            title: 'Export started',
            description: "We're preparing your data. It'll appear below when it's ready.",
          },
    errorToast: 'Export failed',
  })

  // The button stays busy and changes its text while the request is pending. An area's tile counts
  // its data sets, so an area with two names in the manifest counts 2. With `empty={null}` a store
  // without exports sees no recent list, not even its heading.
  return (
    <div className="flex flex-col gap-6 text-sm">
      <SectionHeading
        title="Export your data"
        description="Download a complete copy of your store's data as a ZIP archive of spreadsheets (one file per data set, organized by area). This supports data portability and your right to a copy of your data under GDPR. Sensitive credentials — API key secrets, payment and processor credentials — are never included."
      />
      <div className="flex flex-wrap items-center gap-3">
        <Button variant="primary" icon={<Download />} busy={start.isPending} onClick={() => start.mutate()}>
          {start.isPending ? 'Preparing your export…' : 'Export my data'}
        </Button>
        <p className="text-ink-soft">
          The download link stays valid for one hour. You can export again at any time.
        </p>
      </div>
      <QueryState
        query={manifest}
        errorTitle="Could not load what an export includes"
        loading={<Skeleton className="h-48" />}
      >
        {(areas) => (
          <section>
            <h3 className="font-medium text-ink">What's included</h3>
            <p className="text-ink-soft">
              Your export covers {Object.keys(areas).length} areas of your store. Each area is a folder of
              spreadsheets in the archive. Pictures and files are not in it, only their addresses: save those
              that you want to keep. Times are in UTC, not in your store’s time zone.
            </p>
            <ul className="mt-3 grid grid-cols-2 gap-2 lg:grid-cols-4">
              {Object.entries(areas).map(([area, sets]) => (
                <li key={area} className="rounded-lg border border-line bg-surface px-3 py-2">
                  <p className="font-medium text-ink">{area}</p>
                  <p className="text-ink-soft text-xs">{formatCount(sets.length, 'data set')}</p>
                </li>
              ))}
            </ul>
          </section>
        )}
      </QueryState>
      <QueryState
        query={jobs}
        errorTitle="Could not load your recent exports"
        loading={<Skeleton className="h-12" />}
        empty={null}
      >
        {(rows) => (
          <section>
            <h3 className="mb-2 font-medium text-ink">Recent exports</h3>
            <ul className="divide-y divide-line-soft rounded-lg border border-line bg-surface">
              {rows.map((job) => (
                <JobRow key={job.id} job={job} />
              ))}
            </ul>
          </section>
        )}
      </QueryState>
    </div>
  )
}

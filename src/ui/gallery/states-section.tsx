/*
 * Shows what a screen displays besides its data: notices, progress, an empty and a failed state,
 * and skeletons for loading. All of it is fixed markup without state. The dismiss and retry
 * handlers therefore do nothing.
 */
import { PackageOpen, Plus } from 'lucide-react'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Section } from '@/ui/gallery/section'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'
import { PageSkeleton } from '@/ui/page-skeleton'
import { Progress } from '@/ui/progress'

export function StatesSection() {
  // The progress detail is written by hand and must agree with `value` and `max`: 120 of 400 is
  // 30%. `FormSkeleton` draws its own border and padding, so it stands directly in the grid, while
  // the skeleton of list rows is put into a card. Its `fields={2}` replaces the default of five.
  return (
    <Section title="States">
      <Notice title="Saved in your store's time zone">All times are those of Dubai.</Notice>
      <Notice tone="success">The import is done: 400 products.</Notice>
      <Notice tone="warning" title="3 products have no price" action={<Button size="sm">Set prices</Button>}>
        They cannot be sold online.
      </Notice>
      <Notice tone="danger" title="The last backup failed" onDismiss={() => undefined} />
      <Progress label="Importing products" value={120} max={400} detail="120 of 400" />
      <div className="grid gap-4 lg:grid-cols-2">
        <Card>
          <EmptyState
            icon={<PackageOpen />}
            title="No products yet"
            description="Products appear here, at the till and in your online store."
            action={
              <Button variant="primary" icon={<Plus />}>
                Add product
              </Button>
            }
          />
        </Card>
        <Card>
          <FailedState error={new Error('The server did not answer.')} onRetry={() => undefined} />
        </Card>
      </div>
      <PageSkeleton body="both" />
      <div className="grid gap-4 lg:grid-cols-2">
        <FormSkeleton fields={2} />
        <Card>
          <ListRowsSkeleton rows={3} />
        </Card>
      </div>
    </Section>
  )
}

import { PackageOpen, Plus } from 'lucide-react'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Section } from '@/ui/gallery/section'
import { PageSkeleton } from '@/ui/page-skeleton'

export function StatesSection() {
  return (
    <Section title="States">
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
    </Section>
  )
}

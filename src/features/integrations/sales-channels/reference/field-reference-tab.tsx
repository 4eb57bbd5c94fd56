/*
 * Shows which fields a channel expects, where their values come from and which settings the
 * connection needs. Rows are tuples from the static reference, read by position, and both tables
 * share the same cell renderers and row key.
 */
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { channelLabel } from '@/services/integrations/sales-channels'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { CHANNEL_FIELD_REFERENCE, type ReferenceRow } from './field-reference'

const REQUIREMENT_BADGES = {
  required: <Badge tone="success">Required</Badge>,
  optional: <Badge>Optional</Badge>,
  conditional: <Badge tone="warning">Conditional</Badge>,
}

const nameOf = ([field]: ReferenceRow) => <span className="font-mono text-ink">{field}</span>
const badgeOf = ([, requirement]: ReferenceRow) => REQUIREMENT_BADGES[requirement]
const sourceOf = ([, , source]: ReferenceRow) => source

const LEADING: DataListColumn<ReferenceRow>[] = [
  { key: 'field', header: 'Field', mobile: 'hidden', cell: nameOf },
  { key: 'required', header: 'Required', mobile: 'hidden', cell: badgeOf },
]
const NOTES: DataListColumn<ReferenceRow> = {
  key: 'notes',
  header: 'Notes',
  cell: ([, , , notes]) => notes ?? '—',
}
/**
 * Props common to both tables. The field name is the row key, so it must be unique within a table.
 */
const LIST = { rowKey: ([field]: ReferenceRow) => field, primary: nameOf, trailing: badgeOf }

export function FieldReferenceTab({ provider }: { provider: string }) {
  // Built during render because the platform's display name comes from a hook; the config table
  // has no source column.
  const header = `Source in ${usePlatformDisplayName()}`
  // A provider with no reference entry gets two empty tables instead of an error.
  const { fields = [], config = [] } = CHANNEL_FIELD_REFERENCE[provider] ?? {}
  return (
    <>
      <Card flush title={`${channelLabel(provider)} fields`}>
        <ResponsiveDataList
          {...LIST}
          items={fields}
          secondary={sourceOf}
          columns={[...LEADING, { key: 'source', header, mobile: 'hidden', cell: sourceOf }, NOTES]}
        />
      </Card>
      <Card
        flush
        title="Channel config"
        description="Set these once on the channel card — they apply to the whole connection. Currency defaults to your store currency; you can override it per channel."
      >
        <ResponsiveDataList {...LIST} items={config} columns={[...LEADING, NOTES]} />
      </Card>
    </>
  )
}

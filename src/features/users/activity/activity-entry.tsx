/*
 * Renders one audit log entry as a list item: who did what to which thing, when, and from where.
 * The entry's `changed` value is taken apart into fields, each shown as a before and after pair or
 * as a plain value, up to a fixed number. Optional parts such as the label, the summary and the
 * origin are left out when they are empty.
 */
import { Archive, Cog, type LucideIcon, Shield, Sparkles, User } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import type { AuditLogEntry } from '@/foundation/users/audit-log-service'
import { cn } from '@/ui/cn'
import {
  capitalizeFieldName,
  describeAuditAction,
  describeAuditActor,
  describeAuditSource,
  fieldsOf,
  formatAuditValue,
} from './audit-labels'

/**
 * Keeps a large change from stretching the list; the fields beyond it are only counted.
 */
const SHOWN_FIELDS = 6
const BRAND = 'bg-brand-100 text-brand-700'
const ACTOR_LOOKS: Record<string, [LucideIcon, string]> = {
  ai: [Sparkles, BRAND],
  system: [Cog, 'bg-line-soft text-ink-soft'],
  super_admin: [Shield, 'bg-warning-surface text-warning-ink'],
  legacy: [Archive, 'bg-canvas text-ink-faint'],
}

function AuditActorIcon({ actorType }: { actorType: string | null }) {
  // A null actor type, or one without an entry above, falls back to the user icon in brand
  // colours.
  const [Icon, colours] = ACTOR_LOOKS[actorType ?? ''] ?? [User, BRAND]
  return (
    <span className={cn('grid size-8 shrink-0 place-items-center rounded-full', colours)}>
      <Icon aria-hidden="true" className="size-4" />
    </span>
  )
}

function Change({ value }: { value: unknown }) {
  const pair = fieldsOf(value)
  // One of the two keys is enough to count as a pair, so a value that has only `to` is still shown
  // with an arrow. Anything else is formatted whole.
  if (!('from' in pair || 'to' in pair)) return formatAuditValue(value)
  return (
    <>
      <s>{formatAuditValue(pair.from)}</s> → {formatAuditValue(pair.to)}
    </>
  )
}

function AuditChangeList({ changed }: { changed: unknown }) {
  const fields = Object.entries(fieldsOf(changed))
  // Stops here so that an entry without field changes leaves no empty list in the markup.
  if (fields.length === 0) return null
  // With 9 changed fields, the first 6 are listed and the last line counts the other 3. With
  // exactly 6 there is no such line.
  return (
    <ul className="text-ink-soft text-xs">
      {fields.slice(0, SHOWN_FIELDS).map(([field, value]) => (
        <li key={field}>
          <b className="font-semibold">{capitalizeFieldName(field)}</b> <Change value={value} />
        </li>
      ))}
      {fields.length > SHOWN_FIELDS && <li>and {formatCount(fields.length - SHOWN_FIELDS, 'more field')}</li>}
    </ul>
  )
}

export function ActivityEntry({ entry }: { entry: AuditLogEntry }) {
  // The visible time follows the store's time zone, while the `dateTime` attribute keeps the value
  // as recorded.
  const timeZone = useStoreTimezone()
  // The admin source is left unsaid, so only entries from elsewhere name where they came from.
  const source = entry.source && entry.source !== 'admin' && describeAuditSource(entry.source)
  // Empty parts are dropped before joining, so a lone source or address stands without the dot.
  // With neither, the string is empty and its line is not rendered.
  const origin = [source, entry.ip_address].filter(Boolean).join(' · ')
  return (
    <li className="flex gap-3 px-4 py-3 text-sm">
      <AuditActorIcon actorType={entry.actor_type} />
      <div className="wrap-anywhere flex min-w-0 flex-1 flex-col justify-center gap-0.5">
        <div className="flex flex-wrap items-baseline justify-between gap-x-4">
          <p className="text-ink">
            <b className="font-semibold">{describeAuditActor(entry)}</b> {describeAuditAction(entry)}
            {entry.entity_label && <b className="font-semibold"> {entry.entity_label}</b>}
          </p>
          <time dateTime={entry.occurred_at} className="text-ink-faint text-xs tabular-nums">
            {formatStoreDateTime(entry.occurred_at, timeZone)}
          </time>
        </div>
        {entry.summary && <p className="text-ink-soft">{entry.summary}</p>}
        <AuditChangeList changed={entry.changed} />
        {origin && <p className="text-ink-faint text-xs">{origin}</p>}
      </div>
    </li>
  )
}

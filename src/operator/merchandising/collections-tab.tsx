/*
 * Lists the merchandising collections and hosts what can be done to each: editing in a dialog,
 * deleting after confirmation and, for manual ones, managing items in a panel that opens inside
 * the row. Rows come from the collections query, and two pieces of local state track which
 * collection is being edited and which has its panel open. The button for creating one is passed
 * in by the parent, which also owns that dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { Layers, Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { wordsOf } from '@/shared/placements/choices'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CollectionDialog } from './collection-dialog'
import { CollectionItemsPanel } from './collection-items-panel'
import {
  COLLECTION_KEYS,
  collectionsQuery,
  deleteMerchandisingCollection,
  type MerchandisingCollection,
} from './merchandising-service'
import { COLLECTION_PLACEMENT_LABELS } from './merchandising-vocabulary'

function CollectionSummary({ collection }: { collection: MerchandisingCollection }) {
  // A manual collection is summed up by its item count, an auto one by its rule, since its
  // contents aren't picked by hand. Rules without an auto_kind read as 'newest', the same default
  // that CollectionDialog fills in.
  const contents =
    collection.collection_type === 'manual'
      ? formatCount(collection.item_count, 'item')
      : `Auto: ${humanizeSnakeCase(collection.rules.auto_kind ?? 'newest')}`
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="font-medium text-ink">{collection.name}</h3>
        <span className="font-mono text-ink-faint text-xs">{collection.slug}</span>
        <Badge>{COLLECTION_PLACEMENT_LABELS[collection.placement_kind]}</Badge>
        <Badge>{wordsOf(collection.collection_type)}</Badge>
        {collection.show_on_homepage && <Badge tone="brand">Homepage</Badge>}
      </div>
      {collection.description && <p className="text-ink-soft">{collection.description}</p>}
      <p className="text-ink-faint text-xs">{`Priority ${collection.display_priority} · ${contents}`}</p>
    </div>
  )
}

/**
 * The create button appears here only in the empty state, where firstStep receives it together
 * with the wording for a first collection.
 */
export function CollectionsTab({ createButton }: { createButton: ReactNode }) {
  const query = useQuery(collectionsQuery)
  // Holds the record as it was when Edit was clicked, so a refetch doesn't change the baseline the
  // open dialog compares against. Closing sets null and unmounts the dialog, and the next edit
  // starts from a fresh form.
  const [editing, setEditing] = useState<MerchandisingCollection | null>(null)
  // A single id means at most one items panel is open, and choosing "Manage items" on another row
  // moves it there. Because only the id is kept, the panel receives the collection from the
  // current query data.
  const [openId, setOpenId] = useState<string | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  const remove = useAppMutation({
    mutationFn: deleteMerchandisingCollection,
    invalidates: COLLECTION_KEYS,
    errorToast: 'Delete failed',
  })
  // Nothing is sent until confirm resolves to a truthy answer; cancelling leaves the list as it
  // was. Unlike removing a single item, which offers a text about adding it again, this passes
  // null for undo because the item list goes with the collection.
  const askToDelete = async ({ id, name }: MerchandisingCollection) => {
    const message = `The storefront stops showing “${name}”, and its list of items is lost.`
    if (
      await confirm({
        title: 'Delete collection?',
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(id)
  }
  return (
    <Card title="Collections" flush>
      <QueryState
        query={query}
        errorTitle="Failed to load collections"
        empty={
          <EmptyState
            icon={<Layers />}
            title="No collections yet"
            description="Create a collection to curate homepage rails across merchants."
            action={firstStep(createButton, 'Create your first collection')}
          />
        }
      >
        {(collections) => (
          <ul className="divide-y divide-line-soft text-sm">
            {collections.map((collection) => {
              // Guards both the button and the panel. If the open collection is edited from manual
              // to auto, its panel disappears on the next data even though openId still holds its
              // id, and it returns if the type is changed back.
              const isManual = collection.collection_type === 'manual'
              return (
                <li key={collection.id} className="flex flex-col gap-3 px-5 py-4">
                  <div className="flex flex-wrap items-start justify-between gap-3">
                    <CollectionSummary collection={collection} />
                    <div className="flex items-center gap-2">
                      <StatusBadge tone={collection.is_active ? 'success' : 'neutral'}>
                        {collection.is_active ? 'Active' : 'Inactive'}
                      </StatusBadge>
                      {isManual && (
                        <Button size="sm" onClick={() => setOpenId(collection.id)}>
                          Manage items
                        </Button>
                      )}
                      <IconButton
                        label="Edit collection"
                        size="sm"
                        icon={<Pencil />}
                        onClick={() => setEditing(collection)}
                      />
                      <IconButton
                        label="Delete collection"
                        size="sm"
                        icon={<Trash2 />}
                        onClick={() => askToDelete(collection)}
                      />
                    </div>
                  </div>
                  {isManual && openId === collection.id && (
                    <CollectionItemsPanel collection={collection} onClose={() => setOpenId(null)} />
                  )}
                </li>
              )
            })}
          </ul>
        )}
      </QueryState>
      {editing && <CollectionDialog collection={editing} onClose={() => setEditing(null)} />}
      {dialog}
    </Card>
  )
}

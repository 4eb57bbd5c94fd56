/*
 * Edits the products and lookbooks embedded in a post. The links come in as a prop and every edit
 * hands a complete new set to onChange, so the parent owns the data and the only state kept here
 * is which picker is open. Removing an entry and adding picked ones both compare by id, which
 * keeps a pick from embedding the same entry twice.
 */
import { Plus, Trash2, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Select } from '@/ui/select'
import { ProductPickerModal } from '../product-picker-modal'
import { LookbookPickerModal, LookbookTile } from './lookbook-picker-modal'
import type { PostLinks } from './posts-service'

/**
 * Serves both as the options of the select and as the list that setDisplayType checks against. The
 * const assertion keeps each value a literal type, so a value found here fits display_type without
 * a cast.
 */
const DISPLAY_TYPES = [
  { value: 'card', label: 'Card' },
  { value: 'inline', label: 'Inline' },
  { value: 'gallery', label: 'Gallery' },
] as const

/**
 * Compares ids and not objects, since a picker may return other objects for the same entries. It
 * works in two directions: without(products, [product]) removes one row, and without(chosen,
 * products) leaves only the picks that are not embedded yet.
 */
const without = <Entry extends { id: string }>(entries: Entry[], gone: { id: string }[]) =>
  entries.filter((entry) => !gone.some(({ id }) => id === entry.id))

function Heading({ title, line, children }: { title: string; line: string; children: ReactNode }) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-2 text-sm">
      <div>
        <h3 className="font-semibold">{title}</h3>
        <p className="text-ink-soft">{line}</p>
      </div>
      {children}
    </div>
  )
}

export function PostLinksStep({
  links,
  onChange,
}: {
  links: PostLinks
  onChange: (links: PostLinks) => void
}) {
  const { products, lookbooks } = links
  const { formatPrice } = useCurrency()
  // Holds the kind being picked, or null when no picker is open, so the two modals cannot be open
  // together.
  const [picker, setPicker] = useState<keyof PostLinks | null>(null)
  // Starts from the links of the current render. Put edits to both lists into one call, because a
  // second call in the same render would start from the same old links and undo the first.
  const change = (changes: Partial<PostLinks>) => onChange({ ...links, ...changes })
  // Looks the chosen string up in DISPLAY_TYPES to narrow it to a known value; one that is not
  // listed becomes 'card'. Other products keep their objects unchanged.
  const setDisplayType = (id: string, chosen: string) => {
    const display_type = DISPLAY_TYPES.find(({ value }) => value === chosen)?.value ?? 'card'
    change({
      products: products.map((product) => (product.id === id ? { ...product, display_type } : product)),
    })
  }
  // Gives false when the list has entries, so that none(kind) || list falls through to the list.
  // With no entries it gives an element, which is truthy and takes the list's place.
  const none = (kind: keyof PostLinks) =>
    links[kind].length === 0 && (
      <EmptyState
        className="py-4"
        title={`No ${kind} embedded yet`}
        action={<Button variant="ghost" onClick={() => setPicker(kind)}>{`Browse ${kind} to embed`}</Button>}
      />
    )
  // Picks are appended and never replace what is embedded. With p1 embedded as 'inline' and p1 and
  // p2 chosen, p1 stays first and 'inline', and p2 follows as 'card'.
  return (
    <>
      <Heading title="Embedded Products" line="Products will be displayed with live pricing and stock info">
        <Button icon={<Plus />} onClick={() => setPicker('products')}>
          Add Products
        </Button>
      </Heading>
      {none('products') || (
        <ul className="divide-y divide-line-soft">
          {products.map((product) => (
            <li key={product.id} className="flex items-center gap-3 py-2 text-sm">
              <ProductPicture url={product.image_url} />
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{product.product_name}</p>
                <p className="text-ink-soft tabular-nums">{formatPrice(product.price)}</p>
              </div>
              <div className="w-26">
                <Select
                  aria-label={`Display type of ${product.product_name}`}
                  options={DISPLAY_TYPES}
                  value={product.display_type}
                  onValueChange={(type) => setDisplayType(product.id, type)}
                />
              </div>
              <IconButton
                label={`Remove ${product.product_name}`}
                icon={<Trash2 />}
                onClick={() => change({ products: without(products, [product]) })}
              />
            </li>
          ))}
        </ul>
      )}
      <hr className="border-line-soft" />
      <Heading title="Embedded Lookbooks" line="Interactive image galleries with product hotspots">
        <Button icon={<Plus />} onClick={() => setPicker('lookbooks')}>
          Add Lookbook
        </Button>
      </Heading>
      {none('lookbooks') || (
        <ul className="grid grid-cols-2 gap-3 sm:grid-cols-3">
          {lookbooks.map((lookbook) => (
            <li key={lookbook.id} className="group relative">
              <LookbookTile lookbook={lookbook} />
              <IconButton
                label={`Remove ${lookbook.title}`}
                icon={<X />}
                variant="secondary"
                size="sm"
                className="absolute top-2 right-2 opacity-0 focus:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100"
                onClick={() => change({ lookbooks: without(lookbooks, [lookbook]) })}
              />
            </li>
          ))}
        </ul>
      )}
      {picker === 'products' && (
        <ProductPickerModal
          selectedProducts={products}
          onSelect={(chosen) =>
            change({
              products: [
                ...products,
                ...without(chosen, products).map((product) => ({
                  ...product,
                  display_type: 'card' as const,
                })),
              ],
            })
          }
          onClose={() => setPicker(null)}
        />
      )}
      {picker === 'lookbooks' && (
        <LookbookPickerModal
          selectedLookbooks={lookbooks}
          onSelect={(chosen) => change({ lookbooks: [...lookbooks, ...without(chosen, lookbooks)] })}
          onClose={() => setPicker(null)}
        />
      )}
    </>
  )
}

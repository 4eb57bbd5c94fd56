/*
 * Draws the controls that narrow the product list. The checkboxes and price fields show values
 * from `list` and hand changes to `list.go`, so the panel keeps no copy of a filter that could
 * drift from the list. The category and brand names come from two queries that start only once the
 * products have loaded, and both are drawn by the same checkbox group.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { Input } from '@/ui/input'
import { LocationFilter } from '../../location/location-filter'
import { useShopperLocation } from '../../location/use-shopper-location'
import { brandsQuery, categoriesQuery } from '../product-service'
import type { ProductList } from './use-product-list'

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <fieldset className="min-w-0 space-y-2.5">
      <legend className="font-semibold">{title}</legend>
      {children}
    </fieldset>
  )
}

interface ChoicesProps {
  title: string
  offered: string[] | undefined
  chosen: string[]
  /**
   * Receives the whole new selection, not just the name that was ticked.
   */
  onChange: (chosen: string[]) => void
}

/**
 * `offered` is undefined until its query has data, hence the default. The set drops names found in
 * both arrays: Tea and Salt offered with Salt and Rice chosen gives Tea, Salt, Rice, the offered
 * ones first.
 */
function Choices({ title, offered = [], chosen, onChange }: ChoicesProps) {
  // A selected name stays listed even without matching products, so that it can be unticked.
  const names = [...new Set([...offered, ...chosen])]
  // Without names the legend goes too, so no empty group is left on the page.
  if (names.length === 0) return null
  return (
    <Group title={title}>
      <div className="-m-1 grid max-h-72 gap-2 overflow-y-auto p-1 pointer-coarse:gap-0">
        {names.map((name) => (
          <Checkbox
            key={name}
            label={name}
            checked={chosen.includes(name)}
            onCheckedChange={(on) => onChange(on ? [...chosen, name] : chosen.filter((one) => one !== name))}
          />
        ))}
      </div>
    </Group>
  )
}

interface FilterPanelProps {
  list: ProductList
  /** Holds back the counting of categories and brands, so that the products don't queue behind it. */
  isListLoading: boolean
  /**
   * Called by the button below the price fields. The typed prices have gone to `list.go` by then.
   */
  onUpdatePrice: () => void
}

/**
 * A price field also tells `go` whether it held text before the change. Typing 200 into an empty
 * field passes false for 2, then true for 20 and 200, so that later digits can replace the first
 * one's history entry.
 */
export function FilterPanel({ list, isListLoading, onUpdatePrice }: FilterPanelProps) {
  const { categories, inStockOnly, go } = list
  const shopper = useShopperLocation()
  // Shared by both queries. Keeping the previous data leaves the old names on screen while a new
  // filter's names load; otherwise the groups would shrink or vanish at each change.
  const facet = { enabled: !isListLoading, placeholderData: keepPreviousData }
  const categoryFacet = useQuery({ ...categoriesQuery(inStockOnly), ...facet })
  // Brands depend on the chosen categories as well as on stock, whereas the categories above
  // depend on stock alone, so choosing one category doesn't remove the others.
  const brandFacet = useQuery({ ...brandsQuery({ categories, inStockOnly }), ...facet })
  const price = { type: 'number', min: 0, inputMode: 'decimal', leading: 'KES' } as const
  return (
    <div className="space-y-7">
      <Group title="Location">
        <Checkbox
          label="Show nearby products"
          checked={list.nearby}
          onCheckedChange={(nearby) => {
            go({ nearby })
            // Detection starts only on ticking, and only if no location is known yet.
            if (nearby && !shopper.hasLocation) shopper.detectLocation()
          }}
        />
        {list.nearby && (
          <>
            <LocationFilter />
            <Checkbox
              label="Delivery available only"
              checked={list.deliveryOnly}
              onCheckedChange={(deliveryOnly) => go({ deliveryOnly })}
            />
          </>
        )}
      </Group>
      <Choices
        title="Category"
        offered={categoryFacet.data?.map(({ category_name }) => category_name)}
        chosen={categories}
        onChange={(chosen) => go({ categories: chosen })}
      />
      <Group title="Price Range">
        <div className="flex gap-2">
          <Input
            {...price}
            aria-label="Minimum price"
            placeholder="Min"
            value={list.minPrice}
            onValueChange={(minPrice) => go({ minPrice }, list.minPrice !== '')}
          />
          <Input
            {...price}
            aria-label="Maximum price"
            placeholder="Max"
            value={list.maxPrice}
            onValueChange={(maxPrice) => go({ maxPrice }, list.maxPrice !== '')}
          />
        </div>
        <Button className="w-full" onClick={onUpdatePrice}>
          Update Price
        </Button>
      </Group>
      <Group title="Status">
        <Checkbox
          label="In Stock Only"
          checked={inStockOnly}
          onCheckedChange={(on) => go({ inStockOnly: on })}
        />
      </Group>
      <Choices
        title="Brands"
        offered={brandFacet.data?.map(({ brand }) => brand)}
        chosen={list.brands}
        onChange={(brands) => go({ brands })}
      />
    </div>
  )
}

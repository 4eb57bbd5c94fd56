/*
 * Shows what the pricing rules mean for each product: figures on how many products have a rule,
 * and a table of base price, discount and final price. Both components read the same catalogue
 * query and get a product's rule from `useShownRule` with the same inputs, so the figures and the
 * rows follow one choice of rule. The table filters the whole catalogue first and pages the
 * result. Prices are worked out in the base currency and converted only for display. Edits leave
 * through `onEdit`, while removing a discount switches the rule itself off after a confirmation.
 */
import { useQuery } from '@tanstack/react-query'
import { Package, Pencil, X } from 'lucide-react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import type { Row } from '@/foundation/backend/records'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { convertPrice } from '@/services/pricing/price-conversion'
import { discountText, type PricingRule } from '@/services/pricing/pricing-rules'
import { PricingService } from '@/services/pricing/pricing-service'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { QueryState } from '@/shared/lists/query-state'
import { FirstProductLink } from '@/shared/products/first-product-link'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { errorToast, successToast } from '../labels'
import { priceIn } from '../price-in'
import { pricingCatalogueQuery } from '../pricing-queries'
import { PriorityBadge } from '../priority-badge'
import { AssignmentBar, type OverridesProps, OverridesToolbar, PreviewPanel } from './overrides-controls'
import { contextParts, inBaseCurrency, priceUnder, targets } from './price-preview'
import { useShownRule } from './use-overrides-state'

/**
 * The search matches against `skus`, while the row displays the single `sku`.
 */
type Product = Row<'inventory_view'> & { skus: string }

export function ProductStats({ rules, choices, state }: Omit<OverridesProps, 'onEdit'>) {
  const shownRule = useShownRule(rules, choices, state)
  const { data, isLoading } = useQuery(pricingCatalogueQuery(useStoreId()))
  const total = data?.products.length
  const discountedCount = data?.products.filter(shownRule).length ?? 0
  // Without data the counts fall back to 0, and the dash keeps that from reading as a real zero.
  // With 40 products of which 12 have a rule, the cards show 40, 12 and 28.
  const figure = (count: number) => (data ? count.toLocaleString() : '—')
  return (
    <StatGrid className="lg:grid-cols-3">
      <StatCard loading={isLoading} label="Total Products" value={figure(total ?? 0)} detail="In catalog" />
      <StatCard
        loading={isLoading}
        label="Discounted"
        value={figure(discountedCount)}
        detail="Priced by a rule"
      />
      <StatCard
        loading={isLoading}
        label="At Base Price"
        value={figure((total ?? 0) - discountedCount)}
        detail="No rule applies"
      />
    </StatGrid>
  )
}

export function ProductOverridesTab(props: OverridesProps) {
  const { rules, choices, state, onEdit } = props
  const { list, context } = state
  const { baseCurrency, currencies } = choices
  const query = useQuery(pricingCatalogueQuery(useStoreId()))
  // Without this permission the list gets no selection and no row actions, so it is there to read
  // only.
  const mayChange = usePermissions().mayDo('change_pricing_rules')
  const { confirm, dialog } = useConfirmDialog()
  // Removing a discount makes the rule inactive and does not delete it, which is why the dialog
  // can promise that it can be switched on again. Invalidating the rules query brings the prices
  // up to date.
  const removeDiscount = useStoreMutation({
    mutationFn: (storeId, id: string) => PricingService.updateRule(storeId, { id, is_active: false }),
    invalidates: [['pricing', 'rules']],
    successToast: successToast('Discount removed'),
    errorToast: errorToast('Failed to update pricing rule'),
  })

  const shownRule = useShownRule(rules, choices, state)
  const { search, category, rule: ruleFilter } = list.filters
  // Undefined for the fixed filter words, and also for an id that is no longer among the rules. In
  // the latter case no product passes the filter.
  const chosenRule = rules.find(({ id }) => id === ruleFilter)
  // The discount filters ask which rule is shown for the product, but a single rule asks only
  // whether it targets the product. A product can therefore be listed under one rule while its row
  // shows the discount of another.
  const passesRuleFilter = (product: Product) => {
    if (ruleFilter === 'all') return true
    if (ruleFilter === 'with-discount') return shownRule(product)
    if (ruleFilter === 'no-discount') return !shownRule(product)
    return chosenRule && targets(chosenRule, product)
  }
  // All three tests must pass. A product without a category passes only while the category filter
  // is "all".
  const passes = (product: Product) =>
    matchesSearch([product.name, product.skus], search) &&
    (category === 'all' || category === product.category_id) &&
    passesRuleFilter(product)

  const viewCurrency = state.viewCurrency ?? baseCurrency
  // Takes an amount in the base currency. The result is labelled with the currency that
  // `convertPrice` reports, not the one asked for, so that number and currency belong together.
  const money = (amount: number) => {
    const { convertedPrice, toCurrency } = convertPrice(amount, baseCurrency, viewCurrency, currencies)
    return priceIn(toCurrency, convertedPrice)
  }
  // The order matters: a fixed amount is first brought to the base currency, then compared with
  // the price and sale price, and only the result is converted for display. With a price of 100, a
  // sale price of 80 and a rule giving 90, the cell shows 80. Without an exchange rate the rule
  // counts as absent in this sum.
  const finalPrice = (product: Product) => {
    const rule = shownRule(product)
    return (
      <span className={rule && 'font-medium text-success-ink'}>
        {money(priceUnder(product, rule && inBaseCurrency(rule, choices)))}
      </span>
    )
  }
  // The badge describes the rule as it is stored, without the conversion that the final price goes
  // through.
  const discount = (product: Product) => {
    const rule = shownRule(product)
    if (!rule) return '—'
    return (
      <span className="inline-flex gap-1">
        <PriorityBadge priority={rule.priority} />
        <Badge tone="success">{discountText(rule, String)}</Badge>
      </span>
    )
  }
  const askToRemove = async (rule: PricingRule, product: Product) => {
    // Counts over the whole catalogue and not the filtered rows, because switching the rule off
    // ends it for every product it targets. Without a loaded catalogue it assumes one product.
    const count = query.data?.products.filter((one) => targets(rule, one)).length ?? 1
    // Left empty for a single product, so that the message below falls back to naming just that
    // product.
    const scope =
      count > 1 ? `for all ${formatCount(count, 'product')} that it prices, not only for ${product.name}` : ''
    const isConfirmed = await confirm({
      title: `Switch "${rule.name}" off?`,
      message: `This rule ends ${scope || `for ${product.name}`}.`,
      confirmLabel: 'Switch off',
      tone: 'danger',
      undo: 'You can switch it on again under Pricing Rules.',
    })
    if (isConfirmed) removeDiscount.mutate(rule.id)
  }
  const actions = (product: Product) => {
    const ruleShown = shownRule(product)
    // Without a preview, a discount on more than this product leaves room for a price of its own.
    const isOwn =
      contextParts(context).length > 0 || (ruleShown?.priority === 1 && ruleShown.applies_to === 'product')
    // A rule picked in the filter comes first, whatever rule the row shows. Otherwise a shown
    // category rule of priority 3, with no preview on, leaves this undefined, and the button reads
    // "Set price" and opens the editor with the product alone. Removal works on `ruleShown`
    // instead, which can be a different rule.
    const rule = chosenRule ?? (isOwn ? ruleShown : undefined)
    return (
      <>
        <IconButton
          size="sm"
          label={rule ? 'Edit discount' : 'Set price'}
          icon={<Pencil />}
          onClick={() => onEdit({ rule, product })}
        />
        {ruleShown && (
          <IconButton
            size="sm"
            label="Remove discount"
            icon={<X />}
            disabled={removeDiscount.isPending}
            onClick={() => askToRemove(ruleShown, product)}
          />
        )}
      </>
    )
  }
  const sku = (product: Product) => product.sku && `SKU: ${product.sku}`

  return (
    <QueryState query={query} errorTitle="Failed to load products">
      {({ products, categories }) => {
        // Tests the unfiltered catalogue, so this message means that the store has no products.
        // When filters leave nothing, the list shows its own empty state and the toolbar stays, so
        // they can be changed.
        if (products.length === 0) {
          return (
            <EmptyState
              icon={<Package />}
              title="No products yet"
              description="Each product's price, and the rule behind it, appears here."
              action={<FirstProductLink />}
            />
          )
        }
        // Filtering comes before paging, and the pagination below gets the length of this same
        // list, so the page count fits the rows.
        const matches = products.filter(passes)
        return (
          <div ref={list.topRef} className="flex flex-col gap-3">
            <OverridesToolbar {...props} categories={categories} />
            {state.isPreviewOpen && <PreviewPanel {...props} />}
            {state.selected.size > 0 && <AssignmentBar {...props} />}
            <ResponsiveDataList<Product>
              label="Product prices"
              items={list.pageOf(matches)}
              rowKey={(product) => product.id}
              selected={mayChange ? state.selected : undefined}
              onSelectedChange={mayChange ? state.setSelected : undefined}
              primary={(product) => product.name}
              secondary={sku}
              trailing={finalPrice}
              actions={mayChange ? actions : undefined}
              empty={
                <ListEmptyState list={list} label="products" icon={<Package />} title="No products found" />
              }
              columns={[
                {
                  key: 'product',
                  header: 'Product',
                  mobile: 'hidden',
                  // Hidden on mobile, where `primary` and `secondary` show the name and SKU, just
                  // as `trailing` stands in for the final price column.
                  cell: (product) => (
                    <div className="flex items-center gap-3">
                      <ProductPicture url={product.image} />
                      <div className="min-w-0">
                        <p className="wrap-anywhere whitespace-normal font-medium">{product.name}</p>
                        <p className="text-ink-faint text-xs">{sku(product)}</p>
                      </div>
                    </div>
                  ),
                },
                {
                  key: 'category',
                  header: 'Category',
                  tablet: 'hidden',
                  cell: (product) => product.category_name ?? 'Uncategorized',
                },
                { key: 'base', header: 'Base Price', numeric: true, cell: (product) => money(product.price) },
                { key: 'discount', header: 'Discount', cell: discount },
                { key: 'final', header: 'Final Price', numeric: true, mobile: 'hidden', cell: finalPrice },
              ]}
            />
            <PaginationFooter label="products" {...list.pagination(matches.length)} />
            {dialog}
          </div>
        )
      }}
    </QueryState>
  )
}

/*
 * Lists the texts generated for imported products as editable cards, with progress and a retry
 * around them. State and actions come from `seoReview`: each card gets one set of texts and its
 * edit, and reports changes to `seoReview.edit`. While loading, progress replaces both the warning
 * and the list; afterwards the two can stand together.
 */
import { RotateCw } from 'lucide-react'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Progress } from '@/ui/progress'
import { firstEdit } from '../../assist/product-texts'
import { ProductTextsCard } from '../../assist/product-texts-card'
import { LongList } from '../../long-list'
import type { SeoReview } from '../use-seo-review'

/**
 * Wording for `ProductTextsCard`. The additions in brackets tell the merchant which values the AI
 * supplied.
 */
const LABELS = {
  accept: 'Apply',
  unnamed: 'Product',
  description: 'Description (generated)',
  brand: 'Brand (inferred)',
  subcategory: 'Subcategory (suggested)',
  noCategory: "This product has no resolved category, so the suggested subcategory won't be saved.",
}

/**
 * Edits are looked up by `productId`. A product without a stored edit starts from `firstEdit`, so
 * its card is filled before anyone has touched it.
 */
export function SeoReviewStep({ seoReview }: { seoReview: SeoReview }) {
  // The label names the total and the bar shows the share: with 3 of 12 done it speaks of 12
  // products while the bar stands at 3.
  const { loading, progress, warning, suggestions, edits } = seoReview.state
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <div>
        <h3 className="font-medium text-ink">AI Enhancement Suggestions</h3>
        <p className="text-pretty text-ink-soft text-sm">
          AI generated SEO metadata and filled in any missing details (description, brand, subcategory) for
          the products you just imported. Edit or reject any of them, then apply. Applied products are made
          visible online so the SEO is used. Fields tagged "verify" were inferred — double-check them.
        </p>
      </div>
      {loading && (
        <Progress
          label={
            progress ? `Enhancing ${formatCount(progress.total, 'product')} with AI…` : 'Enhancing with AI…'
          }
          value={progress?.done}
          max={progress?.total}
        />
      )}
      {!loading && warning && (
        <Notice
          tone="warning"
          action={
            <Button size="sm" icon={<RotateCw />} onClick={() => void seoReview.requestSeoSuggestions()}>
              Try again
            </Button>
          }
        >
          {warning}
        </Notice>
      )}
      {!loading && suggestions.length > 0 && (
        <LongList items={suggestions} label="Suggestions" rowHeight={320}>
          {(texts) => (
            <ProductTextsCard
              texts={texts}
              edit={edits.get(texts.productId) ?? firstEdit(texts)}
              labels={LABELS}
              onEdit={seoReview.edit}
            />
          )}
        </LongList>
      )}
    </div>
  )
}

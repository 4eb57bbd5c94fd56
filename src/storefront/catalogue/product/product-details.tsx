/*
 * Fills an accordion with a product's description, specifications, delivery terms and reviews. The
 * product's row is there from the start, while specifications and reviews come from queries of
 * their own and join when they arrive, so the other sections don't wait for them. Specifications
 * belong to the variant and reviews to the product, so another size of the same product needs new
 * specifications but keeps its reviews. If either read fails, its rows or its section are simply
 * absent.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreDate } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'
import { capitalizeWords } from '@/foundation/text/words'
import { sanitizeHtml } from '@/services/html-sanitiser'
import { StarRating } from '@/shared/reviews/star-rating'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { cn } from '@/ui/cn'
import { descriptionHtml, type MarketplaceProductViewRow } from '../product-row'
import { reviewsQuery, specificationsQuery } from '../product-service'
import { customFieldText } from './custom-field-text'

/**
 * Every section carries this same name, the reviews included, so a new one needs it too.
 */
const SECTIONS = 'product-details'

/** The line breaks between its blocks set them apart, as they do in plain text. */
const FORMATTED = cn(
  'wrap-anywhere whitespace-pre-line [&_:is(h1,h2,h3,h4)]:font-semibold [&_:is(h1,h2,h3,h4)]:text-ink',
  '[&_:is(ul,ol)]:pl-6 [&_a]:underline [&_blockquote]:border-line [&_blockquote]:border-l-4 [&_blockquote]:pl-4',
  '[&_ol]:list-decimal [&_ul]:list-disc [&_:is(td,th)]:border [&_:is(td,th)]:border-line [&_:is(td,th)]:p-2',
)

function Reviews({ productId }: { productId: string }) {
  const { data: reviews } = useQuery(reviewsQuery(productId))
  // Covers both missing data and a total of 0, so no empty section shows while the reviews load.
  // The heading gives `total` and not the length of `newest`, since the two need not agree. In
  // each review the title is optional, and a missing reviewer takes the dot before the date along.
  if (!reviews?.total) return null
  return (
    <AccordionItem name={SECTIONS}>
      <AccordionTrigger>Reviews ({reviews.total})</AccordionTrigger>
      <AccordionContent>
        <p className="mb-4 font-medium text-ink">{reviews.average_rating} out of 5 stars</p>
        <ul className="space-y-4">
          {reviews.newest.map(({ id, rating, title, body, reviewer, created_at }) => (
            <li key={id} className="wrap-anywhere">
              <StarRating rating={rating} />
              {title && <p className="font-medium text-ink">{title}</p>}
              <p className="whitespace-pre-line">{body}</p>
              <p className="text-ink-faint text-xs">
                {[reviewer, formatStoreDate(created_at)].filter(Boolean).join(' · ')}
              </p>
            </li>
          ))}
        </ul>
      </AccordionContent>
    </AccordionItem>
  )
}

export function ProductDetails({ product }: { product: MarketplaceProductViewRow }) {
  const { data: specifications } = useQuery(specificationsQuery(product.variant_id))
  // This string is put into the page as raw HTML below, so whatever merchants wrote has to pass
  // `sanitizeHtml` here first. The fallback is chosen after that, so it also stands in for a
  // description of which nothing is left.
  const description = sanitizeHtml(descriptionHtml(product)) || 'No detailed description available.'
  // Fixed rows come first, then the sheet's values, then the custom fields. Until the
  // specifications arrive, `?? []` leaves just the fixed rows. The ids become React keys, so a
  // fixed row's id must not equal that of a field.
  const rows = [
    { id: 'brand', label: 'Brand', value: product.product_brand || 'N/A' },
    { id: 'sku', label: 'SKU', value: product.sku },
    { id: 'condition', label: 'Condition', value: product.condition },
    ...(specifications?.sheet_values ?? []).map(({ id, field_name, value }) => ({
      id,
      label: capitalizeWords(field_name),
      value,
    })),
    ...(specifications?.custom_fields ?? []).map((field) => ({
      id: field.id,
      label: field.field_label,
      value: customFieldText(field),
    })),
  ]
  // Returns are mentioned only where the product accepts them, and the period only where the
  // number of days is neither missing nor 0. `Reviews` is a component of its own, so the arrival
  // of its data renders that section alone again.
  return (
    <Accordion className="border-line-soft border-y [&_summary]:py-4">
      <AccordionItem name={SECTIONS}>
        <AccordionTrigger>Description</AccordionTrigger>
        <AccordionContent>
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised against an allow-list. */}
          <div className={FORMATTED} dangerouslySetInnerHTML={{ __html: description }} />
        </AccordionContent>
      </AccordionItem>
      <AccordionItem name={SECTIONS}>
        <AccordionTrigger>Specifications</AccordionTrigger>
        <AccordionContent>
          <dl className="space-y-2">
            {rows.map(({ id, label, value }) => (
              <div key={id} className="grid grid-cols-2 gap-4">
                <dt className="wrap-anywhere text-ink-faint">{label}</dt>
                <dd className="wrap-anywhere whitespace-pre-line text-ink">{value}</dd>
              </div>
            ))}
          </dl>
        </AccordionContent>
      </AccordionItem>
      <AccordionItem name={SECTIONS}>
        <AccordionTrigger>Shipping & Delivery</AccordionTrigger>
        <AccordionContent>
          <p className="font-medium text-ink">Standard Delivery</p>
          <p>
            Estimated delivery 2-5 business days. Shipping costs calculated at checkout based on your
            location.
          </p>
          {product.store_location && <p className="mt-2">Ships from {product.store_location}</p>}
          {product.accepts_returns && (
            <p className="mt-2">
              {product.returns_window_days
                ? `Returns are accepted within ${formatCount(product.returns_window_days, 'day')} of delivery.`
                : 'Returns are accepted.'}
            </p>
          )}
        </AccordionContent>
      </AccordionItem>
      <Reviews productId={product.product_id} />
    </Accordion>
  )
}

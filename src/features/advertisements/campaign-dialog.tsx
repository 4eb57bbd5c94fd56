/*
 * Collects a new ad campaign in a form dialog and sends it to the store's backend through
 * createAdCampaign. One zod schema backs the form: the dialog's fields fill it, the submit handler
 * turns its blanks into absent values, and the mutation then invalidates the ads queries and
 * closes the dialog. Products are picked through a search that runs on the server, so the form
 * value holds id and name pairs and does not depend on what the latest search returned.
 */
import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { productSearchQuery } from '@/services/products/product-search'
import { ControlField, NumberField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { IconButton } from '@/ui/icon-button'
import { SearchableSelect } from '@/ui/searchable-select'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { createAdCampaign } from './ads-service'

const schema = z.object({
  name: z.string().trim(),
  headline: z.string().trim(),
  imageUrl: z
    .string()
    .trim()
    .regex(/^(https?:\/\/.+)?$/, 'Enter an address that begins with https://'),
  cap: z.number().nullable(),
  products: z.array(z.object({ value: z.string(), label: z.string() })),
})
type Picked = z.output<typeof schema>['products']

/** The server searches, so a catalogue of any size will do; what is picked keeps its name. */
function PromotedProducts({
  value,
  onValueChange,
}: {
  value: Picked
  onValueChange: (picked: Picked) => void
}) {
  const [searchText, setSearchText] = useState('')
  // The debounced text goes into the query, so typing does not start a search at each keystroke.
  // Just the one page from 0 to 49 is requested, so a product beyond it is reached by narrowing
  // the search.
  const page = { filters: { search: useDebouncedValue(searchText) }, sort: null, from: 0, to: 49 }
  const query = useQuery(
    productSearchQuery(useStoreId(), page, { onlineOnly: false, first: [], bySku: false }),
  )
  // A product without a name is listed under the first eight characters of its id, so that its
  // option is not blank.
  const matches = (query.data?.rows ?? []).map(({ id, name }) => ({
    value: id,
    label: name || id.slice(0, 8),
  }))
  // Picked products come before the matches because a new search can drop them from the result.
  // The select hands back bare ids, and each is looked up here: without the picked entries,
  // choosing a second product after another search would lose the first. A product in both lists
  // is harmless, as find takes the picked entry. An id found in neither is left out.
  const options = [...value, ...matches]
  const noMatch = query.isError ? 'Failed to load products' : 'No products found.'
  return (
    <>
      {value.length > 0 && (
        <ul className="flex flex-wrap gap-1.5">
          {value.map((product) => (
            <li key={product.value} className="flex items-center rounded-lg bg-ink/6 pl-2.5 text-sm">
              {product.label}
              <IconButton
                label="Remove"
                size="sm"
                icon={<X />}
                onClick={() => onValueChange(value.filter((one) => one !== product))}
              />
            </li>
          ))}
        </ul>
      )}
      <SearchableSelect
        multiple
        options={matches}
        values={value.map((product) => product.value)}
        onValuesChange={(ids) =>
          onValueChange(ids.flatMap((id) => options.find((one) => one.value === id) ?? []))
        }
        onSearch={setSearchText}
        loading={query.isPending}
        placeholder={query.isPending ? 'Loading products…' : 'Select products…'}
        searchPlaceholder="Search your products…"
        emptyText={query.isPending ? 'Loading products…' : noMatch}
      />
    </>
  )
}

export function CampaignDialog({ onClose }: { onClose: () => void }) {
  // newId is passed as an initializer, so it runs once for each opened dialog. Submitting again
  // after a failure therefore sends the same id, while reopening the dialog makes a new one.
  const [id] = useState(newId)
  const create = useStoreMutation({
    mutationFn: createAdCampaign,
    invalidates: [['ads']],
    successToast: 'Campaign created',
    errorToast: 'Could not create campaign',
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { name: '', headline: '', imageUrl: '', cap: null, products: [] },
    // Empty optional texts are sent as undefined and an empty selection as null rather than as an
    // empty list. The cap goes through as it is, so null stays null and 0 stays 0.
    onSubmit: ({ name, headline, imageUrl, cap, products }) =>
      create.mutateAsync({
        id,
        name,
        creative: { headline: headline || undefined, image_url: imageUrl || undefined },
        promoted_product_ids: products.length > 0 ? products.map((product) => product.value) : null,
        total_budget: cap,
      }),
  })
  return (
    <FormDialog
      form={form}
      title="New campaign"
      submitLabel="Create campaign"
      pendingLabel="Saving…"
      submitDisabled={!form.watch('name').trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="Campaign name"
        placeholder="Summer sale spotlight"
        hint="For your reference only — shoppers don’t see this."
      />
      <TextField
        form={form}
        name="headline"
        label="Headline (optional)"
        placeholder="Up to 30% off this week"
      />
      <TextField
        form={form}
        name="imageUrl"
        type="url"
        label="Image URL (optional)"
        placeholder="https://…/banner.jpg"
      />
      <NumberField
        form={form}
        name="cap"
        label="Overall budget cap (optional)"
        min={0}
        digits={2}
        step={0.01}
        placeholder="No cap"
        hint="A ceiling across everything this campaign spends. You still pay per booking."
      />
      <ControlField
        form={form}
        name="products"
        label="Products to promote"
        hint="Pick the products you want featured in this sponsored placement."
      >
        {(control) => <PromotedProducts {...control} />}
      </ControlField>
    </FormDialog>
  )
}

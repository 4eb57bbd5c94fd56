/*
 * Builds the dialog for a new or existing promotion and keeps its calculated figures current
 * during editing. The watched values give the ids of the listed products, a query loads those, and
 * derivedFigures makes a value and a minimum of both, which an effect writes back into the form.
 * Bundle and BOGO promotions show these two fields read-only, while the other types have them
 * typed. Submitting is held back while prices load, and beforeSubmit waits for the banner uploads.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { COUNTRY_CODE_OPTIONS, formatCountryCodes } from '@/foundation/locale/countries'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { Promotion } from '@/services/marketing/promotions-service'
import { MoneyField, MultiSelectField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { listedProductsQuery } from '../marketing-service'
import { BannerField, DateRangeFields, TimeRestrictionFields } from '../offer-fields'
import { type OfferValues, STATUS_OPTIONS } from '../offer-form'
import { ProductEntries } from './product-entries'
import {
  derivedFigures,
  discountLabel,
  type ListedProduct,
  listedEntries,
  PROMOTION_TYPES,
  type PromotionFormData,
  promotionSchema,
  promotionValues,
} from './promotion-form'

/** The types whose figures come from their products. */
const CALCULATED = {
  bundle: {
    lists: ['bundleProducts'],
    note: 'Configure bundle products with special pricing. A product’s bundle price is for its whole quantity, not for each, and stays when its shelf price changes: change it here, too. Of two bundles with the same product, a sale gets the one that saves more: sell the other in a sale of its own. Every size of a product counts, and saves what its default size does: for an offer on one size, make that a product of its own. The value and minimum purchase will be auto-calculated.',
    value: 'Will be calculated from bundle products',
    minimum: 'Will be calculated from bundle price',
  },
  bogo: {
    lists: ['bogoRequiredProducts', 'bogoFreeProducts'],
    note: 'Configure BOGO deals. The value and minimum purchase will be auto-calculated based on your selections. The till gives the free products once a sale, however many are bought, and only on top of the same product in the cart, which is paid for. They come in the size that is in the cart: beside a pack of six, another pack is free. For a free mug with a teapot, choose Bundle Deal, add both, and enter 0 as the price of the mug. Where customers bring all pieces to the till and each is scanned, choose it too: for two at the price of one, enter the price of one for 2 of the product, for three at the price of two that of two for 3. Other sizes save what the default size does.',
    value: 'Will be calculated from free products',
    minimum: 'Will be calculated from required products',
  },
} as const

interface PromotionFormModalProps {
  /**
   * Null for a new promotion, which then starts from the defaults of promotionValues.
   */
  promotion: Promotion | null
  /**
   * Gets form values rather than columns: prices and amounts are still text as typed.
   */
  onSubmit: (values: PromotionFormData) => Promise<unknown>
  onClose: () => void
}

export function PromotionFormModal({ promotion, onSubmit, onClose }: PromotionFormModalProps) {
  const { formatPrice } = useCurrency()
  // One array for the life of the dialog, handed to both banner fields and to beforeSubmit. It is
  // kept in state without a setter because it is changed in place: a new promise needs no render,
  // but the array must stay the same object.
  const [uploads] = useState<Promise<unknown>[]>([])
  const form = useZodForm({
    schema: promotionSchema(promotion?.start_date),
    defaultValues: promotionValues(promotion, useStoreTimezone()),
    // Reads the array at the time of submitting, so uploads begun after the last render count too.
    // With none it resolves at once, and one that rejects makes the whole wait reject.
    beforeSubmit: () => Promise.all(uploads),
    onSubmit,
  })
  // The same form, typed by the fields it shares with campaigns, for the date, time and banner
  // fields.
  const offerForm = formPart<OfferValues>(form)
  const marked = useMarkedNumber({})
  // Watches every field, so each edit renders the dialog again and brings the figures, the notes
  // and the banner's discount label up to date.
  const values = form.watch()
  // Empty for the types with a typed value. In a BOGO deal the same product can be both required
  // and free, and its id is then here twice.
  const productIds = listedEntries(values).map(({ productId }) => productId)
  // A changed list of ids is a new query. Keeping the previous data lets the rows already listed
  // hold on to their names and prices while an added product loads.
  const productsQuery = useQuery({
    ...listedProductsQuery(useStoreId(), productIds),
    placeholderData: keepPreviousData,
  })
  const products = productsQuery.data ?? new Map<string, ListedProduct>()
  // Kept data belongs to the earlier ids, so it counts as loading here. Without listed products
  // there is nothing to wait for, whatever state the query is in. A failed query is no longer
  // pending, so the form can be sent with the figures it has.
  const isPricing = productIds.length > 0 && (productsQuery.isPending || productsQuery.isPlaceholderData)

  // Written into the form, where the figures stay when the type is changed.
  const { value, minPurchase } = derivedFigures(values, products, formatPrice) ?? {}
  const { setValue, clearErrors } = form
  // The figures are strings, so the effect runs again only when their text changes, though
  // derivedFigures returns a new object at each render. Undefined means there is nothing to
  // derive, and the fields keep what they hold. Products worth 30 sold as a bundle for 24 give a
  // saving of 6 in the value and "24" as the minimum. The errors go too, since they were about the
  // figures just replaced.
  useEffect(() => {
    if (value === undefined || minPurchase === undefined) return
    setValue('value', value)
    setValue('minPurchase', minPurchase)
    clearErrors(['value', 'minPurchase'])
  }, [value, minPurchase, setValue, clearErrors])

  // Null for the types whose value is typed, which makes the two fields editable and the value
  // required. The comparison also narrows the type, a plain string in the schema, to a key of
  // CALCULATED.
  const calculatedField = values.type === 'bundle' || values.type === 'bogo' ? CALCULATED[values.type] : null
  const suffix = calculatedField ? ' (Auto-calculated)' : ''

  // Changing the type only swaps the product lists on show; the entries of the others stay in the
  // form. If the products fail to load, derivedFigures gives null for a list with unknown
  // products, so the earlier figures remain until a retry succeeds. An empty choice of countries
  // means everywhere, not nowhere.
  return (
    <FormDialog
      form={form}
      title={promotion ? 'Edit Promotion' : 'New Promotion'}
      submitLabel={promotion ? 'Update Promotion' : 'Create Promotion'}
      sentByButton={!promotion}
      submitDisabled={isPricing}
      onClose={onClose}
    >
      <TextField
        form={form}
        required
        name="name"
        label="Promotion Name"
        placeholder="Enter promotion name"
        hint="Not a secret code: the till gives the offer to every customer whose cart qualifies, unless the cashier unticks it."
      />
      <SelectField form={form} name="type" label="Promotion Type" options={PROMOTION_TYPES} />
      {calculatedField?.lists.map((name) => (
        <ProductEntries key={name} form={form} name={name} products={products} isLoading={isPricing} />
      ))}
      {productsQuery.isError && (
        <Notice
          tone="danger"
          action={
            <Button size="sm" busy={productsQuery.isFetching} onClick={() => productsQuery.refetch()}>
              Try again
            </Button>
          }
        >
          The products could not be loaded, so the value and minimum purchase stay as they are.
        </Notice>
      )}
      {calculatedField && <p className="text-ink-faint text-xs">{calculatedField.note}</p>}
      <TextField
        form={form}
        required={calculatedField === null}
        name="value"
        label={`Value${suffix}`}
        readOnly={calculatedField !== null}
        placeholder={calculatedField?.value ?? 'e.g., 15% or 500'}
        hint={
          calculatedField === null &&
          'Comes off the whole cart, whatever is in it. To lower the price of one product only, choose Bundle Deal with that product alone.'
        }
        {...marked}
      />
      <MoneyField
        form={form}
        name="minPurchase"
        label={`Minimum Purchase${suffix}`}
        readOnly={calculatedField !== null}
        placeholder={calculatedField?.minimum ?? 'Enter minimum purchase amount'}
      />
      <DateRangeFields form={offerForm} savedStartDate={promotion?.start_date} />
      <MultiSelectField
        form={form}
        name="targetCountries"
        label="Where this offer applies"
        placeholder="Everywhere"
        options={COUNTRY_CODE_OPTIONS}
        hint={`${
          values.targetCountries.length > 0
            ? `Only shoppers in ${formatCountryCodes(values.targetCountries)} will get this offer. Where a shopper's country cannot be determined, it is not applied.`
            : 'Everywhere. Choose countries to limit the offer to shoppers in those markets.'
        } The offer applies at the till: the built-in storefront gives no promotions.`}
      />
      <TimeRestrictionFields form={offerForm} noun="Promotion" />
      <TextareaField
        form={form}
        name="conditions"
        label="Conditions"
        rows={3}
        placeholder="Enter terms and conditions"
        hint="A note for your team: the till gives the offer whatever is written here."
      />
      <BannerField
        form={offerForm}
        noun="Promotion"
        slot="image"
        uploads={uploads}
        discountLabel={discountLabel(values)}
      />
      <BannerField form={offerForm} noun="Promotion" slot="imageMobile" uploads={uploads} />
      <SelectField form={form} name="status" label="Status" options={STATUS_OPTIONS} />
    </FormDialog>
  )
}

/*
 * Takes a new in-store return through two steps on one page: choosing a sale, then filling in the
 * details. The chosen sale decides which step is shown, and going back just clears it. Form and
 * search text are held here, above both steps, so neither is lost on the way. Submitting turns the
 * form's lines into the service's input and leads to the list of returns on success.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { BACK_LINK, PageHeader } from '@/ui/page-header'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { createReturn, type ReturnableSaleItem, type SaleToReturn } from '../new-return-service'
import { ReturnsOffNotice } from '../returns-off-notice'
import { returnSettingsQuery } from '../returns-service'
import { ReturnDetailsForm } from './return-details-form'
import { isComingBack, returnSchema, usualCondition } from './return-form'
import { SalePicker } from './sale-picker'

export default function NewInStoreReturnPage() {
  const navigate = useNavigate()
  const { data: settings } = useQuery(returnSettingsQuery(useStoreId()))
  const [search, setSearch] = useState('')
  // Sale and key are set together, so a second attempt after a failed submit sends the same key,
  // and a newly chosen sale never carries the old one.
  const [chosenSale, setChosenSale] = useState<{ sale: SaleToReturn; idempotencyKey: string } | null>(null)
  const create = useStoreMutation({
    mutationFn: createReturn,
    invalidates: [['returns']],
    successToast: {
      variant: 'success',
      title: 'Return recorded',
      description: 'It is now pending — approve and process it from the Returns list.',
    },
    errorToast: 'Could not create return',
  })
  // It outlives the choice of a sale, so that type, reason and notes are kept when another is chosen.
  const form = useZodForm({
    schema: returnSchema,
    defaultValues: {
      return_type: 'full_refund',
      reason_code: '',
      reason_description: '',
      notes: '',
      items: [],
    },
    // Lines that aren't coming back are dropped. The full `sold` record serves the form alone, so
    // it is replaced by its id. The promise is returned, so the form can wait for the outcome.
    onSubmit: ({ items, ...details }) =>
      chosenSale &&
      create.mutateAsync(
        {
          ...details,
          idempotency_key: chosenSale.idempotencyKey,
          original_sale_id: chosenSale.sale.id,
          items: items
            .filter(isComingBack)
            .map(({ sold, ...line }) => ({ ...line, original_sale_item_id: sold.id })),
        },
        { onSuccess: () => navigate('/returns') },
      ),
  })
  useLeaveGuard(form.formState.isDirty)
  useUnsavedChangesGuard(form.formState.isDirty)
  // Replaces all lines of a sale chosen before. The reason may already be filled in from then, so
  // the condition starts from it. One unit is proposed per line: with 3 returnable it is 1, with 0
  // it is 0.
  const choose = (sale: SaleToReturn, items: ReturnableSaleItem[]) => {
    const condition = usualCondition(form.getValues('reason_code'))
    form.setValue(
      'items',
      items.map((sold) => ({
        sold,
        quantity_returned: Math.min(1, sold.returnable_quantity),
        condition,
        media: [],
        unit_codes: [],
      })),
    )
    // The form already holds the lines at this point, so the details never render with those of
    // another sale.
    setChosenSale({ sale, idempotencyKey: newId() })
  }

  // The notice needs a definite false. While the settings load, or if they can't be read, the
  // picker is shown. A sale already chosen comes first, so settings that arrive late don't take
  // the form away.
  return (
    <div className="flex max-w-4xl flex-col gap-4">
      <PageHeader
        title="New in-store return"
        description={
          chosenSale
            ? 'Pick the items, reason and condition, then create the return.'
            : 'Choose the original in-store sale this return is for.'
        }
        back={
          chosenSale ? (
            <button type="button" className={BACK_LINK} onClick={() => setChosenSale(null)}>
              <ArrowLeft aria-hidden="true" />
              Back to sale selection
            </button>
          ) : (
            <Link to="/returns" className={BACK_LINK}>
              <ArrowLeft aria-hidden="true" />
              Back to Returns
            </Link>
          )
        }
      />
      {chosenSale ? (
        <ReturnDetailsForm form={form} sale={chosenSale.sale} onCancel={() => navigate('/returns')} />
      ) : settings?.isEnabled === false ? (
        // Nothing could be recorded, which is better said before the work than after it.
        <ReturnsOffNotice />
      ) : (
        <SalePicker search={search} onSearch={setSearch} onChoose={choose} />
      )}
    </div>
  )
}

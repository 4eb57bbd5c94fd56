/*
 * Lists the store's payment methods for invoices and lets the user add, edit, reorder, switch and
 * delete them. The list comes straight from the query and no copy is kept: each change is a
 * mutation that invalidates the query, and the refetched list then shows the result. The only
 * local state is which method the form is open for. Deleting asks for confirmation first.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowDown, ArrowUp, CreditCard, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  deletePaymentMethod,
  type InvoicePaymentMethod,
  orderPaymentMethods,
  paymentMethodsQuery,
  updatePaymentMethod,
} from '@/services/receivables/invoice-payment-methods'
import { templateOf } from '@/services/receivables/payment-method-templates'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { PaymentMethodForm } from './payment-method-form'

const PREVIEW_LENGTH = 150
/**
 * Shared by the three mutations below. The key has to match that of paymentMethodsQuery, or the
 * list would go on showing the old state after a change.
 */
const WRITE = { invalidates: [['invoice-payment-methods']], errorToast: 'Error' }

/**
 * A text of exactly 150 characters is shown whole; one of 151 is cut to 150 and gets three dots.
 */
const preview = (text: string) =>
  text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH)}...` : text

export function InvoicePaymentInstructionsManager() {
  const query = useQuery(paymentMethodsQuery(useStoreId()))
  const methods = query.data ?? []
  // Has three states: null keeps the form closed, an empty object opens it for a new method, and
  // an object with a method opens it to edit that one.
  const [editing, setEditing] = useState<{ method?: InvoicePaymentMethod } | null>(null)
  const { confirm, dialog } = useConfirmDialog()

  const order = useStoreMutation({ ...WRITE, mutationFn: orderPaymentMethods })
  const remove = useStoreMutation({
    ...WRITE,
    mutationFn: deletePaymentMethod,
    successToast: 'Payment method deleted',
  })
  const toggle = useStoreMutation({
    ...WRITE,
    // Takes the whole method as it was rendered and writes the opposite of its is_active. The
    // row's switch finds out whether it is busy by comparing the id of the pending input with its
    // own.
    mutationFn: (storeId, { id, is_active }: InvoicePaymentMethod) =>
      updatePaymentMethod(storeId, id, { is_active: !is_active }),
  })

  // The target is an index in the list without the moved id, which is why the id is taken out
  // before it is put back. From A, B, C, moving A down calls for index 1: B, C remains and becomes
  // B, A, C. Moving C up also asks for 1 and gives A, C, B.
  const move = (id: string, to: number) => {
    const ids = methods.map((method) => method.id).filter((other) => other !== id)
    ids.splice(to, 0, id)
    // A move made while another is being saved is dropped. Its order would be worked out from a
    // list that doesn't have the first move yet, and saving it would undo that one.
    if (!order.isPending) order.mutate(ids)
  }
  // Waits for the answer of the dialog rendered at the end of the card, and a refusal leaves
  // everything as it is.
  const askToDelete = async (id: string) => {
    const message = 'Invoices no longer show it.'
    if (
      await confirm({
        title: 'Delete payment method',
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    ) {
      remove.mutate(id)
    }
  }

  // Adding from the header waits for the query, because a new method's display order is worked out
  // from the loaded list: one more than that of the last entry, so 6 after a 5, and 1 when the
  // list is empty. An edited method keeps its own. This relies on the query returning the methods
  // in display order. The arrows are disabled at the two ends, so move gets no index outside the
  // list.
  return (
    <Card
      title="Invoice Payment Instructions"
      description="Choose from templates and customize with your details"
      actions={
        <Button icon={<Plus />} disabled={!query.data} onClick={() => setEditing({})}>
          Add Payment Method
        </Button>
      }
    >
      <QueryState
        query={query}
        empty={
          <EmptyState
            icon={<CreditCard />}
            title="No payment methods configured yet"
            action={<Button onClick={() => setEditing({})}>Add Your First Payment Method</Button>}
          />
        }
      >
        {() => (
          <ul className="divide-y divide-line-soft">
            {methods.map((method, index) => (
              <li key={method.id} className="flex items-start gap-3 py-3 max-sm:flex-col">
                <div className={cn('min-w-0 max-w-full flex-1', !method.is_active && 'text-ink-faint')}>
                  <p className="flex flex-wrap items-center gap-2 font-medium">
                    {method.method_name}
                    <Badge>{templateOf(method.method_type)?.name ?? method.method_type}</Badge>
                  </p>
                  <p className="mt-1 whitespace-pre-line break-words text-ink-faint text-xs">
                    {preview(method.instructions)}
                  </p>
                </div>
                <div className="flex items-center gap-1">
                  <ToggleSwitch
                    aria-label={`Show ${method.method_name} on invoices`}
                    checked={method.is_active}
                    busy={toggle.pendingInput?.id === method.id}
                    onCheckedChange={() => toggle.mutate(method)}
                  />
                  <span className="w-14 pl-1 text-ink-soft text-xs">
                    {method.is_active ? 'Active' : 'Inactive'}
                  </span>
                  <IconButton
                    label="Move up"
                    icon={<ArrowUp />}
                    disabled={index === 0}
                    onClick={() => move(method.id, index - 1)}
                  />
                  <IconButton
                    label="Move down"
                    icon={<ArrowDown />}
                    disabled={index === methods.length - 1}
                    onClick={() => move(method.id, index + 1)}
                  />
                  <IconButton label="Edit" icon={<Pencil />} onClick={() => setEditing({ method })} />
                  <IconButton
                    label="Delete"
                    icon={<Trash2 />}
                    busy={remove.pendingInput === method.id}
                    onClick={() => askToDelete(method.id)}
                  />
                </div>
              </li>
            ))}
          </ul>
        )}
      </QueryState>
      {editing && (
        <PaymentMethodForm
          method={editing.method}
          displayOrder={editing.method?.display_order ?? (methods.at(-1)?.display_order ?? 0) + 1}
          onClose={() => setEditing(null)}
        />
      )}
      {dialog}
    </Card>
  )
}

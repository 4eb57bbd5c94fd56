/*
 * Shows an invoice's details and lets the user generate its PDF, or a payment receipt once it is
 * paid. The ticked payment methods go from the dialog into downloadInvoice, whose result returns
 * through the mutation's data: its file feeds the email form, its link the success notice. A file
 * must therefore be generated in this dialog before it can be mailed. Invoice and receipt are
 * separate mutations that block each other's button while one runs, and their errors appear in the
 * dialog instead of in toasts.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, Mail, Printer } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { getErrorMessage, isNetworkError } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError } from '@/foundation/backend/edge-functions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { sendInvoiceEmail, uploadInvoicePdf } from '@/services/receivables/invoice-delivery'
import { paymentMethodsQuery } from '@/services/receivables/invoice-payment-methods'
import type { Collection } from '@/services/receivables/receivables-service'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { emailAddress } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { DetailList } from '@/ui/detail-list'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { CollectionStatusBadge } from '../collection-status-badge'
import { downloadInvoice, downloadPaymentReceipt } from './invoice-files'

/**
 * The collection passed in is a snapshot for display. Both downloads read the record again by its
 * id, so the document may show newer figures than the dialog does.
 */
export function GenerateInvoiceModal({
  collection,
  onClose,
}: {
  collection: Collection
  onClose: () => void
}) {
  const { currency, formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const query = useQuery(paymentMethodsQuery(useStoreId()))
  // Holds the ids that were switched off, not those switched on. Every active method thus starts
  // ticked without an effect to copy the loaded list into state, and one that arrives with a later
  // refetch is ticked too.
  const [untickedMethods, setUntickedMethods] = useState<string[]>([])
  // The store id is not in the variables: useStoreMutation hands it to downloadInvoice as the
  // first argument. The collections queries are invalidated afterwards, and the toast is off
  // because the error is shown as a notice in the dialog.
  const invoice = useStoreMutation({
    mutationFn: downloadInvoice,
    invalidates: [['collections']],
    errorToast: false,
  })
  // Has no queries to invalidate, since downloadPaymentReceipt only reads records and saves a
  // file.
  const receipt = useStoreMutation({ mutationFn: downloadPaymentReceipt, errorToast: false })

  // While the query is loading or has failed this is an empty list, just as when nothing is
  // active. The Generate button therefore looks at query.data as well, to tell "not known yet"
  // from "none".
  const methods = query.data?.filter((method) => method.is_active) ?? []
  // Either sign is enough, so a record with status 'paid' counts as paid here whatever its
  // balance. The receipt is stricter: downloadPaymentReceipt refuses when the freshly read balance
  // is above zero.
  const isPaid = collection.balance === 0 || collection.status === 'paid'
  // A paid invoice carries no payment instructions. Otherwise the ticked ones are what remains:
  // with active methods A, B and C and B unticked, A and C are sent, in the order of the query.
  const chosenMethods = isPaid ? [] : methods.filter(({ id }) => !untickedMethods.includes(id))
  // Blocks generating only when there was something to choose and all of it was unticked. With no
  // active method at all this stays false, so a store that has configured none can still produce
  // an invoice.
  const lacksMethod = !isPaid && methods.length > 0 && chosenMethods.length === 0
  const request = { collectionId: collection.id, currency }

  // For an unpaid invoice the Generate button waits until the payment methods have loaded, or a
  // quick click would produce a PDF without them. A paid one needs no methods and doesn't wait.
  // The receipt button closes the dialog on success, whereas generating an invoice leaves it open,
  // because the link and the email form appear only then. The address offered there comes from the
  // fresh read once there is one, and from the passed collection before that.
  return (
    <Dialog
      title={isPaid ? 'Generate Invoice or Receipt' : 'Generate Invoice'}
      onClose={onClose}
      bodyClassName="flex flex-col gap-5"
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button
            variant="primary"
            icon={<Download />}
            busy={invoice.isPending}
            disabled={!(isPaid || query.data) || lacksMethod || receipt.isPending}
            title={lacksMethod ? 'Select at least one payment method' : undefined}
            onClick={() => invoice.mutate({ ...request, paymentMethods: chosenMethods })}
          >
            {invoice.isPending ? 'Generating...' : 'Generate & Download'}
          </Button>
        </>
      }
    >
      <section className="flex flex-col gap-2">
        <h3 className="font-medium">Invoice Details</h3>
        <DetailList
          items={[
            { label: 'Reference:', value: collection.reference_number || 'N/A' },
            {
              label: 'Amount Due:',
              value: (
                <span
                  className={cn('font-medium tabular-nums', isPaid ? 'text-success-ink' : 'text-warning-ink')}
                >
                  {formatPrice(collection.balance)}
                </span>
              ),
            },
            { label: 'Due Date:', value: formatStoreDate(collection.due_date) },
            { label: 'Status:', value: <CollectionStatusBadge status={collection.status} /> },
          ]}
        />
      </section>

      {isPaid && (
        <Notice tone="success" title="Payment Completed">
          <p>This invoice has been fully paid. You can print a receipt instead of generating an invoice.</p>
          <Button
            className="mt-2"
            icon={<Printer />}
            busy={receipt.isPending}
            disabled={invoice.isPending}
            onClick={() => receipt.mutate({ ...request, timeZone }, { onSuccess: onClose })}
          >
            {receipt.isPending ? 'Generating Receipt...' : 'Print Payment Receipt'}
          </Button>
        </Notice>
      )}

      {!isPaid && (
        <section className="flex flex-col gap-2">
          <div className="flex items-baseline justify-between gap-4">
            <h3 className="font-medium">Payment Instructions</h3>
            {methods.length > 0 && (
              <span className="text-ink-faint text-xs">{`${chosenMethods.length} of ${methods.length} selected`}</span>
            )}
          </div>
          <QueryState
            query={query}
            loading={<Skeleton className="h-12" />}
            isEmpty={methods.length === 0}
            empty={
              <Notice tone="warning">
                No payment methods configured. Go to <strong>Invoice settings → Payment Instructions</strong>{' '}
                to add payment methods.
              </Notice>
            }
          >
            {() => (
              <>
                <p className="text-ink-soft">Select which payment methods to include in this invoice:</p>
                {methods.map(({ id, method_name, method_type }) => (
                  <div key={id} className="flex items-center justify-between gap-4">
                    <Checkbox
                      label={method_name}
                      checked={!untickedMethods.includes(id)}
                      onCheckedChange={(on) =>
                        setUntickedMethods(
                          on ? untickedMethods.filter((one) => one !== id) : [...untickedMethods, id],
                        )
                      }
                    />
                    <Badge className="capitalize">{method_type.replace('_', ' ')}</Badge>
                  </div>
                ))}
              </>
            )}
          </QueryState>
        </section>
      )}

      {invoice.error && (
        <Notice tone="danger">{getErrorMessage(invoice.error, 'Failed to generate invoice')}</Notice>
      )}
      {receipt.error && (
        <Notice tone="danger">{getErrorMessage(receipt.error, 'Failed to generate receipt')}</Notice>
      )}
      {invoice.data && (
        <Notice tone="success" title="Invoice generated and downloaded successfully!">
          {invoice.data.methodCount > 0 && (
            <p>{`${formatCount(invoice.data.methodCount, 'payment method')} included in invoice`}</p>
          )}
          {invoice.data.url && (
            <a
              href={invoice.data.url}
              target="_blank"
              rel="noreferrer"
              className="focus-ring font-medium underline"
            >
              View PDF
            </a>
          )}
        </Notice>
      )}
      <SendInvoiceForm
        collectionId={collection.id}
        customerEmail={(invoice.data ?? collection).customer_email}
        file={invoice.data?.file}
      />
    </Dialog>
  )
}

const recipientSchema = z.object({ email: emailAddress('Enter a valid email address') })

/** A refusal has a code and gives its reason; a lost connection has only the transport's jargon. */
const sendFailure = (error: Error) =>
  (isNetworkError(error) && 'No answer from the server. The email may have been sent all the same.') ||
  (error instanceof EdgeFunctionError && error.code && error.rawMessage) ||
  error.message ||
  'Failed to send invoice. Please check your email configuration.'

/**
 * The file is undefined until an invoice has been generated, and the email is null when the
 * customer has none on record.
 */
interface SendInvoiceFormProps {
  collectionId: string
  customerEmail: string | null
  file: File | undefined
}

/** Hidden until there is a file, but mounted throughout, so that generating again keeps a typed address. */
function SendInvoiceForm({ collectionId, customerEmail, file }: SendInvoiceFormProps) {
  const send = useStoreMutation({
    // The upload is started but not awaited, so mailing isn't held up by it and the outcome of
    // this mutation is that of sendInvoiceEmail alone. The email gets the PDF itself, not a link
    // to the stored copy.
    mutationFn: (storeId, { email, pdf }: { email: string; pdf: File }) => {
      void uploadInvoicePdf(collectionId, pdf, storeId)
      return sendInvoiceEmail(collectionId, email, storeId, pdf)
    },
    // The call can succeed without a mail having gone out. The result's mailed flag decides
    // between the plain success text and a warning that tells the user to send the file by hand.
    successToast: ({ mailed }, { email }) =>
      mailed
        ? `Invoice sent successfully to ${email}`
        : {
            title: 'Invoice not mailed',
            description: 'No mail server is set up, so no email goes out. Send the downloaded PDF yourself.',
            variant: 'warning',
          },
    errorToast: false,
  })
  // A missing address becomes an empty string, which keeps the field controlled and is what
  // isEmpty tests for.
  const form = useZodForm({
    schema: recipientSchema,
    values: { email: customerEmail ?? '' },
    // Returns the mutation's promise so that the form can count as submitting until the mail call
    // has settled; the button's label and busy state depend on that. Without a file nothing is
    // sent.
    onSubmit: ({ email }) => file && send.mutateAsync({ email, pdf: file }),
  })
  const isEmpty = form.watch('email') === ''
  // Has to stay below the hooks: React needs the same hooks in each render, and the file appears
  // only later in the life of this component.
  if (!file) return null
  return (
    <Form form={form} className="gap-2">
      <TextField
        form={form}
        name="email"
        type="email"
        label="Send invoice via email"
        placeholder="customer@example.com"
        hint={isEmpty && 'Enter customer email to send the invoice'}
      />
      {send.error && <Notice tone="danger">{sendFailure(send.error)}</Notice>}
      <Button
        type="submit"
        className="self-start"
        icon={<Mail />}
        disabled={isEmpty}
        busy={form.isSubmitting}
      >
        {form.isSubmitting ? 'Sending...' : 'Send Email'}
      </Button>
    </Form>
  )
}

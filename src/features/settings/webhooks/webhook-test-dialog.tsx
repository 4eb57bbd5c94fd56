/*
 * Sends a test event of a chosen type to one endpoint and shows the outcome inside the same
 * dialog. The selected type and the endpoint's id go to sendTest, and whatever comes back, a reply
 * or a thrown error, is brought into the one WebhookTestResult shape that the notice renders. The
 * dialog stays open after a send, so another type can be tried straight away.
 */
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { ReceiverResponse } from './code-views'
import { WEBHOOK_TEST_EVENT_TYPES } from './event-catalogue'
import { type WebhookEndpoint, type WebhookTestResult, webhookActionService } from './webhook-service'

const OPTIONS = WEBHOOK_TEST_EVENT_TYPES.map((value) => ({ value, label: value }))

export function WebhookTestDialog({ endpoint, onClose }: { endpoint: WebhookEndpoint; onClose: () => void }) {
  const [type, setType] = useState('order.created')
  // The error toast is off because the failure is already shown in the notice. Invalidation names
  // 'webhooks', the key part that the endpoint, stats, event and delivery queries share.
  const send = useStoreMutation({
    mutationFn: webhookActionService.sendTest,
    invalidates: [['webhooks']],
    errorToast: false,
  })
  // There are two ways to fail. A reply with success false arrives as data, possibly with a status
  // code and event id, while a thrown error has just a message and becomes a result without them,
  // so those lines are skipped. Before the first send both are empty and no notice appears.
  const result: WebhookTestResult | undefined = send.error
    ? { success: false, response_body: send.error.message }
    : send.data

  return (
    <Dialog
      onClose={onClose}
      title="Send Test Event"
      description={
        <>
          Sends a synthetic payload to <code className="break-all font-mono text-xs">{endpoint.url}</code>
        </>
      }
      bodyClassName="flex flex-col gap-3"
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button
            variant="primary"
            busy={send.isPending}
            onClick={() => send.mutate({ endpointId: endpoint.id, type })}
          >
            {send.isPending ? 'Sending...' : 'Send Test'}
          </Button>
        </>
      }
    >
      <Field label="Event type">
        <Select options={OPTIONS} value={type} onValueChange={setType} />
      </Field>
      {result && (
        <Notice
          tone={result.success ? 'success' : 'danger'}
          title={result.success ? 'Delivered successfully' : 'Delivery failed'}
        >
          <div className="grid grid-cols-1 gap-2">
            {result.status_code && <p>HTTP {result.status_code}</p>}
            <ReceiverResponse success={result.success} body={result.response_body} />
            {result.event_id && (
              <p className="text-xs">
                Event ID: <code className="font-mono">{result.event_id}</code>
              </p>
            )}
          </div>
        </Notice>
      )}
    </Dialog>
  )
}

import { KeyRound } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type BuildAnswer, buildExtension } from '@/services/integrations/extension-builder'
import type { ExtensionDraft } from '@/services/integrations/extension-catalogue'
import { CheckboxField, SelectField, TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { useIntegrationSettings } from '../../use-integration-settings'
import { AssistantStarters } from './assistant-starters'
import { BuildResultCard } from './build-result-card'
import { OwnAnthropicKeyDialog } from './own-anthropic-key-dialog'

const AI_BUILDER_KIND_OPTIONS = [
  { value: '', label: 'Let the builder decide' },
  { value: 'automation', label: 'Automation (react to an event)' },
  { value: 'payment_adapter', label: 'Custom payment provider' },
  { value: 'shipping_rates', label: 'Custom shipping rates' },
  { value: 'order_validate', label: 'Order check / validation' },
]

const schema = z.object({ description: z.string(), kind: z.string(), search: z.boolean() })

export function AiBuilderTab({
  onUseDraft,
}: {
  onUseDraft: (draft: ExtensionDraft, sampleInput: unknown) => void
}) {
  const platform = usePlatformDisplayName()
  const hasOwnKey = useIntegrationSettings().row?.anthropic_byo_enabled === true
  const [isKeyOpen, setIsKeyOpen] = useState(false)
  // Kept apart from the mutation, which forgets its data when the next build fails.
  const [answer, setAnswer] = useState<BuildAnswer | null>(null)
  const build = useStoreMutation({
    mutationFn: buildExtension,
    errorToast: 'Build failed',
    onSuccess: (built) => setAnswer(built),
  })
  const form = useZodForm({
    schema,
    defaultValues: { description: '', kind: '', search: true },
    onSubmit: ({ description }) => ask(description),
  })
  function ask(description: string, previous?: ExtensionDraft): Promise<unknown> {
    const { kind, search } = form.getValues()
    return build.mutateAsync({ description, previous, kind: kind || undefined, search })
  }
  const result = answer?.data

  return (
    <>
      <Card
        title="Build an integration with AI"
        description={`Describe what you want to connect, in plain language. The builder writes a ready extension — grounded in the current ${platform} capabilities, so it won't invent things that don't exist — then you review it, save it, and test it. It's your co-pilot, not a black box.`}
        actions={
          <Button size="sm" icon={<KeyRound />} onClick={() => setIsKeyOpen(true)}>
            {hasOwnKey && 'Your own key · '}Manage
          </Button>
        }
      >
        <Form form={form}>
          <TextareaField
            form={form}
            name="description"
            label="Describe the integration you want"
            rows={4}
            placeholder={
              'e.g. When an order is paid, send its details to my ERP at https://erp.example.com/orders.\nOr: accept payments through Flutterwave.'
            }
          />
          <div className="flex flex-wrap items-end gap-3">
            <SelectField form={form} name="kind" label="Type (optional)" options={AI_BUILDER_KIND_OPTIONS} />
            <Button
              type="submit"
              variant={result ? 'secondary' : 'primary'}
              busy={build.isPending}
              disabled={!form.watch('description').trim()}
            >
              {build.isPending ? 'Building…' : 'Build it'}
            </Button>
          </div>
          <AssistantStarters />
          <CheckboxField
            form={form}
            name="search"
            label="Look up the provider's latest docs"
            hint="For an outside provider, such as Stripe, Flutterwave or an ERP, the builder searches its current official documentation so that the API details are accurate. This is slower."
          />
        </Form>
      </Card>
      {answer?.reply && (
        <Card>
          <p className="whitespace-pre-wrap text-ink text-sm">{answer.reply}</p>
        </Card>
      )}
      {result && (
        <BuildResultCard
          result={result}
          isBuilding={build.isPending}
          onReview={() => onUseDraft(result.extension, result.test_plan?.sample_input)}
          onRefine={(text) => ask(text, result.extension)}
        />
      )}
      {isKeyOpen && <OwnAnthropicKeyDialog isConnected={hasOwnKey} onClose={() => setIsKeyOpen(false)} />}
    </>
  )
}

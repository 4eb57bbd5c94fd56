import * as z from 'zod'
import { plural } from '@/foundation/text/plural'
import type { ExtensionBuildResult } from '@/services/integrations/extension-builder'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { BuildChips } from '../build-chips'

const schema = z.object({ text: z.string().trim() })

interface BuildResultCardProps {
  result: ExtensionBuildResult
  isBuilding: boolean
  onReview: () => void
  onRefine: (text: string) => Promise<unknown>
}

export function BuildResultCard({ result, isBuilding, onReview, onRefine }: BuildResultCardProps) {
  const { extension, notes, test_plan: plan, grounding_used: sources = [] } = result
  const source = extension.code || (extension.definition ? JSON.stringify(extension.definition, null, 2) : '')
  const form = useZodForm({
    schema,
    defaultValues: { text: '' },
    async onSubmit({ text }) {
      await onRefine(text)
      form.discard()
    },
  })
  return (
    <Card title={extension.name || 'Generated extension'}>
      <div className="flex flex-col gap-4 text-sm">
        <BuildChips
          kind={extension.kind}
          tier={extension.tier}
          execution={extension.execution}
          provider={extension.provides}
        />
        {notes && <p className="whitespace-pre-wrap rounded-md bg-canvas p-3 text-ink-soft">{notes}</p>}
        {source && (
          <pre className="max-h-80 overflow-auto rounded-md bg-ink p-3 text-surface text-xs">{source}</pre>
        )}
        {plan && (
          <Notice>
            <strong>How to test: </strong>
            {plan.expect}
            {plan.needs_sandbox_key && " You'll paste your provider's sandbox key when you test."}
            {plan.payment_returns_checkout_url &&
              ' The test opens a checkout URL in a new tab so you can complete a sandbox payment.'}
          </Notice>
        )}
        {sources.length > 0 && (
          <details className="text-ink-soft">
            <summary className="cursor-pointer">
              Grounded in {sources.length} {plural(sources.length, 'reference')}
            </summary>
            <ul className="mt-1 ml-8 list-disc">
              {sources.map(({ doc, heading }) => (
                <li key={doc + heading}>
                  {doc} — {heading}
                </li>
              ))}
            </ul>
          </details>
        )}
        <Button variant="primary" className="self-start" onClick={onReview}>
          Review & save
        </Button>
        <Form form={form} className="gap-2 border-line border-t pt-4 sm:flex-row sm:items-end">
          <TextField
            form={form}
            name="text"
            label="Refine it"
            className="grow"
            placeholder="e.g. also handle refunds; add a retry; change the trigger to order.shipped"
          />
          <Button type="submit" busy={isBuilding} disabled={!form.watch('text').trim()}>
            Refine
          </Button>
        </Form>
      </div>
    </Card>
  )
}

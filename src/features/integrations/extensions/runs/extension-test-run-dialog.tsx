/*
 * Lets a user run one extension against an editable JSON sample and shows what came back.
 * Submitting parses the text through the schema, the mutation sends the parsed value with the
 * extension's id, and the answer it keeps is drawn below the field. The dialog holds no state of
 * its own beyond the form and that mutation, so it stays open after a run and can be submitted
 * again.
 */
import { Play } from 'lucide-react'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type ListedExtension, testRunExtension } from '@/services/integrations/extensions-service'
import { TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'
import { findCheckoutLink } from './checkout-link'
import { RunDetails, RunStatus } from './run-parts'

const schema = z.object({
  input: z.string().transform((text, context): unknown => {
    try {
      // Blank text counts as an empty object: '   ' trims to '' and is parsed as '{}'. Only syntax
      // is checked, so an array or a bare 5 also passes.
      return JSON.parse(text.trim() || '{}')
    } catch {
      // Adding an issue makes validation fail with this message instead of throwing; z.NEVER only
      // satisfies the return type.
      context.addIssue({ code: 'custom', message: 'The sample input is not valid JSON.' })
      return z.NEVER
    }
  }),
})

interface ExtensionTestRunDialogProps {
  extension: ListedExtension
  initialInput: unknown
  onClose: () => void
}

export function ExtensionTestRunDialog({ extension, initialInput, onClose }: ExtensionTestRunDialogProps) {
  const run = useStoreMutation({
    mutationFn: testRunExtension,
    invalidates: [['extension-runs', extension.id]],
    errorToast: 'Test run failed',
  })
  // typeof null is 'object' too, so without the ?? {} Object.keys would throw on it. Null, {} and
  // non-object values all get the blank template.
  const hasSample = typeof initialInput === 'object' && Object.keys(initialInput ?? {}).length > 0
  const form = useZodForm({
    schema,
    defaultValues: { input: hasSample ? JSON.stringify(initialInput, null, 2) : '{\n  \n}' },
    onSubmit: ({ input }) => run.mutateAsync({ extension_id: extension.id, input }),
  })
  const result = run.data
  // False before the first run and for a status other than ok, which keeps the notice hidden.
  const link = result?.status === 'ok' && findCheckoutLink(result.output)
  return (
    <FormDialog
      form={form}
      size="lg"
      title="Test run"
      description={extension.name}
      icon={<Play />}
      submitLabel="Run test"
      cancelLabel="Close"
      guarded={false}
      onClose={onClose}
    >
      <TextareaField
        form={form}
        name="input"
        label="Sample input"
        hint="A test run never touches real orders or customers — it runs in a safe sandbox."
        rows={6}
        spellCheck={false}
        inputClassName="font-mono text-xs"
      />
      {result && (
        <>
          <p role="status" className="flex items-center gap-2 text-ink-soft text-sm">
            <RunStatus status={result.status} />
            {result.durationMs !== undefined && `${result.durationMs} ms`}
          </p>
          {link && (
            <Notice>
              Your provider returned a checkout link. Open it to complete a sandbox payment and confirm the
              flow.{' '}
              <a href={link} target="_blank" rel="noopener noreferrer" className="font-medium underline">
                Open test checkout
              </a>
            </Notice>
          )}
          <RunDetails {...result} />
        </>
      )}
    </FormDialog>
  )
}

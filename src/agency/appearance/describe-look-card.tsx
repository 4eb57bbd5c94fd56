/*
 * Shows the form in which an agency describes a look in words and has it generated as a draft.
 * Submitting sends the text together with the current look, then invalidates the appearance query,
 * so the new draft arrives through the props.
 */
import { Sparkles } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { useAgency } from '../use-agency'
import { type AgencyAppearance, agencyAppearanceQuery, buildAgencyAppearance } from './appearance-service'

const schema = z.object({
  description: requiredText('Describe the look first. For example: "deep green, calm, a little denser".'),
})

/**
 * A draft turns the form from a first request into a refinement, with other wording and a less
 * prominent button.
 */
export function DescribeLookCard({ draft, live }: Pick<AgencyAppearance, 'draft' | 'live'>) {
  const { agency } = useAgency()
  // Builds on the draft, or on the live look if there is no draft, so "a bit denser" has something
  // to refer to. With neither, the look is generated from the text alone.
  const build = useAppMutation({
    mutationFn: ({ description }: z.output<typeof schema>) =>
      buildAgencyAppearance(agency.id, description, (draft ?? live)?.overrides),
    invalidates: [agencyAppearanceQuery(agency.id).queryKey],
    successToast: {
      title: 'Look generated',
      description: 'Check the preview below, then approve it when you are happy.',
      variant: 'success',
    },
    errorToast: 'Could not generate',
    // `form` is declared below, which works because this runs only after a submit. The written
    // return type keeps the inferred types of `build` and `form` from depending on each other in a
    // circle.
    onSuccess: (): void => form.discard(),
  })
  // mutateAsync returns the promise, so the form can wait for the result.
  const form = useZodForm({ schema, defaultValues: { description: '' }, onSubmit: build.mutateAsync })
  const action = draft ? 'Refine' : 'Generate a look'
  return (
    <Card>
      <Form form={form}>
        <TextareaField
          form={form}
          name="description"
          label="What should it look like?"
          rows={2}
          placeholder={
            draft
              ? 'Refine it — for example: "a bit denser, softer corners"'
              : 'For example: "deep forest green, calm and roomy, soft corners"'
          }
          hint="Colours, spacing, corner softness, and which sections your merchants see. Hiding a section tidies the menu; it does not restrict access."
        />
        <div className="flex flex-wrap items-center gap-3">
          <Button
            type="submit"
            variant={draft ? undefined : 'primary'}
            icon={<Sparkles />}
            busy={build.isPending}
          >
            {build.isPending ? 'Generating…' : action}
          </Button>
          {draft?.notes && <p className="text-ink-soft text-sm">{draft.notes}</p>}
        </div>
      </Form>
    </Card>
  )
}

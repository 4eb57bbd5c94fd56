/*
 * Collects a star rating and an optional text about an order and sends them to the backend. The
 * hook owns the form's state and the mutation, and the component only draws the form it is given,
 * so the caller decides how long a draft lives. A successful review invalidates the 'shopper'
 * queries, so that the order history is read again.
 */
import { Star } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { submitOrderReview } from './order-history-service'

/**
 * The form starts with a rating of 0, which stands for no choice and fails the minimum of 1. The
 * text loses its outer spaces before it is sent and may be empty.
 */
const schema = z.object({ rating: z.number().min(1), body: z.string().trim() })

/** Called outside the dialog, so that closing it keeps the draft. */
export function useOrderReviewForm(orderId: string) {
  const review = useAppMutation({
    mutationFn: (values: z.output<typeof schema>) => submitOrderReview(orderId, values),
    invalidates: [['shopper']],
    successToast: {
      title: 'Thank you',
      description: 'Your review was sent to the store.',
      variant: 'success',
    },
    errorToast: 'Failed to submit review',
  })
  const form = useZodForm({
    schema,
    defaultValues: { rating: 0, body: '' },
    // The draft is cleared only after the backend has accepted the review. A rejected mutateAsync
    // leaves before the reset, so the stars and the text remain for another try.
    onSubmit: async (values): Promise<void> => {
      await review.mutateAsync(values)
      form.reset()
    },
  })
  return form
}

export function OrderReviewForm({ form }: { form: ReturnType<typeof useOrderReviewForm> }) {
  // Watched so that each choice redraws the stars: with a rating of 3 the first three are filled,
  // but only the third counts as pressed. At 0 a hint is shown and the submit button is disabled.
  const rating = form.watch('rating')
  return (
    <Form form={form}>
      <fieldset>
        <legend className="font-medium text-ink text-sm">How was your order?</legend>
        {[1, 2, 3, 4, 5].map((stars) => (
          <IconButton
            key={stars}
            size="lg"
            label={`Rate ${stars} stars`}
            aria-pressed={stars === rating}
            icon={<Star className={cn(stars <= rating && 'fill-warning text-warning')} />}
            onClick={() => form.setValue('rating', stars)}
          />
        ))}
        {rating === 0 && <p className="text-ink-soft text-sm">Choose your stars to submit a review.</p>}
      </fieldset>
      <TextareaField
        form={form}
        name="body"
        label="Share your thoughts (optional)"
        hint="The store may publish your review with your first name."
        rows={4}
        maxLength={2000}
        placeholder="Tell us about your experience..."
      />
      <Button
        type="submit"
        variant="primary"
        className="self-start"
        disabled={rating === 0}
        busy={form.isSubmitting}
      >
        Submit Review
      </Button>
    </Form>
  )
}

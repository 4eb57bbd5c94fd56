import { LocateFixed } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { toastError } from '@/ui/toast'
import type { CheckoutLocation } from '../orders/checkout-types'

const detectLocation = () =>
  new Promise<CheckoutLocation>((resolve, reject) => {
    if (!navigator.geolocation) throw new Error('Geolocation is not supported by your browser')
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ latitude: coords.latitude, longitude: coords.longitude, source: 'gps' }),
      ({ message }) => reject(new Error(message || 'Failed to detect location')),
      { enableHighAccuracy: true, timeout: 10_000, maximumAge: 0 },
    )
  })

const INVALID = 'Enter a latitude and a longitude, separated by a comma.'
const schema = z.object({
  point: z
    .string()
    .regex(/^\s*-?\d+(\.\d+)?\s*,\s*-?\d+(\.\d+)?\s*$/, INVALID)
    .transform((typed) => ({ latitude: Number(typed.split(',')[0]), longitude: Number(typed.split(',')[1]) }))
    .refine(({ latitude, longitude }) => Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180, INVALID),
})

interface DeliveryLocationProps {
  location: CheckoutLocation | null
  onChange: (location: CheckoutLocation) => void
  isCalculating: boolean
}

export function DeliveryLocation({ location, onChange, isCalculating }: DeliveryLocationProps) {
  const detect = useAppMutation({
    mutationFn: detectLocation,
    onSuccess: onChange,
    successToast: {
      title: 'Location Detected',
      description: 'Your delivery location has been set successfully.',
    },
    errorToast: false,
    onError: () => toastError('Location Error', 'Could not detect your location. Please enter manually.'),
  })
  const form = useZodForm({
    schema,
    defaultValues: { point: '' },
    onSubmit: ({ point }) => onChange({ ...point, source: 'manual' }),
  })
  return (
    <div className="flex flex-col gap-3 rounded-xl bg-canvas p-4 text-sm">
      <h3 className="font-semibold text-base text-ink">Delivery Location</h3>
      <div className="flex flex-wrap items-center justify-between gap-3 text-ink-soft">
        {location ? (
          <div>
            <p className="font-medium text-ink">Location Detected</p>
            <p className="tabular-nums">
              {location.latitude.toFixed(6)}, {location.longitude.toFixed(6)}
            </p>
            <p>Source: {location.source === 'gps' ? 'GPS' : 'Manual Entry'}</p>
            {isCalculating && <p role="status">Calculating delivery fees...</p>}
          </div>
        ) : (
          <p>We need your location to calculate accurate delivery fees from each store.</p>
        )}
        <Button icon={<LocateFixed />} busy={detect.isPending} onClick={() => detect.mutate()}>
          {detect.isPending ? 'Detecting...' : location ? 'Update' : 'Detect My Location'}
        </Button>
      </div>
      {detect.error && !location && (
        <Notice tone="danger" title={detect.error.message}>
          Please ensure location permissions are enabled in your browser.
        </Notice>
      )}
      <details open={detect.isError || undefined}>
        <summary className="focus-ring cursor-pointer py-2 font-medium text-brand-700">
          Enter location manually
        </summary>
        <Form form={form} className="items-start gap-3 pt-1">
          <TextField
            form={form}
            name="point"
            label="Latitude, longitude"
            hint="Press and hold the place in your maps app to copy them."
            placeholder="-1.286389, 36.817223"
            className="w-full"
          />
          <Button type="submit">Use this location</Button>
        </Form>
      </details>
    </div>
  )
}

import { ExternalLink, ImageUp, X } from 'lucide-react'
import { type FieldPath, useController, useFormContext } from 'react-hook-form'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { clampDateToToday } from '@/foundation/locale/dates'
import { TIME_ZONE_OPTIONS } from '@/foundation/locale/time-zones'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { WEEKDAY_OPTIONS } from '@/services/marketing/marketing-options'
import { type UploadTarget, uploadViaPresignedUrl } from '@/services/media/uploads'
import { AiBannerButton } from '@/shared/ai-media/ai-banner-button'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { CheckboxList } from '@/ui/checkbox-list'
import { DateInput } from '@/ui/date-input'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { SearchableSelect } from '@/ui/searchable-select'
import { toast } from '@/ui/toast'
import { useFileChooser } from '@/ui/use-file-chooser'
import type { OfferNoun, OfferValues } from './offer-form'

// The fields that both editors share. They find their form through a `FormProvider`.

function useOfferField<Name extends FieldPath<OfferValues>>(name: Name) {
  const { clearErrors } = useFormContext<OfferValues>()
  const { field, fieldState } = useController<OfferValues, Name>({ name })
  const set = (value: typeof field.value) => {
    clearErrors(name)
    field.onChange(value)
  }
  return { value: field.value, error: fieldState.error?.message, set }
}

export function DateRangeFields({ savedStartDate }: { savedStartDate: string | null | undefined }) {
  const start = useOfferField('startDate')
  const end = useOfferField('endDate')
  const earliest = clampDateToToday(savedStartDate)
  return (
    <div className="grid grid-cols-2 gap-4">
      <Field label="Start Date" error={start.error}>
        <DateInput min={earliest} value={start.value} onValueChange={start.set} />
      </Field>
      <Field label="End Date" error={end.error}>
        <DateInput min={start.value || earliest} value={end.value} onValueChange={end.set} />
      </Field>
    </div>
  )
}

export function TimeRestrictionFields({ noun, onEnable }: { noun: OfferNoun; onEnable?: () => void }) {
  const enabled = useOfferField('hasTimeRestrictions')
  const start = useOfferField('startTime')
  const end = useOfferField('endTime')
  const zone = useOfferField('timeZone')
  const days = useOfferField('applyToDays')
  const zones = TIME_ZONE_OPTIONS.some(({ value }) => value === zone.value)
    ? TIME_ZONE_OPTIONS
    : [{ value: zone.value, label: zone.value }, ...TIME_ZONE_OPTIONS]
  return (
    <>
      <Checkbox
        label="Enable Time Restrictions (Flash Sales, Happy Hours, etc.)"
        checked={enabled.value}
        onCheckedChange={(checked) => {
          enabled.set(checked)
          if (checked) onEnable?.()
        }}
      />
      {enabled.value && (
        <div className="grid grid-cols-2 gap-4 border-line border-l-2 pl-4">
          <Field label="Start Time" error={start.error}>
            <Input type="time" value={start.value} onValueChange={start.set} />
          </Field>
          <Field label="End Time" error={end.error}>
            <Input type="time" value={end.value} onValueChange={end.set} />
          </Field>
          <Field
            label="Timezone"
            className="col-span-2"
            hint={`${noun} will only be active during specified times in this timezone`}
          >
            <SearchableSelect
              options={zones}
              value={zone.value}
              onChange={(next) => next && zone.set(next)}
            />
          </Field>
          <Field
            label="Active Days (leave all unchecked for all days)"
            className="col-span-2"
            hint={
              days.value.length > 0
                ? `${noun} will only be active on: ${days.value.join(', ')}`
                : `${noun} will be active every day during specified times`
            }
          >
            <CheckboxList options={WEEKDAY_OPTIONS} value={days.value} onValueChange={days.set} />
          </Field>
        </div>
      )}
    </>
  )
}

function uploadTarget(noun: OfferNoun, storeId: string, id: string | undefined): UploadTarget {
  if (id) return noun === 'Campaign' ? { storeId, campaignId: id } : { storeId, promotionId: id }
  return { scope: noun === 'Campaign' ? 'campaign-media' : 'promotion-media', ownerId: storeId }
}

const SLOTS = {
  image: {
    label: 'Banner image',
    note: "The default banner — shown on desktop and used as the fallback everywhere a mobile banner isn't set.",
    thing: 'banner',
  },
  imageMobile: {
    label: 'Mobile banner (optional)',
    note: 'A version sized for phones. Shown on small screens when set; otherwise the banner above is used everywhere.',
    thing: 'mobile banner',
  },
}

function GenerateBanners({ noun, discountLabel }: { noun: OfferNoun; discountLabel?: string }) {
  const form = useFormContext<OfferValues>()
  const { id, name, image, startDate, endDate } = form.watch()
  if (!id) return null
  const dateLabel = endDate && (startDate ? `${startDate} – ${endDate}` : `until ${endDate}`)
  return (
    <AiBannerButton
      label="Generate banner with AI"
      {...(noun === 'Campaign' ? { campaignId: id } : { promotionId: id })}
      promotionName={name}
      promoContext={{ discountLabel, dateLabel }}
      uploadedImageUrl={image}
      onApproved={({ desktopUrl, mobileUrl }) => {
        if (desktopUrl) form.setValue('image', desktopUrl, { shouldDirty: true })
        if (mobileUrl) form.setValue('imageMobile', mobileUrl, { shouldDirty: true })
      }}
    />
  )
}

interface BannerFieldProps {
  noun: OfferNoun
  slot: keyof typeof SLOTS
  /** The offer in a few words, for the banner generator. */
  discountLabel?: string
}

export function BannerField({ noun, slot, discountLabel }: BannerFieldProps) {
  const { label, note, thing } = SLOTS[slot]
  const { value: url, set } = useOfferField(slot)
  const { getValues } = useFormContext<OfferValues>()
  const upload = useStoreMutation({
    mutationFn: (storeId, file: File) =>
      uploadViaPresignedUrl(file, uploadTarget(noun, storeId, getValues('id'))),
    onSuccess: ({ publicUrl }) => set(publicUrl),
    successToast: {
      title: 'Image uploaded',
      description: `${slot === 'image' ? noun : 'Mobile'} banner has been uploaded successfully.`,
    },
    errorToast: (error) => ({
      title: 'Upload failed',
      description: getErrorMessage(error, 'Failed to upload image'),
    }),
  })
  const { choose, chooser } = useFileChooser<void>('image/*', (file) => upload.mutate(file))
  const remove = () => {
    set(null)
    toast({ title: 'Image removed', description: `${noun} image has been removed.` })
  }

  return (
    <section aria-label={label} className="flex flex-col gap-1.5">
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-medium text-ink text-sm">{label}</h3>
        {slot === 'image' && <GenerateBanners noun={noun} discountLabel={discountLabel} />}
      </div>
      <p className="text-ink-faint text-xs">{note}</p>
      {url ? (
        <div className="relative">
          <img
            src={url}
            alt={`${noun} ${thing}`}
            className="h-36 w-full rounded-lg bg-ink/6 object-contain"
          />
          <div className="absolute top-2 right-2 flex gap-1">
            {/^https?:\/\//i.test(url) && (
              <IconButton
                variant="secondary"
                size="sm"
                label="Preview in a new tab"
                icon={<ExternalLink />}
                onClick={() => window.open(url, '_blank', 'noopener,noreferrer')}
              />
            )}
            <IconButton
              variant="secondary"
              size="sm"
              label={`Remove ${thing}`}
              icon={<X />}
              onClick={remove}
            />
          </div>
        </div>
      ) : (
        <Button
          className="h-16 border-dashed"
          icon={<ImageUp />}
          disabled={upload.isPending}
          onClick={() => choose()}
        >
          {upload.isPending ? 'Uploading...' : `Click to upload ${thing}`}
        </Button>
      )}
      {chooser}
    </section>
  )
}

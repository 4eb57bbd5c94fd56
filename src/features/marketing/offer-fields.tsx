/*
 * Renders the dates, time restrictions and banner images for the campaign and promotion editors.
 * Each part reads and writes the form it is given and saves no offer itself; `noun` picks the
 * wording, the required fields and the owner of an upload. A chosen image is uploaded at once and
 * its URL is put into the form, while the pending upload goes into an array shared with the
 * editor, which waits for it before saving.
 */
import { ExternalLink, ImageUp, X } from 'lucide-react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { clampDateToToday } from '@/foundation/locale/dates'
import { TIME_ZONE_OPTIONS } from '@/foundation/locale/time-zones'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { WEEKDAY_OPTIONS } from '@/services/marketing/marketing-options'
import { type UploadTarget, uploadViaPresignedUrl } from '@/services/media/uploads'
import { AiBannerButton } from '@/shared/ai-media/ai-banner-button'
import {
  CheckboxField,
  ControlField,
  DateField,
  SearchableSelectField,
  TextField,
} from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { CheckboxList } from '@/ui/checkbox-list'
import { IconButton } from '@/ui/icon-button'
import { toast } from '@/ui/toast'
import { useFileChooser } from '@/ui/use-file-chooser'
import type { OfferNoun, OfferValues } from './offer-form'

// The fields that both editors share.

interface OfferPartProps {
  form: ZodForm<OfferValues>
}

interface DateRangeFieldsProps extends OfferPartProps {
  /**
   * Passed in beside the form, so the earliest day allowed doesn't move while the start date is
   * being edited.
   */
  savedStartDate: string | null | undefined
}

export function DateRangeFields({ form, savedStartDate }: DateRangeFieldsProps) {
  // Also the lower limit for the end date until a start date is chosen. After that the end date
  // can't precede the start: a start of 2030-05-10 makes that day the earliest end.
  const earliest = clampDateToToday(savedStartDate)
  return (
    <div className="grid grid-cols-2 gap-4">
      <DateField form={form} required name="startDate" label="Start Date" min={earliest} />
      <DateField
        form={form}
        required
        name="endDate"
        label="End Date"
        min={form.watch('startDate') || earliest}
      />
      <p className="col-span-2 -mt-2 text-ink-faint text-xs">
        Promotions and campaigns of the same days all come off, one after the other.
      </p>
    </div>
  )
}

interface TimeRestrictionFieldsProps extends OfferPartProps {
  noun: OfferNoun
  /**
   * Called when the box is ticked, not when it is cleared.
   */
  onEnable?: () => void
}

export function TimeRestrictionFields({ form, noun, onEnable }: TimeRestrictionFieldsProps) {
  const [isEnabled, zone, days] = form.watch(['hasTimeRestrictions', 'timeZone', 'applyToDays'])
  // A zone that isn't among the options is put first, with its own name as label. Without this,
  // the select would have no option that matches the form's value.
  const zones = TIME_ZONE_OPTIONS.some(({ value }) => value === zone)
    ? TIME_ZONE_OPTIONS
    : [{ value: zone, label: zone }, ...TIME_ZONE_OPTIONS]
  return (
    <>
      <CheckboxField
        form={form}
        name="hasTimeRestrictions"
        label="Enable Time Restrictions (Flash Sales, Happy Hours, etc.)"
        onValueChange={(checked) => checked && onEnable?.()}
      />
      {isEnabled && (
        <div className="grid grid-cols-2 gap-4 border-line border-l-2 pl-4">
          <TextField
            form={form}
            required={noun === 'Campaign'}
            name="startTime"
            label="Start Time"
            type="time"
          />
          <TextField form={form} required={noun === 'Campaign'} name="endTime" label="End Time" type="time" />
          <SearchableSelectField
            form={form}
            name="timeZone"
            label="Timezone"
            className="col-span-2"
            hint={`${noun} will only be active during specified times in this timezone. The time of payment counts, so let open tabs pay before it begins and ends.`}
            options={zones}
          />
          <ControlField
            form={form}
            name="applyToDays"
            label="Active Days (leave all unchecked for all days)"
            className="col-span-2"
            hint={
              days.length > 0
                ? `${noun} will only be active on: ${days.join(', ')}`
                : `${noun} will be active every day during specified times`
            }
          >
            {(control) => <CheckboxList options={WEEKDAY_OPTIONS} {...control} />}
          </ControlField>
        </div>
      )}
    </>
  )
}

function uploadTarget(noun: OfferNoun, storeId: string, id: string | undefined): UploadTarget {
  // An offer with an id owns its upload. Without one the file is filed under the store, in a scope
  // that depends on the noun.
  if (id) return noun === 'Campaign' ? { storeId, campaignId: id } : { storeId, promotionId: id }
  return { scope: noun === 'Campaign' ? 'campaign-media' : 'promotion-media', ownerId: storeId }
}

/**
 * The keys are also the names of the form fields that BannerField watches and sets, so a key can't
 * be renamed without renaming its field.
 */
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

function GenerateBanners({ form, noun, discountLabel }: Omit<BannerFieldProps, 'slot' | 'uploads'>) {
  // Watches the whole form, so the name, dates and image handed to the generator follow what is
  // typed, saved or not.
  const { id, name, image, startDate, endDate } = form.watch()
  if (!id) return null
  // Both dates give "2030-05-01 – 2030-05-07", and an end date alone gives "until 2030-05-07".
  // Without an end date the label stays empty, even if there is a start.
  const dateLabel = endDate && (startDate ? `${startDate} – ${endDate}` : `until ${endDate}`)
  return (
    <AiBannerButton
      label="Generate banner with AI"
      {...(noun === 'Campaign' ? { campaignId: id } : { promotionId: id })}
      promotionName={name}
      promoContext={{ discountLabel, dateLabel }}
      uploadedImageUrl={image}
      onApproved={({ desktopUrl, mobileUrl }) => {
        // Each size is set only if it was delivered, so approving one of them leaves the other
        // image as it was.
        if (desktopUrl) form.setValue('image', desktopUrl, { shouldDirty: true })
        if (mobileUrl) form.setValue('imageMobile', mobileUrl, { shouldDirty: true })
      }}
    />
  )
}

interface BannerFieldProps extends OfferPartProps {
  noun: OfferNoun
  slot: keyof typeof SLOTS
  /** The offer in a few words, for the banner generator. */
  discountLabel?: string
  /** Every upload is added here. The form awaits them before it is saved. */
  uploads: Promise<unknown>[]
}

export function BannerField({ form, noun, slot, discountLabel, uploads }: BannerFieldProps) {
  const { label, note, thing } = SLOTS[slot]
  const url = form.watch(slot)
  // `shouldDirty` makes the new image count as an edit, which setValue doesn't do by itself. Null
  // clears the slot and brings back the upload button.
  const set = (next: string | null) => form.setValue(slot, next, { shouldDirty: true })
  // The id is read from the form when the upload starts, not when the field was rendered. Success
  // changes the form and no offer, so the new image still has to be saved with it.
  const upload = useStoreMutation({
    mutationFn: (storeId, file: File) =>
      uploadViaPresignedUrl(file, uploadTarget(noun, storeId, form.getValues('id'))),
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
  const { choose, chooser } = useFileChooser<void>('image/*', (file) => {
    // The promise is added as soon as a file is chosen, so a save right afterwards finds it. It
    // must go into the editor's own array, not a copy. The catch turns a failure into a normal
    // end: the error toast reports it, and the waiting save isn't rejected by it.
    uploads.push(upload.mutateAsync(file).catch(() => undefined))
  })
  // Clears the slot in the form. The uploaded file itself isn't deleted here.
  const remove = () => {
    set(null)
    toast({ title: 'Image removed', description: `${noun} image has been removed.` })
  }

  return (
    <section aria-label={label} className="flex flex-col gap-1.5">
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-medium text-ink text-sm">{label}</h3>
        {slot === 'image' && <GenerateBanners form={form} noun={noun} discountLabel={discountLabel} />}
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

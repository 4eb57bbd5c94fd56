/*
 * Connects the image field to the form's image value, an object of URL and upload flag that is
 * replaced as a whole on every change.
 */
import { useController } from 'react-hook-form'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { ImageField, type ImageFieldProps } from './media/image-field'
import type { DetailsValues } from './shared-fields'

export interface MainImageFieldProps
  extends Pick<ImageFieldProps, 'upload' | 'hint' | 'onUploaded' | 'search' | 'showsSource'> {
  form: ZodForm<DetailsValues>
}

/** A product's main image, in either editor. */
export function MainImageField({ form, ...rest }: MainImageFieldProps) {
  const { field, fieldState } = useController({ control: form.control, name: 'image' })
  return (
    <ImageField
      {...rest}
      label="Product Image"
      alt="Product"
      image={field.value}
      onChange={(image) => {
        // Cleared before the new value is set, so that an error from validating that value isn't
        // wiped.
        form.clearErrors('image')
        field.onChange(image)
      }}
      error={fieldState.error?.message}
    />
  )
}

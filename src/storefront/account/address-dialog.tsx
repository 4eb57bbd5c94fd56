/*
 * Shows a form for one delivery address and saves it, either as a change to a stored address or as
 * a new one. Which of the two happens depends on whether the address passed in has an id, and the
 * title, the service call and the values sent follow from that. Values run from the address
 * through the form's defaults and the zod schema into the mutation, which names the customer's
 * address list as the query to invalidate. Fields the schema requires also carry the required mark
 * in the form, so the two have to change together.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import {
  type MarketplaceCustomerAddress,
  shopperAddressesQuery,
  shopperProfileService,
} from './shopper-profile-service'

const schema = z.object({
  label: optionalText(),
  full_name: requiredText('Please enter the full name'),
  phone: requiredText('Please enter a phone number'),
  address_line1: requiredText('Please enter the street address'),
  address_line2: optionalText(),
  city: requiredText('Please enter the city'),
  state_province: optionalText(),
  postal_code: optionalText(),
  country: requiredText('Please enter the country'),
  is_default: z.boolean(),
})

interface AddressDialogProps {
  customerId: string
  /** With an id it is edited; otherwise these are the first values of a new one. */
  address: Partial<MarketplaceCustomerAddress>
  onClose: () => void
}

export function AddressDialog({ customerId, address, onClose }: AddressDialogProps) {
  // Chosen once when the dialog mounts and kept over its renders, so a second press after a failed
  // save sends the same id again. It goes unused when an existing address is edited.
  const [id] = useState(newId)
  const save = useAppMutation({
    // An edit passes the form's values through editedFields together with the address as it was
    // opened, while an addition sends every value along with the id made above. The values are the
    // schema's output, not the raw input.
    mutationFn: (values: z.output<typeof schema>) =>
      address.id
        ? shopperProfileService.updateAddress(address.id, editedFields(values, address))
        : shopperProfileService.addAddress({ ...values, id }),
    invalidates: [shopperAddressesQuery(customerId).queryKey],
    errorToast: 'Failed to save address',
    onClose,
  })
  // Missing or null columns become empty strings, so that each text field starts with a string. A
  // new address starts with Kenya as its country, and one that already has a country keeps it.
  const form = useZodForm({
    schema,
    defaultValues: {
      label: address.label ?? '',
      full_name: address.full_name ?? '',
      phone: address.phone ?? '',
      address_line1: address.address_line1 ?? '',
      address_line2: address.address_line2 ?? '',
      city: address.city ?? '',
      state_province: address.state_province ?? '',
      postal_code: address.postal_code ?? '',
      country: address.country ?? 'Kenya',
      is_default: address.is_default ?? false,
    },
    onSubmit: save.mutateAsync,
  })
  // Settings shared by the text fields: a half-width field takes one column of the two-column
  // grid, and a whole one spans both from the sm width up. The 200 character limit reaches both,
  // because whole spreads half.
  const half = { form, maxLength: 200 }
  const whole = { ...half, className: 'sm:col-span-2' }
  return (
    <FormDialog
      form={form}
      title={address.id ? 'Edit Address' : 'New Address'}
      submitLabel="Save Address"
      onClose={onClose}
      bodyClassName="grid sm:grid-cols-2"
    >
      <TextField {...half} name="full_name" label="Full Name" autoComplete="name" required />
      <TextField {...half} name="phone" label="Phone Number" type="tel" autoComplete="tel" required />
      <TextField
        {...whole}
        name="address_line1"
        label="Street Address"
        autoComplete="address-line1"
        required
      />
      <TextField
        {...whole}
        name="address_line2"
        label="Apartment, Building or Floor"
        autoComplete="address-line2"
      />
      <TextField {...half} name="city" label="City" autoComplete="address-level2" required />
      <TextField {...half} name="state_province" label="County" autoComplete="address-level1" />
      <TextField {...half} name="postal_code" label="Postal Code" autoComplete="postal-code" />
      <TextField {...half} name="country" label="Country" autoComplete="country-name" required />
      <TextField {...whole} name="label" label="Label" placeholder="Home" />
      <CheckboxField
        form={form}
        name="is_default"
        label="Use as my default address"
        className="sm:col-span-2"
      />
    </FormDialog>
  )
}

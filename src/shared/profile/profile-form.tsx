/*
 * Edits the user's name and picture, and shows their email, role and store beside them. The
 * picture is either a link, held in the form, or a chosen file, held in `picked` until it is
 * saved. Since the form knows nothing of `picked`, the dirty state, the discarding and the preview
 * each combine the two. Submitting passes both to `saveProfile`; a success clears `picked`, and
 * the page reloads once nothing is unsaved.
 */
import { Link2, Shield, Upload } from 'lucide-react'
import { useEffect, useState } from 'react'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { IMAGE_TYPES } from '@/foundation/files/image-types'
import { useCurrentStore } from '@/foundation/store/use-store'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { type ProfileChanges, saveProfile } from '@/shared/profile/profile-service'
import { useRoleLabel } from '@/shared/rights/use-role-label'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { toast, toastError } from '@/ui/toast'
import { useFileChooser } from '@/ui/use-file-chooser'

/**
 * 2 * 1024 * 1024 = 2,097,152 bytes. A file of exactly this size still passes, as the check below
 * is `>`.
 */
const AVATAR_BYTES = 2 * 1024 * 1024
/**
 * The look hangs on `aria-pressed`, so what is seen and what is announced stay the same.
 */
const CHOSEN = 'aria-pressed:border-brand-600 aria-pressed:bg-brand-50 aria-pressed:text-brand-800'

const schema = z.object({
  name: requiredText('Name is required'),
  avatar: z
    .string()
    .trim()
    .regex(/^(https?:\/\/.+)?$/i, 'Enter a link that begins with https://'),
  avatarType: z.enum(['url', 'upload']),
})

/**
 * A component of its own because `useRoleLabel` is a hook: the form shows the badge only when
 * there is a role, and a hook may not be called conditionally.
 */
function RoleBadge({ role }: { role: string }) {
  return (
    <Badge
      tone={['owner', 'admin'].includes(role) ? 'brand' : 'neutral'}
      icon={<Shield aria-hidden="true" />}
    >
      {useRoleLabel(role)}
    </Badge>
  )
}

export function ProfileForm() {
  const { user, getUserRoleInStore, refreshUser } = useAuth()
  const { store } = useCurrentStore()
  // With a current store this is the role held in that store. The user's general role counts only
  // when there is no store, not when the store gives none.
  const role = store ? getUserRoleInStore(store.id) : user?.role
  // `preview` is the file as a data URL, so the picture can be shown before anything is uploaded.
  const [picked, setPicked] = useState<{ file: File; preview: string } | null>(null)

  const save = useAppMutation({
    mutationFn: (changes: ProfileChanges) => saveProfile(user?.id, changes),
    // Without this `isDirty` would stay true after a picture was saved, and the reload below would
    // not come.
    onSuccess: () => setPicked(null),
    onUnanswered: refreshUser,
    successToast: { variant: 'success', title: 'Success', description: 'Profile updated successfully' },
    errorToast: (error) => ({
      title: 'Error',
      description: getErrorMessage(error, 'Failed to update profile. Please try again.'),
    }),
  })
  // An avatar that begins with "http" opens the form in link mode with that link filled in. Any
  // other, or none, gives upload mode and a blank link.
  const storedLink = user?.avatar?.startsWith('http') ? user.avatar : ''
  const form = useZodForm({
    schema,
    values: { name: user?.name ?? '', avatar: storedLink, avatarType: storedLink ? 'url' : 'upload' },
    onSubmit: ({ name, avatar }) => {
      if (picked)
        toast({
          title: 'Uploading avatar...',
          description: 'Please wait while we upload your profile picture.',
        })
      // The file and the link may both be passed; `saveProfile` lets the file win. `avatarType`
      // only steers the form and isn't saved.
      return save.mutateAsync({ name, avatar, pendingFile: picked?.file })
    },
  })
  // Choosing a file changes no form value by itself, yet it must count as unsaved.
  const isDirty = form.formState.isDirty || picked !== null
  // The whole program shows the name and picture. While something is unsaved, the browser would ask first.
  useEffect(() => {
    // The save may succeed while the form still counts as dirty. The effect then does nothing and
    // runs again when `isDirty` turns false.
    if (save.isSuccess && !isDirty) window.location.reload()
  }, [save.isSuccess, isDirty])
  const { name, avatar, avatarType } = form.watch()
  // A chosen file comes first, then the link being typed, then the stored picture. In link mode a
  // blank link stays blank and doesn't fall back to the stored picture.
  const preview = picked?.preview ?? (avatarType === 'url' ? avatar : user?.avatar)

  // Empties the link on every call, since in upload mode its field is hidden and an old link or
  // error would go unseen. Going to "url" also drops the chosen file, which would otherwise win
  // over the link on saving.
  function chooseType(type: typeof avatarType) {
    form.setValue('avatarType', type)
    form.setValue('avatar', '')
    form.clearErrors('avatar')
    if (type === 'url') setPicked(null)
  }

  // `picked` is set only after both checks, so a refused file leaves an earlier choice as it was.
  const { choose, chooser } = useFileChooser<void>('image/*', (file) => {
    if (!IMAGE_TYPES.includes(file.type)) {
      return toastError('Invalid File Type', 'Please upload a JPEG, PNG, GIF, or WebP image.')
    }
    if (file.size > AVATAR_BYTES) return toastError('File Too Large', 'File size must be less than 2MB.')
    const reader = new FileReader()
    // Set when reading is done, so the file and its preview arrive together.
    reader.onload = () => setPicked({ file, preview: String(reader.result) })
    reader.readAsDataURL(file)
  })

  // The mode changes even if no file is chosen afterwards; the link is then blank and the stored
  // picture is kept. `choose` follows without a wait, as browsers open a file dialog only in
  // response to the user's own action.
  function upload() {
    chooseType('upload')
    choose()
  }

  // The form's own `discard` doesn't reach `picked`, so the chosen file is dropped separately.
  function discard() {
    form.discard()
    setPicked(null)
  }

  // Both avatars use this and follow unsaved edits, while the name printed beside the upper one is
  // the stored one.
  const picture = { avatar: preview, name, email: user?.email }
  // `SaveBar` gets the form with `isDirty` and `discard` replaced by those above; the form's own
  // would miss a chosen file.
  return (
    <Form form={form}>
      <Card>
        <div className="flex items-center gap-4">
          <UserAvatar {...picture} className="size-16 text-xl" />
          <div className="min-w-0 text-ink-soft text-sm">
            <p className="truncate font-semibold text-base text-ink">{user?.name}</p>
            <p className="truncate">{user?.email}</p>
            <p className="mt-1.5 flex flex-wrap items-center gap-2">
              {role && <RoleBadge role={role} />}
              {store?.store_name}
            </p>
          </div>
        </div>
      </Card>
      <div className="grid gap-4 md:grid-cols-2">
        <Card title="Personal Information" description="Update your personal information and contact details">
          <div className="flex flex-col gap-4 text-sm">
            <TextField
              form={form}
              name="name"
              label="Full Name"
              placeholder="Enter your full name"
              autoComplete="name"
            />
            <Field label="Email Address" hint="Email address cannot be changed for security reasons">
              <Input readOnly title="Email cannot be changed" value={user?.email ?? ''} />
            </Field>
            {role && (
              <div className="flex flex-col items-start gap-1.5">
                <p className="font-medium text-ink">Current Role</p>
                <RoleBadge role={role} />
                <p className="text-ink-faint text-xs">Role permissions are managed by administrators</p>
              </div>
            )}
            {store && (
              <div>
                <p className="mb-1 font-medium text-ink">Current Store</p>
                <p className="text-ink-soft">{store.store_name}</p>
                <p className="text-ink-faint text-xs">{store.full_address || store.address}</p>
              </div>
            )}
          </div>
        </Card>
        <Card
          title="Profile Picture"
          description="Select your picture to upload a new one, or paste a link to an image"
        >
          <div className="flex flex-col items-center gap-4">
            <button
              type="button"
              title="Upload a profile picture"
              aria-label="Upload a profile picture"
              className="group relative flex cursor-pointer rounded-full"
              onClick={upload}
            >
              <UserAvatar {...picture} className="size-28 text-3xl" />
              <span className="absolute inset-0 grid place-items-center rounded-full bg-ink/70 font-medium text-sm text-surface opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100">
                Change
              </span>
            </button>
            <div className="flex gap-2">
              <Button
                icon={<Upload />}
                className={CHOSEN}
                aria-pressed={avatarType === 'upload'}
                onClick={upload}
              >
                Upload Image
              </Button>
              <Button
                icon={<Link2 />}
                className={CHOSEN}
                aria-pressed={avatarType === 'url'}
                onClick={() => chooseType('url')}
              >
                Image URL
              </Button>
            </div>
            {chooser}
            {avatarType === 'url' && (
              <TextField
                form={form}
                name="avatar"
                type="url"
                label="Image URL"
                className="w-full"
                placeholder="https://example.com/me.jpg"
                hint="Enter a direct link to an image file (JPG, PNG, etc.)"
              />
            )}
          </div>
        </Card>
      </div>
      <SaveBar form={{ ...form, formState: { isDirty }, discard }} />
    </Form>
  )
}

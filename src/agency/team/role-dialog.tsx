/*
 * Edits one member's role and the sections they can open, in a single form backed by two separate
 * backend calls. On saving, the chosen sections are merged with a fresh reading of the member, and
 * then the role and the sections are written one after the other in an order that depends on the
 * member's current role. Because the first write may succeed and the second fail, the member list
 * is invalidated on errors too. The list of the user's own agencies is invalidated as well, since
 * it carries the role and capabilities that the portal checks.
 */
import { useQueryClient } from '@tanstack/react-query'
import * as z from 'zod'
import { userAgenciesQuery } from '@/foundation/auth/user-agencies'
import { explainedAs } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { RadioField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Checkbox } from '@/ui/checkbox'
import { useAgency } from '../use-agency'
import {
  AGENCY_CAPABILITY_SECTIONS,
  AGENCY_ROLE_DESCRIPTIONS,
  AGENCY_ROLE_LABELS,
  AGENCY_ROLES,
  DEFAULT_AGENCY_CAPABILITIES,
  namedSections,
} from './team-roles'
import {
  type AgencyMember,
  agencyMembersQuery,
  listAgencyMembers,
  setAgencyMemberCapabilities,
  setAgencyMemberRole,
} from './team-service'

/**
 * The role must be one of the known ones, but sections are plain strings, so a stored section
 * without a checkbox here passes validation and is kept.
 */
const schema = z.object({ role: z.enum(AGENCY_ROLES), sections: z.array(z.string()) })

export function RoleDialog({ member, onClose }: { member: AgencyMember; onClose: () => void }) {
  const { agency } = useAgency()
  const who = member.name || member.email
  const queryClient = useQueryClient()
  const { queryKey } = agencyMembersQuery(agency.id)
  const save = useAppMutation({
    mutationFn: async ({ role, sections: chosenSections }: z.output<typeof schema>) => {
      // Reduces a member to the shape that is merged. Someone with "all" yields an empty list, the
      // same form that the checkboxes use for the role's default.
      const sectionsOf = (one: AgencyMember) => ({ sections: namedSections(one.capabilities) })
      // Reads the whole list and picks the member by user_id. If they are no longer in it, the row
      // that the dialog was opened with stands in.
      const readAgain = async () =>
        sectionsOf(
          (await listAgencyMembers(agency.id)).find(({ user_id }) => user_id === member.user_id) ?? member,
        )
      // Passes what was chosen, what the dialog started from and a way to read the present state;
      // only the merged sections are written below.
      const { sections } = await mergedRecord({ sections: chosenSections }, sectionsOf(member), readAgain)
      // Each step evaluates to false when it has nothing to do. Admin to member sets the role and
      // then the sections; owner to member does the sections first; a change to owner sends just
      // the role, as owners have no sections to choose.
      const steps = [
        () => role !== member.role && setAgencyMemberRole(agency.id, member.user_id, role),
        () => role !== 'owner' && setAgencyMemberCapabilities(agency.id, member.user_id, sections),
      ]
      // An owner who steps down can't choose their sections afterwards.
      if (member.role === 'owner') steps.reverse()
      // Runs strictly in order: a rejected step ends the loop, so the second write never happens
      // after a failed first one. Awaiting the false of a skipped step does nothing.
      for (const step of steps) await step()
    },
    // The member may be the one who is signed in.
    invalidates: [queryKey, userAgenciesQuery.queryKey],
    successToast: (_, { role }) => ({
      title: 'Team member updated',
      description: `${who} is now ${AGENCY_ROLE_LABELS[role]}.`,
      variant: 'success',
    }),
    errorToast: explainedAs('Could not update this member'),
    onClose,
    // An invalidated query keeps its old rows when the new fetch fails. Resetting drops them, so
    // the stale list disappears; the promise is deliberately not awaited.
    onSuccess: () => {
      // Whoever steps down without the Team section can't load the list again, and would still be shown as an owner.
      if (queryClient.getQueryState(queryKey)?.status === 'error') void queryClient.resetQueries({ queryKey })
    },
    // The role has changed even if only its sections were refused.
    onError: () => queryClient.invalidateQueries({ queryKey }),
  })
  const form = useZodForm({
    schema,
    defaultValues: { role: member.role, sections: namedSections(member.capabilities) },
    onSubmit: save.mutateAsync,
  })
  // Watching the form renders the dialog again on each change, so the checkboxes, the "Adjusted"
  // mark and the default's label follow the current choice.
  const { role, sections } = form.watch()
  // setValue doesn't mark a field as dirty unless told to. A change of role also comes through
  // here and replaces the ticks: member gives merchants and support, while admin gives none
  // because its default is "all".
  const setSections = (next: string[]) => form.setValue('sections', next, { shouldDirty: true })
  const label = AGENCY_ROLE_LABELS[role]
  return (
    <FormDialog
      form={form}
      title="Change role"
      description={who}
      submitLabel="Save"
      pendingLabel="Saving…"
      onClose={onClose}
    >
      <RadioField
        form={form}
        name="role"
        label="Role"
        options={AGENCY_ROLES.map((value) => ({
          value,
          label: AGENCY_ROLE_LABELS[value] + (value === member.role ? ' — current' : ''),
          hint: AGENCY_ROLE_DESCRIPTIONS[value],
        }))}
        onValueChange={() => setSections(namedSections(DEFAULT_AGENCY_CAPABILITIES[form.getValues('role')]))}
      />
      {role !== 'owner' && (
        <fieldset className="flex flex-col gap-2.5">
          <legend className="mb-2.5 flex w-full justify-between font-medium text-ink text-sm">
            What they can open
            <span className="font-normal text-ink-faint">
              {sections.length ? 'Adjusted' : `${label} default`}
            </span>
          </legend>
          {AGENCY_CAPABILITY_SECTIONS.map(({ value, ...texts }) => (
            <Checkbox
              key={value}
              {...texts}
              checked={sections.includes(value)}
              onCheckedChange={(checked) =>
                setSections(checked ? [...sections, value] : sections.filter((one) => one !== value))
              }
            />
          ))}
          {sections.length === 0 && (
            <p className="text-ink-soft text-xs">{`Nothing ticked, so they keep the ${label.toLowerCase()} default.`}</p>
          )}
        </fieldset>
      )}
      <p className="text-ink-faint text-xs">
        Only an owner can grant or revoke the owner role or decide what someone can open, and an agency always
        keeps at least one owner.
      </p>
    </FormDialog>
  )
}

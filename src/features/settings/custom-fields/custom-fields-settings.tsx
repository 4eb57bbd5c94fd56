/*
 * Lists the custom fields defined for one record type at a time and lets a user with the right
 * permission add, edit or delete them. The chosen record type drives the query, the delete
 * mutation, the editor dialog and the text of the empty list, so all of them switch together with
 * the tab. Adding and editing go through the `editor` state, deleting through a confirmation and
 * then the mutation, which names the custom fields of that record type for invalidation. Two
 * checks decide about the row buttons: the user's permission for the whole list, and the owner
 * scope for each field.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Plus, TextCursorInput, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  CUSTOM_FIELD_ENTITY_LABELS,
  CUSTOM_FIELD_ENTITY_OPTIONS,
  CUSTOM_FIELD_TYPE_LABELS,
  type CustomFieldDefinition,
  type CustomFieldEntity,
  deleteCustomFieldDefinition,
  getCustomFieldsForEntity,
} from '@/services/custom-fields'
import { customFieldsKey } from '@/shared/custom-fields/custom-fields-key'
import { QueryState } from '@/shared/lists/query-state'
import { ReadOnlyNotice } from '@/shared/rights/read-only'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SectionHeading } from '../section-heading'
import { CustomFieldEditorDialog } from './custom-field-editor-dialog'

/** The store's agency or marketplace defined it, and only they may change it. */
const isManaged = ({ owner_scope }: CustomFieldDefinition) => owner_scope !== 'store'

/**
 * Shoppers of detail see the stored name here, not the label: `fabric` for a field of the store,
 * `fabric · defined by your platform` for a managed one. The wide table and the secondary line of
 * the list share it.
 */
const keyLine = (field: CustomFieldDefinition) =>
  isManaged(field) ? `${field.field_name} · defined by your platform` : field.field_name

const requiredBadge = ({ is_required }: CustomFieldDefinition) =>
  is_required ? <Badge tone="brand">Required</Badge> : <Badge>Optional</Badge>

/**
 * Columns marked `hidden` for mobile lose nothing there, since the list gets the same content
 * again as `primary`, `secondary` and `trailing`. A change to the field or required cell therefore
 * has to reach those props too.
 */
const COLUMNS: DataListColumn<CustomFieldDefinition>[] = [
  {
    key: 'field',
    header: 'Field',
    mobile: 'hidden',
    cell: (field) => (
      <>
        <p className="font-medium text-ink">{field.field_label}</p>
        <p className="text-ink-faint text-xs">{keyLine(field)}</p>
      </>
    ),
  },
  {
    key: 'type',
    header: 'Type',
    mobile: 'meta',
    // Only fields with choices get the count: three options add ` · 3 options` to the type's
    // label, an empty list adds nothing. The destructuring needs `field_options` to be a list, not
    // null.
    cell: ({ field_type, field_options: { length } }) =>
      `${CUSTOM_FIELD_TYPE_LABELS[field_type]}${length > 0 ? ` · ${length} options` : ''}`,
  },
  { key: 'required', header: 'Required', mobile: 'hidden', cell: requiredBadge },
  {
    key: 'public',
    header: 'Visible to shoppers',
    mobile: 'meta',
    cell: ({ is_public }) => (is_public ? <Badge tone="success">Shown</Badge> : <Badge>Private</Badge>),
  },
]

export function CustomFieldsSettings() {
  const storeId = useStoreId()
  const platformName = usePlatformDisplayName()
  // `loading` holds back the read-only notice until the permissions are known, so that it does not
  // flash up for somebody who may edit.
  const { hasAnyPermission, loading } = usePermissions()
  const mayEdit = hasAnyPermission(PERMISSIONS.MANAGE_SETTINGS)
  const { confirm, dialog } = useConfirmDialog()
  const [entity, setEntity] = useState<CustomFieldEntity>('products')
  // Three states in one value: null means closed, `{ field: null }` adds a new field, and `{ field
  // }` edits that one.
  const [editor, setEditor] = useState<{ field: CustomFieldDefinition | null } | null>(null)
  const query = useQuery({
    queryKey: customFieldsKey(storeId, entity),
    queryFn: () => getCustomFieldsForEntity(storeId, entity),
  })
  // The hook hands in the store's id, so callers pass just the field's name.
  const remove = useStoreMutation({
    mutationFn: async (storeId, fieldName: string) => {
      // A refusal comes back as an answer with `ok` false. Without the throw the mutation would
      // count it as a success.
      const answer = await deleteCustomFieldDefinition(storeId, entity, fieldName)
      if (!answer.ok) throw new Error(answer.error)
    },
    invalidates: [['custom-fields', entity]],
    errorToast: 'Could not delete the field',
  })

  // The label is only for the question; the deletion itself goes by `field_name`. Nothing is sent
  // until the dialog has been answered, and a declined one ends here.
  const askToDelete = async ({ field_label, field_name }: CustomFieldDefinition) => {
    const isConfirmed = await confirm({
      title: `Delete "${field_label}"?`,
      message: 'Any values already recorded for this field are deleted with it.',
      confirmLabel: 'Delete field',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) remove.mutate(field_name)
  }

  // Without the permission this yields false, which React renders as nothing. The heading asks for
  // the primary variant, the empty list for the plain one.
  const addButton = (variant?: 'primary') =>
    mayEdit && (
      <Button variant={variant} icon={<Plus />} onClick={() => setEditor({ field: null })}>
        Add field
      </Button>
    )

  // A managed field shows a note in place of its buttons, whatever the user's permission.
  // `pendingInput` holds the name being deleted, so only that row's button turns busy.
  const actions = (field: CustomFieldDefinition) =>
    isManaged(field) ? (
      <span className="text-ink-faint text-xs">Managed for you</span>
    ) : (
      <>
        <IconButton
          label={`Edit ${field.field_label}`}
          icon={<Pencil />}
          onClick={() => setEditor({ field })}
        />
        <IconButton
          label={`Delete ${field.field_label}`}
          icon={<Trash2 />}
          busy={remove.pendingInput === field.field_name}
          onClick={() => askToDelete(field)}
        />
      </>
    )

  // The editor is mounted only while it is open, so it starts afresh for each field. `dialog` has
  // to stay in the output, as it belongs to the `confirm` that `askToDelete` waits for.
  return (
    <div className="flex flex-col gap-4">
      {!mayEdit && !loading && <ReadOnlyNotice />}
      <SectionHeading
        title="Custom Fields"
        description={`Track information ${platformName} does not keep by default — a buyer's purchase-order number, a fabric composition, a cost centre. Fields you add appear on the record they belong to, in your exports, and in your API.`}
        actions={addButton('primary')}
      />
      <Tabs
        label="Record type"
        items={CUSTOM_FIELD_ENTITY_OPTIONS}
        value={entity}
        onValueChange={setEntity}
        className="md:[&>[role=tablist]]:flex-wrap md:[&>[role=tablist]]:gap-y-0"
      >
        <TabPanel value={entity}>
          <QueryState
            query={query}
            errorTitle="Could not load fields"
            empty={
              <EmptyState
                icon={<TextCursorInput />}
                title={`No custom fields on ${CUSTOM_FIELD_ENTITY_LABELS[entity].toLowerCase()} yet`}
                description="Add one to start recording your own information on these records."
                action={addButton()}
              />
            }
          >
            {(fields) => (
              <ResponsiveDataList
                label="Custom fields"
                items={fields}
                columns={COLUMNS}
                rowKey={(field) => field.field_name}
                primary={(field) => field.field_label}
                secondary={keyLine}
                trailing={requiredBadge}
                actionsHeader="Actions"
                actions={mayEdit ? actions : undefined}
              />
            )}
          </QueryState>
        </TabPanel>
      </Tabs>
      {editor && (
        <CustomFieldEditorDialog entity={entity} field={editor.field} onClose={() => setEditor(null)} />
      )}
      {dialog}
    </div>
  )
}

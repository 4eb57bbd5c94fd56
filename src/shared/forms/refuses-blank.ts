import * as z from 'zod'

/** The schema of a field, by its path; undefined where only the whole form knows, as with a union. */
function schemaAt(schema: unknown, [key, ...rest]: string[]): unknown {
  if (key === undefined) return schema
  if (schema instanceof z.ZodPipe) return schemaAt(schema.in, [key, ...rest])
  if (schema instanceof z.ZodObject) return schemaAt(schema.shape[key], rest)
  return schema instanceof z.ZodArray ? schemaAt(schema.element, rest) : undefined
}

/** Whether a form can't be sent while this field is blank. */
export function refusesBlank(schema: z.ZodType, name: string, blank: unknown): boolean {
  const field = schemaAt(schema, name.split('.'))
  return field instanceof z.ZodType && !field.safeParse(blank).success
}

/**
 * The rows of a select, each as JSON named `r`, for `json_agg`. The statement ends once they come to more than a response may
 * hold. Small rows aren't counted: it would take the embedded database longer than building them.
 */
export const jsonRows = (select: string, depth = 0) =>
  `(select case when pg_column_size(r) > 1000 then app.counted(r, ${depth}) else r end as r
    from (select row_to_json(r) as r from (${select}) r offset 0) r) r`

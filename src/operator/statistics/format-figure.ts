/** A count with digit grouping; "—" for one that could not be loaded. */
export const formatFigure = (figure: number | null | undefined) => figure?.toLocaleString('en-US') ?? '—'

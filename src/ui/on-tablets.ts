/** For a line of a table's cell that stands in for a column which is left out there (`tablet: 'hidden'`). */
export const ON_TABLETS = 'hidden group-data-sparse/list:block'

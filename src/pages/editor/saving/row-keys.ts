/** A row of a list while it is on the page. Its key stays with it wherever it is moved, and is never stored. */
export type Keyed<Row> = Row & Readonly<{ key: number }>;

export function withoutKey<Row extends object>({ key: _, ...row }: Row & { key?: number }): Omit<Row, 'key'> {
  return row;
}

interface Keys<Row> {
  newKey(): number;
  /** Equal for rows that say the same. */
  formOf?(row: Row): string;
}

/**
 * What was read, in the rows that are on the page already: the caret, what is selected and a file that is on its way stay
 * where they are. A row that has changed is known by its place.
 */
export function withKnownKeys<Row extends object>(
  rows: readonly Row[],
  known: readonly Keyed<Row>[],
  { newKey, formOf = JSON.stringify }: Keys<Row>,
): Keyed<Row>[] {
  const left: (string | null)[] = known.map((row) => formOf(withoutKey(row) as Row));
  const same = rows.map((row) => {
    const place = left.indexOf(formOf(row));
    if (place >= 0) left[place] = null;
    return known[place];
  });
  return rows.map((row, place) => {
    const before = same[place] ?? (left[place] ? known[place] : undefined);
    return { ...row, key: before?.key ?? newKey() };
  });
}

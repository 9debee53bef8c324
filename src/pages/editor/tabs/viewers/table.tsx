import type { ComponentChildren } from 'preact';

export interface Column {
  label: string;
  /** Numbers stand below each other by their ends. */
  isNumber?: boolean;
  icon?: ComponentChildren;
  /** Of the table's width, in per cent. Else as wide as it must. */
  share?: number;
  isSorted?: boolean;
}

interface TableProps {
  columns: readonly Column[];
  /** Rows. */
  children: ComponentChildren;
}

/** Its head stays in sight below the tabs. */
export function Table({ columns, children }: TableProps) {
  return (
    <table class="vw-table">
      <thead>
        <tr>
          {columns.map(({ label, isNumber, icon, share, isSorted }) => (
            <th
              key={label}
              class={isNumber ? 'vw-number' : undefined}
              style={share ? { inlineSize: `${share}%` } : undefined}
              aria-sort={isSorted ? 'descending' : undefined}
            >
              {icon}
              {label}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
    </table>
  );
}

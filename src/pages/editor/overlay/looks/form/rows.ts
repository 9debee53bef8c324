import type { IconName } from '../../../ui/index.ts';

/** What a form of looks is made of. How far a setting goes, and where it begins, is the setting's own matter. */

export interface SettingRow<Settings> {
  key: keyof Settings & string;
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  isShown?(settings: Settings): boolean;
  /** It is there, and does nothing in this look. */
  isGrey?(settings: Settings): boolean;
  /** How far one press changes a number. */
  step?: number;
  unit?: string;
  /** "%" of a setting that is stored as a part of 1. */
  times?: number;
  /** What each value is called, in the order in which they are offered. */
  choices?: Readonly<Record<string, string>>;
  /** The choices stand side by side. */
  isOpen?: boolean;
  /** The colour of what is switched on or off. */
  colour?: keyof Settings & string;
  placeholder?: string;
}

/** Settings that belong together, on one line. */
export interface RowGroup<Settings> {
  label: string;
  parts: readonly SettingRow<Settings>[];
  /** Stands between the parts: "×". */
  sign?: string;
  isShown?(settings: Settings): boolean;
}

export interface FormColumn<Settings> {
  title?: string;
  icon?: IconName;
  rows: readonly (SettingRow<Settings> | RowGroup<Settings>)[];
}

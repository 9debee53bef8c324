/**
 * What an overlay's module on the member site says of it: its settings, from which the editor makes the card's form, and
 * what a test can send. All of it comes from outside, and a newer site may say more.
 */
export interface CardDefinition {
  settings?: readonly CardField[];
  tests?: readonly CardTest[];
}

/** What is stored of a card, by the keys of its fields. What was never changed is missing. */
export type CardValues = Readonly<Record<string, unknown>>;

export interface CardField {
  k: string;
  /** Absent, or one that this version doesn't know: a whole number. */
  type?: string;
  /** The key stands in for it. */
  label?: string;
  def?: unknown;
  hint?: string;
  /** The field is seen while all of this holds. */
  showIf?: CardCondition | readonly CardCondition[];
  /** It stands in the row of another field, which names it. */
  inRow?: boolean;
  /** Choices, each with its name or for both. */
  values?: readonly unknown[];
  /** Two colours each: "#rrggbb,#rrggbb". */
  presets?: readonly string[];
  /** Of a number, or `max` as the length of a text. */
  min?: number;
  max?: number;
  /** The slider ends here; larger numbers are typed. */
  slideMax?: number;
  unit?: string;
  /** Lines of a text, or how many short texts stand side by side, and their length. */
  rows?: number;
  parts?: number;
  partMax?: number;
  /** It switches a video that can be tried. `sound` is the key of the video's own sound switch. */
  play?: boolean;
  playLabel?: string;
  sound?: string;
  /** What stands beside each choice: kinds of triggers, or a picture whose address has "{v}" in the choice's place. */
  ticons?: Readonly<Record<string, string>>;
  pics?: string;
  /** Of a text in a window of its own, as markup. */
  title?: string;
  html?: string;
  /** Of lists to draw from: what puts stored values right, the words of the list, and an entry's colour. */
  norm?(value: unknown, values: CardValues): unknown;
  ph?: string;
  add?: string;
  sub?: string;
  addSub?: string;
  colOf?(entry: unknown, index: number): unknown;
}

export interface CardCondition {
  k?: string;
  /** The value, or a list of those that will do. */
  in?: unknown;
}

/** What a test sends: one gift, unless it says something else. */
export interface CardTest {
  label?: string;
  /** The same on the button. */
  short?: string;
  sub?: string;
  /** What the gift is to cost at least, or the setting that says it. */
  coins?: number;
  coinsFrom?: string;
  /** One of the card's own buttons, which is pressed in place of a gift. */
  act?: string;
  kind?: 'comment' | 'gift';
}

const WORDS: Readonly<Record<string, string>> = { win: '勝ち', lose: '負け', cut: '途中まで' };

/** The member site decides how a battle went. What it doesn't name is a draw. */
export function resultWord(result: string): string {
  return WORDS[result] ?? '引き分け';
}

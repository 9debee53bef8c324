import { type ReadonlySignal, signal } from '@preact/signals';
import { pcToast, type SaveStateValue } from '../../ui/index.ts';
import { type PhoneGame, phoneGame } from './phone-game.ts';

/** What is told besides the saves: a switch, a trial, a refusal. */
type News = Extract<SaveStateValue, { message: string }>;

const news = signal<News | null>(null);
/** What the last press led to. */
export const screenNews: ReadonlySignal<News | null> = news;

export function tellNews(told: News): void {
  news.value = told;
}

/** An answer may come late. On another set's page it would seem to be about a rule there: only a failure is still told. */
export function tellAnswer({ rules }: PhoneGame, told: News): void {
  if (phoneGame.peek()?.rules === rules) tellNews(told);
  else if (told.is === 'failed') pcToast(told.message);
}

export function forgetNews(): void {
  news.value = null;
}

import { type ReadonlySignal, signal } from '@preact/signals';
import type { SaveStateValue } from '../../ui/index.ts';

/** What is told besides the saves: a switch, a trial, a refusal. */
type News = Extract<SaveStateValue, { message: string }>;

const news = signal<News | null>(null);
/** What the last press led to. */
export const screenNews: ReadonlySignal<News | null> = news;

export function tellNews(told: News): void {
  news.value = told;
}

export function forgetNews(): void {
  news.value = null;
}

/** What the streamer enters to sell a work. It stays as long as the page lives. */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { SellerWork, WorkKind, WorkPlan } from '../../../../../rules/editor/store-records.ts';
import type { Platform } from '../../../../../rules/platforms.ts';
import { scrollToTop } from '../place.ts';
import { mine } from '../store-list.ts';
import type { Photo } from './photos.ts';

export interface WorkForm {
  kind: WorkKind;
  pay: 'free' | WorkPlan;
  platforms: readonly Platform[];
  title: string;
  description: string;
  price: string;
  rights: boolean;
  terms: boolean;
  photos: readonly Photo[];
  video: { file: File; seconds: number } | null;
  zip: File | null;
  /** The work that a better version is handed in for. */
  fix: Fix | null;
}

interface Fix {
  id: number;
  /** "replaces" a work that buyers have, or is the next try of one that wasn't let in. */
  mode: 'replaces' | 'redo';
  title: string;
  /** Kind and price are the work's own. */
  isLocked: boolean;
}

const EMPTIED = { title: '', description: '', fix: null };
const NO_FILES = { photos: [], video: null, zip: null };

const form = signal<WorkForm>({
  ...EMPTIED,
  ...NO_FILES,
  kind: 'overlay',
  pay: 'free',
  platforms: [],
  price: '',
  rights: false,
  terms: false,
});
export const workForm: ReadonlySignal<WorkForm> = form;

export function enter(fields: Partial<WorkForm>): void {
  form.value = { ...form.peek(), ...fields };
}

/** One request at a time about the creator: the terms, the payee, a payout or an upload. */
export const running = signal<'agree' | 'payee' | 'payout' | 'upload' | null>(null);
export const isUploading = computed(() => running.value === 'upload');

export interface Message {
  text: string;
  kind: 'bad' | 'good' | 'neutral';
  /** From 0 to 100 while something is being sent. */
  percent?: number;
}

const shown = signal<Message | null>(null);
export const message: ReadonlySignal<Message | null> = shown;

export function say(news: Message | null): void {
  shown.value = news;
}

export function complain(text: string): void {
  say({ text, kind: 'bad' });
  showMessage();
}

/** What was pressed may stand far above it. By then it is drawn. */
export function showMessage(): void {
  requestAnimationFrame(() => document.querySelector('.store-news')?.scrollIntoView({ block: 'nearest' }));
}

/** What was begun of another work before this one came to be fixed. */
let begun: WorkForm | null = null;

function isBegun({ title, description, photos, zip, video }: WorkForm): boolean {
  return Boolean(title || description || photos.length > 0 || zip || video);
}

/** Photos, video and zip must be chosen anew: the earlier ones lie at the member site. */
export function beginFix(work: SellerWork, mode: Fix['mode']): void {
  const { id, title, description = '', kind, price, plan, platforms, replaces } = work;
  const isVersion = (mine.peek()?.works ?? []).some((one) => one.id === replaces);
  const before = form.peek();
  // After the site's check has stopped a work, the form still has it.
  if (!before.fix) begun = isBegun(before) && before.title !== title ? before : null;
  if (before !== begun) releasePhotos();
  enter({
    ...NO_FILES,
    fix: { id, mode, title, isLocked: mode === 'replaces' || isVersion },
    kind,
    pay: price === 0 ? 'free' : plan,
    platforms,
    title,
    description,
    price: price > 0 ? String(price) : '',
  });
  say(null);
  scrollToTop();
}

export function endFix(): void {
  if (begun) emptyForm();
  else enter({ ...EMPTIED, price: '' });
  say(null);
}

/** Goes on with what was begun before. Else the next work begins with the same kind, price and sites. */
export function emptyForm(): void {
  releasePhotos();
  enter(begun ?? { ...EMPTIED, ...NO_FILES });
  begun = null;
}

function releasePhotos() {
  for (const { preview } of form.peek().photos) URL.revokeObjectURL(preview);
}

/** How a creator is shown to buyers. What is typed stays until it is saved, or the form is opened again. */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { CreatorProfile, LinkSite } from '../../../../../rules/editor/store-records.ts';
import { shaped } from '../../../../../rules/shape.ts';
import { plainLetters } from '../../../../../rules/text.ts';
import { shownView } from '../../../frame/tabs.ts';
import { reasonOf } from '../../../saving/request.ts';
import { pcToast } from '../../../ui/index.ts';
import { openStore, showView, view } from '../place.ts';
import { askStore } from '../request.ts';
import { PROFILE } from '../shapes.ts';
import { changeMine, mine, mineState, readMine } from '../store-list.ts';

type Origin = 'list' | 'sell' | 'partner';
type ProfileField = 'name' | 'bio' | 'invoiceNo' | LinkSite;
type Texts = Readonly<Record<ProfileField, string>>;

const LOGO_TYPES = ['image/png', 'image/jpeg', 'image/webp'];
const LARGEST_LOGO = 2 * 1024 * 1024;

/** A field that isn't here shows what is saved. */
const typed = signal<Partial<Texts>>({});
const message = signal('');
const isSavingNow = signal(false);
const chosen = signal<{ file: File; preview: string } | null>(null);
const origin = signal<Origin>('list');

export const problem: ReadonlySignal<string> = message;
export const isSaving: ReadonlySignal<boolean> = isSavingNow;
/** The icon that goes with the next save. */
export const newLogo: ReadonlySignal<{ preview: string } | null> = chosen;
export const openedFrom: ReadonlySignal<Origin> = origin;

/** Where a creator finds the profile, if that isn't the store. There is one form of it. */
interface ProfilePlace {
  open(): void;
  /** Called when the profile is saved. */
  close(): void;
}

let place: ProfilePlace | null = null;

export function registerProfilePlace(other: ProfilePlace): void {
  place = other;
}

export function openProfile(from: 'list' | 'sell'): void {
  message.value = '';
  typed.value = {};
  origin.value = place && from === 'list' ? 'partner' : from;
  if (place) place.open();
  else showView('profile');
}

/** Without what was typed or chosen before. */
export function beginProfile(from: Origin): void {
  message.value = '';
  typed.value = {};
  setLogo(null);
  origin.value = from;
}

export function profileTexts(): Texts {
  const { name, bio = '', invoiceNo = '', links = {} }: CreatorProfile = mine.value?.shop ?? { name: '' };
  const { x = '', tiktok = '', youtube = '', twitch = '', kick = '' } = links;
  return { name, bio, invoiceNo, x, tiktok, youtube, twitch, kick, ...typed.value };
}

export function typeProfile(field: ProfileField, text: string): void {
  typed.value = { ...typed.peek(), [field]: text };
}

export function chooseLogo(file: File | null): void {
  if (!file) return;
  message.value = '';
  if (!LOGO_TYPES.includes(file.type)) message.value = 'アイコンは PNG・JPEG・WebP にしてください';
  else if (file.size > LARGEST_LOGO) message.value = 'アイコンは 2MB までです';
  else setLogo({ file, preview: URL.createObjectURL(file) });
}

function setLogo(logo: typeof chosen.value) {
  if (chosen.peek()) URL.revokeObjectURL(chosen.peek()?.preview ?? '');
  chosen.value = logo;
}

export async function saveProfile(): Promise<void> {
  if (isSavingNow.peek()) return;
  const savedAt = shownView.peek();
  isSavingNow.value = true;
  message.value = '';
  message.value = (await saveTexts()) || (await saveLogo());
  isSavingNow.value = false;
  if (message.peek()) return;
  pcToast('プロフィールを保存しました');
  // Whoever typed on meanwhile isn't done, and whoever went elsewhere stays there.
  if (Object.keys(typed.peek()).length > 0 || chosen.peek()) return;
  place?.close();
  if (origin.peek() !== 'sell') return;
  if (place && shownView.peek() === savedAt) openStore('sell');
  else if (view.peek() === 'profile') showView('sell');
}

/** Gives what went wrong. */
async function saveTexts(): Promise<string> {
  // The site takes the whole profile, and another tab may have changed the rest of it.
  await readMine();
  const state = mineState.peek();
  if (state.is === 'failed') return reasonOf(state);
  const sent = profileTexts();
  const { name, bio, invoiceNo, x, tiktok, youtube, twitch, kick } = sent;
  const links = [x, tiktok, youtube, twitch, kick].map(plainLetters).filter(Boolean);
  const answer = await askStore('PUT', 'shop/profile', {
    body: { name, bio, links, invoiceNo: plainLetters(invoiceNo) },
  });
  if (!answer.ok) return reasonOf(answer);
  const { shop } = answer.data;
  if (shop) changeMine({ shop: shaped(PROFILE, shop) });
  const newer = Object.entries(typed.peek()).filter(([field, text]) => text !== sent[field as ProfileField]);
  typed.value = Object.fromEntries(newer);
  return '';
}

async function saveLogo(): Promise<string> {
  const logo = chosen.peek();
  if (!logo) return '';
  const body = logo.file.slice(0, logo.file.size, 'application/octet-stream');
  const answer = await askStore('PUT', 'shop/logo', { body });
  if (!answer.ok) return answer.message || 'アイコンを送れませんでした';
  // The seller's data know where it lies now.
  await readMine();
  if (chosen.peek() === logo) setLogo(null);
  return '';
}

import type { Platform } from '../platforms.ts';

/** The creators' store, as the member site tells the editor of it. Prices are whole yen, times milliseconds. */

/** An overlay page, a game in the streaming software, a game for the PC. */
export type WorkKind = 'overlay' | 'game' | 'exe';
/** Bought once, or paid each month. */
export type WorkPlan = 'once' | 'month';

export type StoreList = Readonly<{
  works: readonly StoreWork[];
  /** Works that the store has stopped. */
  gone: readonly GoneWork[];
  /** By the creator's id. */
  shops: Readonly<Record<string, CreatorProfile>>;
  signedIn: boolean;
}>;

export type StoreWork = Readonly<{
  id: number;
  kind: WorkKind;
  kindLabel: string;
  title: string;
  description?: string | null;
  /** The creator's name, id and logo. */
  by?: string | null;
  shop?: number | null;
  logo?: string | null;
  thumb?: string | null;
  /** 0 is free. */
  price: number;
  plan: WorkPlan;
  platforms: readonly Platform[];
  runs: 'web' | 'pc';
  /** How many members use it. */
  uses: number;
  isNew: boolean;
  publishedAt: number;
  owned: boolean;
  sub?: Subscription | null;
}>;

export type Subscription = Readonly<{
  /** The payment failed, and the work is stopped until that is put right. */
  paused: boolean;
  /** Until when a work that was cancelled still runs. 0 when it wasn't. */
  cancelAt: number;
}>;

export type GoneWork = Pick<StoreWork, 'id' | 'title' | 'by' | 'kind' | 'kindLabel' | 'thumb'> &
  Readonly<{ refunded: boolean }>;

/** Where else a creator is found. */
export type LinkSite = 'x' | 'tiktok' | 'youtube' | 'twitch' | 'kick';

export type CreatorProfile = Readonly<{
  name: string;
  bio?: string;
  links?: Readonly<Partial<Record<LinkSite, string>>>;
  logo?: string | null;
  invoiceNo?: string;
}>;

/** What a member sells, or needs to begin with it. */
export type SellerData = Readonly<{
  signedIn: boolean;
  /** The member's own id as a creator. */
  me?: number;
  /** May offer works, and so has a profile. */
  canSell?: boolean;
  shop?: CreatorProfile | null;
  works: readonly SellerWork[];
  creator?: Creator | null;
  /** In bytes. */
  limits?: Readonly<Partial<Record<'thumb' | 'video' | 'zip', number>>>;
}>;

export type SellerWork = Readonly<{
  id: number;
  title: string;
  description?: string;
  kind: WorkKind;
  price: number;
  plan: WorkPlan;
  platforms: readonly Platform[];
  status: WorkStatus;
  statusLabel: string;
  owners?: number;
  /** In yen, so far. */
  sales?: number;
  /** The work whose place this version takes once it has passed the review. */
  replaces?: number | null;
  /** What the automatic check has found. */
  ng?: readonly string[];
  reviewNote?: string;
  thumb?: string | null;
}>;

export type WorkStatus =
  | 'uploading'
  /** Stopped by the automatic check. */
  | 'ng'
  /** For the review. */
  | 'waiting'
  | 'ok'
  /** Sent back by the review. */
  | 'back'
  /** Stopped by its creator. */
  | 'off'
  /** Stopped by the store. */
  | 'stopped';

export type Residence = 'jp' | 'abroad';

export type Creator = Readonly<{
  /** Anything but these two: the terms aren't agreed to yet. */
  state: 'approved' | 'revoked' | 'none';
  /** Creators outside Japan are taken, too. */
  abroad?: boolean;
  termsHtml?: string;
  residence?: Residence;
  paypalEmail?: string;
  /** The bank account, as far as it is registered. `due`: how much is still to be filled in. */
  payout?: Readonly<{ state: 'none' | 'begun' | 'active'; label?: string; due?: number }>;
  balance?: Balance | null;
}>;

export type Balance = Readonly<{
  /** Can be paid out now. */
  ready: number;
  fee: number;
  tax: number;
  /** What of it the creator receives. */
  get: number;
  waiting: number;
  nextReadyAt?: number;
  sending: number;
  /** When what is ready lapses. */
  expireAt?: number;
  /** When it is paid out without being asked for. */
  autoAt?: number;
  canRequest: boolean;
  years?: readonly Readonly<{ year: number; paid: number; tax: number }>[];
}>;

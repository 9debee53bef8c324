import type { CardValues } from '../../../src/rules/overlay/card-definition.ts';
import type { Platform } from '../../../src/rules/platforms.ts';

/** What happens on stage, as the member site tells its overlays. */
export type StageEvent = { who: string; face: string } & (
  | ({ is: 'gift'; count: number } & SampleGift)
  | { is: 'comment'; text: string }
  | { is: 'like'; count: number }
  | { is: 'follow' }
  | { is: 'subscribe'; count: number }
  /** A rule has had the site draw from one of the card's lists. */
  | { is: 'drawn'; tpl: number; place: number }
);

export interface SampleGift {
  name: string;
  picture: string;
  coins: number;
}

/** One of the five ways in which the practice overlays show that a setting works. */
export interface Drawing {
  /** The settings, as often as they change: nothing begins anew. */
  look(values: CardValues): void;
  take(event: StageEvent): void;
  /** Empties what was gathered. */
  clear?(): void;
  /** One of the card's own buttons. */
  act?(key: string): void;
  /** A video that runs until it is stopped. */
  play?(key: string, isOn: boolean): void;
}

/** `kind`: of the overlay, for several share a drawing. */
export type CreateDrawing = (stage: HTMLElement, kind: string) => Drawing;

/** What the site writes into the page. */
export interface CardPage {
  kind: string;
  /** The member site's address: the editor frames this page from another place. */
  site: string;
  token: string;
  isPreview: boolean;
  settings: CardValues;
  /** What viewers send on each site. */
  gifts: Readonly<Record<Platform, readonly SampleGift[]>>;
}

export function make(parent: Element, look: string, text = ''): HTMLElement {
  const element = document.createElement('div');
  element.className = look;
  element.textContent = text;
  parent.append(element);
  return element;
}

export function makePicture(parent: Element, look: string, address: string): HTMLImageElement {
  const picture = document.createElement('img');
  picture.className = look;
  picture.src = address;
  parent.append(picture);
  return picture;
}

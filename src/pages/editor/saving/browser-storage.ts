import { asList } from '../../../rules/values.ts';

/** What this browser keeps from one start of the page to the next. Without it the page only forgets. */

export function remember(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
  } catch {
    // Full, or switched off.
  }
}

export function remembered(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Of all that is kept, what begins so. */
export function rememberedNames(beginning: string): readonly string[] {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(beginning));
  } catch {
    return [];
  }
}

/** What was kept as JSON. Anything but a list reads as an empty one. */
export function rememberedList(key: string): readonly unknown[] {
  try {
    return asList(JSON.parse(remembered(key) ?? '[]'));
  } catch {
    return [];
  }
}

/** What another page has left here for this one, on its way to it. It is read once. */
export function leftHere(key: string): string | null {
  try {
    const text = sessionStorage.getItem(key);
    sessionStorage.removeItem(key);
    return text;
  } catch {
    return null;
  }
}

/** Until this window is closed, and not for the next start. */
export function rememberHere(key: string, text: string): void {
  try {
    sessionStorage.setItem(key, text);
  } catch {
    // Full, or switched off.
  }
}

export function rememberedHere(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

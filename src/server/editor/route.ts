import type { Request } from 'express';

/**
 * What the editor's page asks, by method and path. Where two fit, the first one answers.
 *
 * Nearly all of it is the member site's matter. Then the row says what is special about it, and an empty one is enough:
 * the site gets the same request, and the page the site's answer, a refusal too. A route that does more is a function.
 */
export type Routes = Readonly<Record<`${'GET' | 'POST' | 'PUT' | 'DELETE'} /${string}`, SiteRoute | SiteFile | Answer>>;

/** Gives the answer's JSON, or throws a `Refusal`. */
export type Answer = (asked: Asked) => object | Promise<object>;

/** An answer's stand-in: the feature that has the same route answers, as if it had been asked for this address. */
export class Onward {
  readonly address: string | undefined;

  constructor(address?: string) {
    this.address = address;
  }
}

export interface SiteRoute {
  /**
   * A write to what the program itself works with. The page hears that it is done when the change is here, so that the
   * next gift already runs the new rule. The text names the write in the log.
   */
  pull?: string;
  /** Done here before anything else, so that it holds without the site too. It may refuse. */
  first?(asked: Asked): void | Promise<void>;
  /** The site has refused it for good: takes back what `first` has done. */
  refused?(asked: Asked): void;
  /** Answers in the site's place while the streamer works without it. Absent: the data lie on the site alone. */
  local?: Answer;
  /** It is about one set: the one that the page names, else the active one. "told": the site learns which, too. */
  set?: 'known' | 'told';
  /** Goes to the site in place of the page's own body. */
  body?(asked: Asked): object;
  /** What the page gets in place of the site's answer. */
  answer?(said: Fields, asked: Asked): object;
  /** The site answers with a list. What the page gets in place of each of its entries. */
  each?(entry: Fields): Fields;
  /**
   * What the page gets when the site fails or refuses. The site's own `message` goes before this one, and after a write
   * its `error` too. An answer without a list that stands here is a failure.
   */
  failed?: Fields & { error: string };
  /** Gives another `message` than the one in `failed`, where it depends on what the page has sent. */
  failedFor?(asked: Asked): string | undefined;
  /** Where the site has much to do. */
  timeLimitMs?: number;
  /** The site answers in the streamer's language. */
  inLanguage?: true;
  /** The page sends a file of any size. It goes on to the site as it comes in. */
  upload?: true;
}

/** The site's file at the same address, as it is. */
export interface SiteFile {
  file: true;
  /** So long the browser keeps it, unless the site says otherwise. */
  freshSec?: number;
}

export type Fields = Readonly<Record<string, unknown>>;

export interface Asked extends Pick<Request, 'query'> {
  params: Readonly<Record<string, string>>;
  body: Fields;
  /** The set of a route with `set`, by its id here. Null when the streamer has none. */
  setId: number | null;
}

/** Ends a route with another answer than the one that was asked for. */
export class Refusal extends Error {
  readonly status: number;
  readonly fields: Fields;

  constructor(status: number, fields: Fields) {
    super(String(fields.error));
    this.status = status;
    this.fields = fields;
  }
}

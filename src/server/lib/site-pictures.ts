import { textOf } from '../../rules/text.ts';

type Fields = Readonly<Record<string, unknown>>;

/**
 * A record of the member site for a page. The browser can't load its pictures there, for it has no login, so their
 * addresses lead through `place` here.
 */
export function withLocalPictures(place: string, record: Fields, pictures: readonly string[]): Fields {
  const addresses = pictures.map((picture) => {
    const address = `${place}/${encodeURIComponent(textOf(record.id))}/${picture}`;
    return [`${picture}_url`, record[`${picture}_url`] ? address : null];
  });
  return { ...record, ...Object.fromEntries(addresses) };
}

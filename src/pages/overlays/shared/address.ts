/** What the page was asked to show. */
export const query = new URLSearchParams(location.search);

/** Shown in the editor, not on stream. */
export const isPreview = query.get('preview') === '1';

/** Reads its data itself. Else the server pushes it, or the editor hands it over. */
export const isPolling = query.get('poll') === '1';

/** Where the data of this page's set and look is read, new at each call so that no cache answers. */
export function dataAddress(): string {
  const asked = ['profileId', 'setId'].flatMap((key) => {
    const value = query.get(key);
    return value ? [[key, value]] : [];
  });
  return `/api/overlay/data?${new URLSearchParams([...asked, ['_t', String(Date.now())]])}`;
}

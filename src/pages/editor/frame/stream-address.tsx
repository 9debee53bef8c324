import { signal } from '@preact/signals';
import { boot, siteOrigin } from '../boot.ts';
import { isSiteAway } from '../saving/line.ts';
import { type Answer, ask } from '../saving/request.ts';
import { Button, CopyField, Icon } from '../ui/index.ts';
import { place } from './place.ts';

/** Where the streaming software finds the overlays, on whatever computer it runs: at the member site. */
const viewUrl = signal(place.inProgram || !boot.STUDIO_OT ? '' : `${siteOrigin()}/o/${boot.STUDIO_OT}`);

/** What the streamer can do about it. */
export function noStreamAddress(): string {
  return isSiteAway.value
    ? 'サイトにつながりません（インターネットを確かめてください）'
    : 'URL を準備中です。少し待ってからもう一度押してください';
}

/** A new token makes the old address useless at once, and nobody may copy that one. */
const LOOK_MS = 5_000;

/** `query` says which overlay: "?view=smart-bar". Empty until the program has its line to the site. */
export function streamAddress(query = ''): string {
  return viewUrl.value && viewUrl.value + query;
}

/** The part of it that says whose stream it is. Empty as long. */
export function overlayToken(): string {
  return /\/o\/([^/?#]+)/.exec(viewUrl.value)?.[1] ?? '';
}

type ReadAddress = () => Promise<Answer<{ viewUrl?: string | null }>>;
const readAddress: ReadAddress = () => ask('GET', '/api/web/relay-status');

/** `read`: of a page that asks elsewhere. */
export async function startStreamAddress(read = readAddress): Promise<void> {
  if (!place.inProgram) return;
  const { ok, data } = await read();
  if (ok) viewUrl.value = data.viewUrl ?? '';
  setTimeout(startStreamAddress, LOOK_MS, read);
}

interface StreamAddressProps {
  query?: string;
  /** The address itself is hidden, and only the button seen. */
  folded?: boolean;
  button?: string;
}

export function StreamAddress({ query, folded = false, button = 'URLをコピー' }: StreamAddressProps) {
  return (
    <CopyField
      label="配信ソフトに貼るURL"
      button={button}
      value={streamAddress(query)}
      folded={folded}
      missing={{ placeholder: '接続準備中...', reason: noStreamAddress() }}
    />
  );
}

const showHowToPaste = signal<(() => unknown) | null>(null);

/** Whoever can explain how an address gets into the streaming software. */
export function registerHowToPaste(show: () => unknown): void {
  showHowToPaste.value = show;
}

export function HowToPaste() {
  const { value: show } = showHowToPaste;
  return (
    show && (
      <Button kind="quiet" onPress={show}>
        貼り方
        <Icon name="next" />
      </Button>
    )
  );
}

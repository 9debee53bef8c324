import { useEffect, useState } from 'preact/hooks';
import { Button, copyText, pcToast } from '../../ui/index.ts';
import { isTokenMissing, maskedAddress, realAddress } from '../games/index.ts';

interface CopyAddressProps {
  /** "/quillhop/" */
  path: string;
  /** The game's gift list looks as it was set up here. */
  onPc?: boolean;
  /** With the address before it, masked: the page may be on stream. */
  label?: string;
  /** What the button says. */
  button?: string;
}

const SAID_MS = 1200;

/** Takes a game's real address along. */
export function CopyAddress({ path, onPc = false, label, button = 'URL をコピー' }: CopyAddressProps) {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), SAID_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);

  const copy = async () => {
    if (isTokenMissing()) return;
    const isDone = await copyText(realAddress(path, { onPc }));
    setCopied(isDone);
    if (!isDone) pcToast('コピーできませんでした。もう一度押してください');
  };
  const copyButton = (
    <Button dense icon={isCopied ? 'check' : 'copy'} onPress={copy}>
      {isCopied ? 'コピーしました' : button}
    </Button>
  );
  if (!label) return copyButton;
  return (
    <div class="game-address-row">
      <input class="field-box" readOnly aria-label={label} value={shownAddress(path, onPc)} />
      {copyButton}
    </div>
  );
}

function shownAddress(path: string, onPc: boolean): string {
  const address = maskedAddress(path);
  return onPc ? `${address}${address.includes('?') ? '&' : '?'}dev=pc` : address;
}

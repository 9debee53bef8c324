import { useEffect, useRef, useState } from 'preact/hooks';
import { pcToast } from '../floating/toast.tsx';
import { Button, IconButton } from '../parts/button.tsx';

const SAID_MS = 1200;

/** False when there is nothing to copy, or the browser refuses. */
export async function copyText(text: string): Promise<boolean> {
  if (!text) return false;
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

interface CopyFieldProps {
  value: string;
  /** What it is: "サーバーアドレス". */
  label: string;
  /** Words on the button, which then stands behind the field. */
  button?: string;
  /** Only the button is seen, and the field when copying fails. */
  folded?: boolean;
  /** For a text that is yet to come: what stands in its place, and what a press on the button says. */
  missing?: { placeholder: string; reason: string };
}

/** A text to take elsewhere. When it can't be copied it is selected, ready for Ctrl+C. */
export function CopyField({ value, label, button, folded = false, missing }: CopyFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  const [result, setResult] = useState<'none' | 'copied' | 'refused'>('none');
  useEffect(() => {
    if (result === 'refused') field.current?.select();
    if (result !== 'copied') return;
    const timer = setTimeout(() => setResult('none'), SAID_MS);
    return () => clearTimeout(timer);
  }, [result]);

  const copy = async () => {
    if (!value && missing) return pcToast(missing.reason);
    setResult('none');
    setResult((await copyText(value)) ? 'copied' : 'refused');
  };
  const isCopied = result === 'copied';
  return (
    <div class="copy">
      {(!folded || result === 'refused') && (
        <div class="copy-box">
          <input
            ref={field}
            readOnly
            aria-label={label}
            value={value}
            placeholder={missing?.placeholder}
            onFocus={(event) => event.currentTarget.select()}
          />
          {!button && !isCopied && <IconButton icon="copy" label="コピー" onPress={copy} />}
          {!button && isCopied && <span class="copy-said">コピー済</span>}
        </div>
      )}
      {button && (
        <Button kind={folded ? 'quiet' : 'normal'} icon={isCopied ? 'check' : 'copy'} onPress={copy}>
          {isCopied ? 'コピー済' : button}
        </Button>
      )}
    </div>
  );
}

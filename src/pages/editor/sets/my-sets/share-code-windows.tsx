import { useEffect, useRef, useState } from 'preact/hooks';
import { Button, CopyField, Icon, pcToast, TextField, Window } from '../../ui/index.ts';
import { doImportCode, isImportOpen, type SharedCode, sharedCode } from './share-codes.ts';

/** Answers why there is no new set. Empty when there is one. */
type TakeCode = (pasted: string) => Promise<string>;

/** Stands once in the page. */
export function ShareCodeWindows({ onTake = doImportCode }: { onTake?: TakeCode }) {
  return (
    <>
      {sharedCode.value && <ExportWindow {...sharedCode.value} />}
      {isImportOpen.value && <ImportWindow onTake={onTake} />}
    </>
  );
}

function ExportWindow({ code, actionCount = 0, excludedImages = 0, heading }: SharedCode) {
  return (
    <Window title="共有コードを書き出す" onClose={() => (sharedCode.value = null)}>
      <p>{heading ?? `セットの共有コード（${actionCount}アクション）`}</p>
      <CopyField label="共有コード" button="コピー" value={code} />
      {excludedImages > 0 && (
        <p class="share-note">
          <Icon name="warn" />
          {`画像 ${excludedImages}件は含まれていません（この端末にしか無い画像は共有できません）`}
        </p>
      )}
    </Window>
  );
}

function ImportWindow({ onTake }: { onTake: TakeCode }) {
  const [code, setCode] = useState('');
  const [wrong, setWrong] = useState('');
  const [isBusy, setBusy] = useState(false);
  const field = useRef<HTMLDivElement>(null);
  const isThere = useRef(true);
  useEffect(
    () => () => {
      isThere.current = false;
    },
    [],
  );
  const close = () => (isImportOpen.value = false);
  const take = async () => {
    setWrong('');
    setBusy(true);
    const reason = await onTake(code);
    // The site takes its time, and nobody has to watch it.
    if (!isThere.current) return reason && pcToast(reason);
    if (!reason) return close();
    setWrong(reason);
    setBusy(false);
    field.current?.querySelector('textarea')?.focus();
  };
  return (
    <Window
      title="共有コードを取り込む"
      onClose={close}
      foot={
        <Button kind="main" busy={isBusy} onPress={take}>
          取り込む
        </Button>
      }
    >
      <div ref={field}>
        <TextField
          multiline
          startsFocused
          label="共有コードを貼り付けてください"
          placeholder="QVR1. で始まる共有コード"
          value={code}
          wrong={wrong}
          onChange={setCode}
        />
      </div>
    </Window>
  );
}

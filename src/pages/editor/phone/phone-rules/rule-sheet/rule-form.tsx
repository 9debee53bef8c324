import { useEffect } from 'preact/hooks';
import { GiftWindow } from '../../../rules/gifts/window/index.ts';
import { ImageWindow } from '../../../rules/media/index.ts';
import { Cause } from './cause.tsx';
import type { RuleEditing } from './editing.ts';
import { Effect } from './effect.tsx';
import { Look } from './look.tsx';
import { pictureProblem, shownEditing } from './pictures.ts';

export function RuleForm({ editing }: { editing: RuleEditing }) {
  useEffect(() => {
    shownEditing.value = editing;
    return () => {
      shownEditing.value = null;
      pictureProblem.value = '';
    };
  }, [editing]);
  return (
    <>
      <Cause editing={editing} />
      <Effect editing={editing} />
      <Look editing={editing} />
      <GiftWindow />
      <ImageWindow />
    </>
  );
}

import { computed } from '@preact/signals';
import { useEffect, useRef, useState } from 'preact/hooks';
import { previewAddress } from '../../../frame/place.ts';
import { noStreamAddress, streamAddress } from '../../../frame/stream-address.tsx';
import { Button, copyText, FrameBox, Icon, IconButton, pcToast } from '../../../ui/index.ts';
import { FormSection, winNumbers } from '../../looks/index.ts';
import { overlayCard } from '../card/card.ts';
import { CardForm } from '../card/card-form.tsx';
import { lastChange } from '../card/last-change.ts';
import { previewNews } from '../card/preview-news.ts';

/** The overlay of wins alone. It belongs to the smart bar's numbers, so it has no card among the others. */
const ID = 'kit-win-goal';
const QUERY = `?view=${ID}`;

/** The member site's page: it has to be called. */
interface WinGoalPage {
  WinGoal?: { show(numbers: object): void };
}

const showNumbers = computed(() => {
  const numbers = winNumbers.value;
  return (page: Window) => (page as WinGoalPage).WinGoal?.show(numbers);
});

function WinGoalBox({ onSettings }: { onSettings(): unknown }) {
  const card = overlayCard(ID);
  const { box, width, height } = useSize();
  const copy = async () => {
    const address = streamAddress(QUERY);
    if (!address) pcToast(noStreamAddress());
    else pcToast((await copyText(address)) ? 'コピー済' : 'コピーできませんでした');
  };
  return (
    <section class="win-goal" aria-label="Win / ゴール">
      <header class="overlay-head">
        <h3>
          <Icon name="trophy" />
          Win / ゴール
        </h3>
        <IconButton icon="copy" label="コピー" onPress={copy} />
        <IconButton icon="gear" label="設定" onPress={onSettings} />
      </header>
      <div ref={box} class="win-goal-stage">
        {/* Drawn for a window twice as large, its page is as fine as the bar beside it. */}
        {card && height > 0 && (
          <FrameBox
            title="Win / ゴール"
            src={streamAddress() && previewAddress(`${QUERY}&preview=1`)}
            width={width * 2}
            height={height * 2}
            news={[previewNews(card).value]}
            onPage={showNumbers.value}
          />
        )}
      </div>
    </section>
  );
}

function useSize() {
  const box = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useEffect(() => {
    const { current } = box;
    if (!current) return;
    const observer = new ResizeObserver(() => {
      const { clientWidth: width, clientHeight: height } = current;
      setSize((last) => (last.width === width && last.height === height ? last : { width, height }));
    });
    observer.observe(current);
    return () => observer.disconnect();
  }, []);
  return { box, ...size };
}

function WinGoalForm({ onClose }: { onClose(): unknown }) {
  const card = overlayCard(ID);
  useEffect(() => void card?.read(), [card]);
  if (!card) return null;
  return (
    <FormSection
      title="Win / ゴールの設定"
      onClose={onClose}
      actions={
        <Button
          kind="quiet"
          icon="reload"
          title="表示設定を初期値に戻す"
          disabled={card.definition.value === null}
          onPress={card.reset}
        >
          設定を初期化
        </Button>
      }
    >
      <CardForm card={card} />
    </FormSection>
  );
}

export const winGoal = {
  Box: WinGoalBox,
  Form: WinGoalForm,
  lastChange: () => (lastChange.value?.id === ID ? lastChange.value.record : null),
};

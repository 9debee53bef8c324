import type { OverlaySettings } from '../../../rules/overlay/overlay-settings.ts';
import { StreamAddress } from '../../editor/frame/stream-address.tsx';
import { CounterCard } from '../../editor/live/counters/index.ts';
import { useSmartBarFrame } from '../../editor/overlay/looks/own-frames.tsx';
import { Button } from '../../editor/ui/index.ts';
import { lookNews, type OpenedLook, openedLook } from './looks.ts';

interface SmartBarProps {
  setId: number;
  onSettings(): unknown;
}

/** The numbers that run along the bottom of the stream. */
export function SmartBar({ setId, onSettings }: SmartBarProps) {
  const look = openedLook.value;
  const { width, height, frame } = useSmartBarFrame({
    src: look ? `/overlay?profileId=${look.id}&setId=${setId}&view=smart-bar` : '',
    news: [lookNews.value],
  });
  return (
    <div class="overlays-bars">
      <section class="overlay">
        <header class="overlay-head">
          <h3>スマートバー</h3>
          <span class="overlay-size">{`${width}×${height}`}</span>
          <div class="overlay-buttons">
            <StreamAddress folded query="?view=smart-bar" />
            <Button kind="quiet" icon="gear" onPress={onSettings}>
              設定
            </Button>
          </div>
        </header>
        {look && frame}
      </section>
    </div>
  );
}

/** Wins and their goal can be corrected where the bar shows them. */
export function Counters() {
  const items = openedLook.value?.record.value.value?.smartbarItems;
  return <CounterCard hasWin={!items || items.includes('win')} />;
}

/** Each press is a step of its own. What the server doesn't take is shown no longer. */
export async function arrangeMetrics(
  { record }: OpenedLook,
  fields: Pick<OverlaySettings, 'smartbarItems'>,
): Promise<void> {
  const smartbarItems = record.value.peek()?.smartbarItems;
  record.change(fields);
  const isSaved = await record.flush();
  // Perhaps it did arrive, so the former one is sent again.
  if (!isSaved && smartbarItems && record.value.peek()?.smartbarItems === fields.smartbarItems) {
    record.change({ smartbarItems }, { isStep: false });
  }
}

import type { OverlaySettings } from '../../../../rules/overlay/overlay-settings.ts';
import { METRIC_CATALOG, type MetricId, resolveSmartbarItems } from '../../../overlays/smart-bar/metrics.ts';
import { Button, DragList, Icon, IconButton, keyedText, Menu, useRowFocus } from '../../ui/index.ts';
import { changeSettings } from './settings.ts';

/** Which numbers the smart bar shows, and in which order. They are changed in the form, or right below the bar. */

const NAMES: Readonly<Record<MetricId, string>> = {
  uptime: '配信時間',
  follows: 'フォロー',
  coins: 'コイン',
  likes: 'いいね',
  size: 'サイズ',
  get win() {
    return keyedText('（勝ちの数の）Win', 'Win');
  },
  climbProgress: '登頂率',
};

interface MetricsProps {
  settings: OverlaySettings;
  /** Other pages keep their looks elsewhere. */
  onChange?(fields: Pick<OverlaySettings, 'smartbarItems'>): unknown;
}

function metricsOf({ settings, onChange = changeSettings }: MetricsProps) {
  const shown = resolveSmartbarItems(settings);
  const arrange = (smartbarItems: readonly MetricId[]) => onChange({ smartbarItems });
  return {
    shown,
    missing: (Object.keys(NAMES) as MetricId[]).filter((id) => !shown.includes(id)),
    arrange,
    add: (id: MetricId) => arrange([...shown, id]),
    remove: (id: MetricId) => arrange(shown.filter((one) => one !== id)),
  };
}

export function MetricList(props: MetricsProps) {
  const { shown, missing, arrange, add, remove } = metricsOf(props);
  // What adds one goes with it.
  const parts = useRowFocus<HTMLDivElement>();
  return (
    <div ref={parts} class="setting-fields">
      <h4>表示する指標（ドラッグで並べ替え）</h4>
      <DragList tight items={shown} keyOf={(id) => id} onMove={arrange}>
        {(id, order) => (
          <div class="metric">
            {order}
            <Drawing id={id} />
            <span class="metric-name">{NAMES[id]}</span>
            <IconButton danger icon="close" label="削除" disabled={shown.length === 1} onPress={() => remove(id)} />
          </div>
        )}
      </DragList>
      <h4>指標を追加</h4>
      {missing.length === 0 ? (
        <p class="setting-note">すべての指標を表示中です</p>
      ) : (
        <div class="metrics-missing">
          {missing.map((id) => (
            <Button key={id} dense icon="plus" onPress={() => add(id)}>
              {NAMES[id]}
            </Button>
          ))}
        </div>
      )}
    </div>
  );
}

/** Each below its number in the bar. */
export function MetricStrip(props: MetricsProps) {
  const { shown, missing, arrange, add, remove } = metricsOf(props);
  // The menu goes with the last one that can be added.
  const strip = useRowFocus<HTMLDivElement>();
  return (
    <div ref={strip} class="metric-strip">
      <DragList
        tight
        across
        items={shown}
        keyOf={(id) => id}
        onMove={arrange}
        handle={(id) => (
          <>
            <Icon name="drag" />
            <Drawing id={id} />
            <span class="metric-name">{NAMES[id]}</span>
          </>
        )}
      >
        {(id, order) => (
          <div class="metric">
            {order}
            {shown.length > 1 && <IconButton danger icon="close" label="外す" onPress={() => remove(id)} />}
          </div>
        )}
      </DragList>
      {missing.length > 0 && (
        <Menu
          look="icon"
          label="足す"
          button={<Icon name="plus" />}
          items={missing.map((id) => ({ label: NAMES[id], picture: <Drawing id={id} />, onPress: () => add(id) }))}
        />
      )}
    </div>
  );
}

/** As the bar has it. */
function Drawing({ id }: { id: MetricId }) {
  // biome-ignore lint/security/noDangerouslySetInnerHtml: a drawing of our own.
  return <span class="metric-drawing" data-no-i18n dangerouslySetInnerHTML={{ __html: METRIC_CATALOG[id].icon }} />;
}

import type { OverlaySettings } from '../../../rules/overlay/overlay-settings.ts';
import { BackgroundPicture } from '../../editor/overlay/looks/form/background.tsx';
import { FormSection } from '../../editor/overlay/looks/form/form-section.tsx';
import { type FormOf, LookColumns } from '../../editor/overlay/looks/form/look-columns.tsx';
import { MetricList } from '../../editor/overlay/looks/metrics.tsx';
import { Empty, Failed, Reading, SaveState } from '../../editor/ui/index.ts';
import { removeBackground, uploadBackground } from './background.ts';
import { LAYOUTS, LOOK_ROWS } from './form-rows.ts';
import { looksState, type OpenedLook, openedLook, readLooks } from './looks.ts';
import { arrangeMetrics } from './smart-bar.tsx';

const TITLES: Record<FormOf, string> = { 'gift-list': 'ギフト一覧設定', 'smart-bar': 'スマートバー設定' };

interface LookFormProps {
  of: FormOf;
  onClose(): unknown;
}

/** Each movement shows in the previews, and saves itself. */
export function LookForm({ of, onClose }: LookFormProps) {
  const look = openedLook.value;
  return (
    <FormSection title={TITLES[of]} onClose={onClose} actions={look && <SaveState state={look.record.state.value} />}>
      {look ? <Fields key={look.id} of={of} look={look} /> : <NoLook />}
    </FormSection>
  );
}

function NoLook() {
  const state = looksState.value;
  if (state.is === 'failed') return <Failed text={state.message} onRetry={() => readLooks()} />;
  if (state.is !== 'there') return <Reading />;
  return <Empty icon="desktop" text="プロファイルがありません。追加すると、ここで見た目を変えられます。" />;
}

function Fields({ of, look }: Pick<LookFormProps, 'of'> & { look: OpenedLook }) {
  const { record } = look;
  const stored = record.value.value;
  if (!stored) return <Reading />;
  // A layout of the other editor shows as a list here, and becomes one with the first change.
  const isKnown = stored.layout in LAYOUTS;
  const settings: OverlaySettings = isKnown ? stored : { ...stored, layout: 'list' };
  const onChange = (fields: Partial<OverlaySettings>) =>
    record.change(isKnown ? fields : { layout: 'list', ...fields });
  return (
    <LookColumns
      of={of}
      rows={LOOK_ROWS}
      settings={settings}
      onChange={onChange}
      metrics={<MetricList settings={settings} onChange={(fields) => arrangeMetrics(look, fields)} />}
      picture={
        <BackgroundPicture
          url={settings.bgUrl}
          onChoose={(file) => uploadBackground(look, file)}
          onRemove={() => removeBackground(look)}
        />
      }
    />
  );
}

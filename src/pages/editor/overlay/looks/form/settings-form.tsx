import { useEffect } from 'preact/hooks';
import { openRouletteModal } from '../../../rules/roulettes/index.ts';
import { Button, Failed, SaveState } from '../../../ui/index.ts';
import { MetricList } from '../metrics.tsx';
import { changeSettings, hasReadFailed, overlaySaving, overlaySettings, readSettings } from '../settings.ts';
import { readSlots, slotsState } from '../slots.ts';
import { BackgroundPicture } from './background.tsx';
import { FormSection } from './form-section.tsx';
import { BACKGROUND, GIFT_LIST_BASICS, GIFT_LIST_DETAILS } from './gift-list.ts';
import { type FormOf, LookColumns } from './look-columns.tsx';
import { SMART_BAR, WINS } from './smart-bar.ts';

const ROWS = {
  basics: GIFT_LIST_BASICS,
  details: GIFT_LIST_DETAILS,
  background: BACKGROUND,
  bar: SMART_BAR,
  wins: WINS,
};
const TITLES: Record<FormOf, string> = { 'gift-list': 'ギフト一覧の設定', 'smart-bar': 'スマートバーの設定' };

interface SettingsFormProps {
  of: FormOf;
  onClose(): unknown;
}

/** How one of the set's two overlays looks. Each movement shows above, and saves itself. */
export function SettingsForm({ of, onClose }: SettingsFormProps) {
  useEffect(() => {
    if (hasReadFailed.peek()) void readSettings();
  }, []);
  return (
    <FormSection
      title={TITLES[of]}
      onClose={onClose}
      actions={
        <>
          <SaveState state={overlaySaving.value} />
          {of === 'gift-list' && (
            <Button kind="quiet" icon="target" onPress={() => openRouletteModal()}>
              ルーレット設定
            </Button>
          )}
        </>
      }
    >
      <Fields of={of} />
    </FormSection>
  );
}

function Fields({ of }: Pick<SettingsFormProps, 'of'>) {
  const settings = overlaySettings.value;
  if (!settings) {
    const hasSlots = slotsState.value.is !== 'failed';
    if (hasSlots && !hasReadFailed.value) return <span class="ring" />;
    const retry = () => (hasSlots ? readSettings() : readSlots());
    return <Failed text="設定を読み込めませんでした。通信を確認してください。" onRetry={retry} />;
  }
  return (
    <LookColumns
      of={of}
      rows={ROWS}
      settings={settings}
      onChange={changeSettings}
      metrics={<MetricList settings={settings} />}
      picture={<BackgroundPicture url={settings.bgUrl} />}
    />
  );
}

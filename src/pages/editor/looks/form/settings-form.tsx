import { useEffect } from 'preact/hooks';
import { openRouletteModal } from '../../roulettes/index.ts';
import { Button, Failed, Fold, SaveState } from '../../ui/index.ts';
import { MetricList } from '../metrics.tsx';
import { changeSettings, hasReadFailed, overlaySaving, overlaySettings, readSettings } from '../settings.ts';
import { readSlots, slotsState } from '../slots.ts';
import { BackgroundPicture } from './background.tsx';
import { FormSection } from './form-section.tsx';
import { BACKGROUND, GIFT_LIST_BASICS, GIFT_LIST_DETAILS } from './gift-list.ts';
import { SettingFields } from './setting-fields.tsx';
import { SMART_BAR, WINS } from './smart-bar.ts';

const TITLES = { 'gift-list': 'ギフト一覧の設定', 'smart-bar': 'スマートバーの設定' };
export type FormOf = keyof typeof TITLES;

/** As long as the page lives. */
let areDetailsOpen = false;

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
            <Button kind="quiet" icon="target" onPress={openRouletteModal}>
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
  const shared = { settings, onChange: changeSettings };
  if (of === 'smart-bar') {
    return (
      <div class="settings-columns">
        <SettingFields column={SMART_BAR} {...shared} />
        <div class="setting-fields">
          <SettingFields column={WINS} {...shared} />
          <MetricList settings={settings} />
        </div>
      </div>
    );
  }
  return (
    <>
      <div class="settings-columns">
        {GIFT_LIST_BASICS.map((column, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they never change.
          <SettingFields key={index} column={column} {...shared} />
        ))}
      </div>
      <Fold
        title="詳細設定"
        startsOpen={areDetailsOpen}
        onToggle={(isOpen) => {
          areDetailsOpen = isOpen;
        }}
      >
        <div class="settings-columns">
          {GIFT_LIST_DETAILS.map((column) => (
            <SettingFields key={column.title} column={column} {...shared} />
          ))}
          <div class="setting-fields">
            <SettingFields column={BACKGROUND} {...shared} />
            <BackgroundPicture url={settings.bgUrl} />
          </div>
        </div>
      </Fold>
    </>
  );
}

import type { OverlaySettings } from '../../../rules/overlay/overlay-settings.ts';
import { FormSection } from '../../editor/looks/form/form-section.tsx';
import { SettingFields } from '../../editor/looks/form/setting-fields.tsx';
import type { SavedRecord } from '../../editor/saving/saved-record.ts';
import { Empty, Failed, Fold, Reading, SaveState } from '../../editor/ui/index.ts';
import { BACKGROUND, BASICS, DETAILS, LAYOUTS, SMART_BAR, WINS } from './form-rows.ts';
import { looksState, openedLook, readLooks } from './looks.ts';

const TITLES = { 'gift-list': 'ギフト一覧設定', 'smart-bar': 'スマートバー設定' };
export type FormOf = keyof typeof TITLES;

/** As long as the page lives. */
let areDetailsOpen = false;

interface LookFormProps {
  of: FormOf;
  onClose(): unknown;
}

/** Each movement shows in the previews, and saves itself. */
export function LookForm({ of, onClose }: LookFormProps) {
  const look = openedLook.value;
  return (
    <FormSection title={TITLES[of]} onClose={onClose} actions={look && <SaveState state={look.record.state.value} />}>
      {look ? <Fields key={look.id} of={of} record={look.record} /> : <NoLook />}
    </FormSection>
  );
}

function NoLook() {
  const state = looksState.value;
  if (state.is === 'failed') return <Failed text={state.message} onRetry={() => readLooks()} />;
  if (state.is !== 'there') return <Reading />;
  return <Empty icon="desktop" text="プロファイルがありません。追加すると、ここで見た目を変えられます。" />;
}

function Fields({ of, record }: Pick<LookFormProps, 'of'> & { record: SavedRecord<OverlaySettings> }) {
  const stored = record.value.value;
  if (!stored) return <Reading />;
  // A layout of the other editor shows as a list here, and becomes one with the first change.
  const isKnown = stored.layout in LAYOUTS;
  const settings: OverlaySettings = isKnown ? stored : { ...stored, layout: 'list' };
  const onChange = (fields: Partial<OverlaySettings>) =>
    record.change(isKnown ? fields : { layout: 'list', ...fields });
  const shared = { settings, onChange };
  if (of === 'smart-bar') {
    return (
      <div class="settings-columns">
        <SettingFields column={SMART_BAR} {...shared} />
        <SettingFields column={WINS} {...shared} />
      </div>
    );
  }
  return (
    <>
      <div class="settings-columns">
        {BASICS.map((column, index) => (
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
          {[...DETAILS, BACKGROUND].map((column) => (
            <SettingFields key={column.title} column={column} {...shared} />
          ))}
        </div>
      </Fold>
    </>
  );
}

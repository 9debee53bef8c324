import type { ComponentChildren } from 'preact';
import type { OverlaySettings } from '../../../../../rules/overlay/overlay-settings.ts';
import { Fold } from '../../../ui/index.ts';
import type { FormColumn } from './rows.ts';
import { SettingFields } from './setting-fields.tsx';

export type FormOf = 'gift-list' | 'smart-bar';

type Column = FormColumn<OverlaySettings>;

/** What can be set of a look. */
export type LookRows = Readonly<{
  /** What nearly every streamer sets, and the rest. */
  basics: readonly Column[];
  details: readonly Column[];
  background: Column;
  bar: Column;
  wins: Column;
}>;

interface LookColumnsProps {
  of: FormOf;
  rows: LookRows;
  settings: OverlaySettings;
  onChange(fields: Partial<OverlaySettings>): unknown;
  /** Which numbers the smart bar shows. */
  metrics: ComponentChildren;
  /** What lies behind the gift list. */
  picture: ComponentChildren;
}

/** As long as the page lives. */
let areDetailsOpen = false;

/** The fields for one of a look's two overlays. */
export function LookColumns({ of, rows, settings, onChange, metrics, picture }: LookColumnsProps) {
  const shared = { settings, onChange };
  if (of === 'smart-bar') {
    return (
      <div class="settings-columns">
        <SettingFields column={rows.bar} {...shared} />
        <div class="setting-fields">
          <SettingFields column={rows.wins} {...shared} />
          {metrics}
        </div>
      </div>
    );
  }
  return (
    <>
      <div class="settings-columns">
        {rows.basics.map((column, index) => (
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
          {rows.details.map((column) => (
            <SettingFields key={column.title} column={column} {...shared} />
          ))}
          <div class="setting-fields">
            <SettingFields column={rows.background} {...shared} />
            {picture}
          </div>
        </div>
      </Fold>
    </>
  );
}

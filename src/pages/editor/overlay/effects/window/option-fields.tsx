import type { EffectOptions } from '../../../../../rules/matching/effects.ts';
import { NumberField, Select } from '../../../ui/index.ts';

interface OptionFieldsProps {
  options: Readonly<Partial<EffectOptions>>;
  onChange(options: Partial<EffectOptions>): unknown;
}

/** What happens when an effect comes often. */
export function OptionFields({ options, onChange }: OptionFieldsProps) {
  const { burst = 'each', busy = 'queue', cooldownSec = 0, cooldownScope = 'all', maxQueue = 0 } = options;
  return (
    <div class="effect-options">
      <Select
        label="連打されたとき"
        value={burst}
        options={[
          { value: 'each', label: '個数ぶん流す' },
          { value: 'once', label: '1回だけ' },
        ]}
        onChange={(value) => onChange({ burst: value })}
      />
      <Select
        label="流れている間に来たら"
        value={busy}
        options={[
          { value: 'queue', label: '順番に流す' },
          { value: 'overlap', label: '重ねる' },
          { value: 'ignore', label: '無視' },
        ]}
        onChange={(value) => onChange({ busy: value })}
      />
      <div class="effect-line">
        <NumberField
          label="たまっていい回数"
          min={0}
          max={10_000}
          empty={{ value: 0, text: '上限なし' }}
          value={maxQueue}
          onChange={(value) => onChange({ maxQueue: value })}
        />
        <span>回まで</span>
      </div>
      <div class="effect-line">
        <NumberField
          label="次に反応するまで"
          min={0}
          max={3600}
          empty={{ value: 0 }}
          value={cooldownSec}
          onChange={(value) => onChange({ cooldownSec: value })}
        />
        <span>秒あける</span>
        <Select
          bare
          label="だれが"
          value={cooldownScope}
          options={[
            { value: 'all', label: 'だれでも' },
            { value: 'user', label: '同じ人だけ' },
          ]}
          onChange={(value) => onChange({ cooldownScope: value })}
        />
      </div>
    </div>
  );
}

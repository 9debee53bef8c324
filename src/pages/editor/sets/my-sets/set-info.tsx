import type { WebSet } from '../../../../rules/editor/sets.ts';
import { TriggerPicture } from '../../rules/gifts/index.ts';
import { Icon, Mark } from '../../ui/index.ts';
import { setInUse } from './set-marks.ts';
import { dayAndTime } from './set-times.ts';

/** What tells one set from another of the same game. */
export function SetInfo({ set }: { set: WebSet }) {
  const { id, name, favorite, actionCount = 0, icons = [] } = set;
  return (
    <span class="set-info">
      <span class="set-info-name">
        <strong data-no-i18n={Boolean(name) || undefined}>{name || 'セット'}</strong>
        {id === setInUse.value && <Mark kind="current">使用中</Mark>}
        {favorite && <Icon name="starred" />}
      </span>
      <span class="set-facts">
        <span>{lastUse(set)}</span>
        <span>{`アクション ${actionCount}つ`}</span>
      </span>
      <span class="set-icons">
        {icons.slice(0, 6).map(({ name: rule, ...trigger }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the first rules of a set have no other.
          <TriggerPicture key={index} {...trigger} rule={rule} />
        ))}
      </span>
    </span>
  );
}

/** Not every list knows when a set was used. */
function lastUse(set: WebSet): string {
  const { usedAt, updatedAt = '' } = set;
  const now = new Date();
  if (usedAt) return `最後に使った ${dayAndTime(usedAt, now)}`;
  const updated = `更新 ${dayAndTime(updatedAt, now)}`;
  return 'usedAt' in set ? `まだ使っていない・${updated}` : updated;
}

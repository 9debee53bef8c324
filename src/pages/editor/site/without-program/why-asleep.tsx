import { actions } from '../../rules/rule-list/index.ts';
import { areNeedsTold } from '../../sets/my-sets/index.ts';
import { Icon } from '../../ui/index.ts';

/** Above all that stands beside the open set. A set without rules has nothing there that could sleep. */
export function WhyAsleep() {
  if (actions.value?.length === 0 || areNeedsTold.value) return null;
  return (
    <p class="why-asleep">
      <Icon name="desktop" />
      サーバーやゲームの起動はPC版アプリで行います。
    </p>
  );
}

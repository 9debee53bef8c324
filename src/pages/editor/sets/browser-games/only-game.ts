import { computed } from '@preact/signals';
import { sendGameById } from '../../devices/pc-games/index.ts';
import { actions, setNeeds } from '../../rules/rule-list/index.ts';

/** The name of the game that all of the open set's rules are for, when the stream needs nothing but its screen. */
export const onlyGame = computed((): string | null => {
  const ids = setNeeds.value.webGames;
  const [first] = ids;
  if (!first || !actions.value?.length) return null;
  const isForThem = actions.value.every(({ steps = [] }) => {
    const games = steps.flatMap((step) => (step?.type === 'webgame' && step.game ? String(step.game) : []));
    return games.length > 0 && games.every((id) => ids.includes(id));
  });
  const isEnough = ids.every((id) => sendGameById(id)?.overlaysOptional);
  return isForThem && isEnough ? (sendGameById(first)?.name ?? first) : null;
});

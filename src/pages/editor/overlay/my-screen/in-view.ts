import { computed } from '@preact/signals';
import { topTab } from '../../frame/tabs.ts';
import { openedPane } from '../overlay-cards/index.ts';

export const PANE = 'myscreen';

export const isMyScreenShown = computed(() => topTab.value?.name === 'overlay' && openedPane.value === PANE);

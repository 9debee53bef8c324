import { registerTab } from './frame/tabs.ts';
import { ensureViewers, ViewersTab } from './tabs/viewers/index.ts';

registerTab({ name: 'viewers', label: '記録', view: ViewersTab, onShow: ensureViewers });

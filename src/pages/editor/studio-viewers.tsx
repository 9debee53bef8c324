import { registerTab } from './frame/tabs.ts';
import { ensureViewers, ViewersTab } from './viewers/index.ts';

registerTab({ name: 'viewers', label: '記録', view: ViewersTab, onShow: ensureViewers });

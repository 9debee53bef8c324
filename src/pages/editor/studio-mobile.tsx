import { registerTab } from './frame/tabs.ts';
import { MobileTab, showMobile } from './tabs/mobile/index.ts';

registerTab({ name: 'mobile', label: 'モバイル', view: () => <MobileTab />, onShow: showMobile });

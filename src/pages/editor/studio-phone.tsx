import { render } from 'preact';
import { keepProfileFresh } from './account/index.ts';
import { boot } from './boot.ts';
import { startRoblox } from './devices/roblox/index.ts';
import { tellTimeZone } from './frame/time-zone.ts';
import { DisconnectBanner, showWhatFits, soundDrops } from './live/connection/index.ts';
import { followSiteLive } from './live/connection/site/index.ts';
import { startSpeech } from './live/speech/index.ts';
import { startSiteSpeech } from './live/speech/site/index.ts';
import {
  closeSheetsByBack,
  followComputer,
  followHome,
  followSpeech,
  nameForPhonePage,
  PhonePage,
  SpeechSheet,
  showSetsHere,
  startPhoneFrame,
  startPhoneGuide,
} from './phone/phone-page/index.ts';
import { saveWhatIsLeft } from './phone/phone-rules/index.ts';
import { followLine } from './saving/line.ts';
import { saveOnLeaving } from './saving/save-gate.ts';
import { GameWindows, gpLoad } from './sets/games/index.ts';
import { ShareCodeWindows } from './sets/my-sets/index.ts';
import { startGuests } from './site/guests/index.tsx';
import { startMultiplayer } from './site/multiplayer/index.ts';
import { startRobloxGames } from './site/roblox-games/index.ts';
import { showMobile } from './tabs/mobile/index.ts';
import { Questions, Toast } from './ui/index.ts';

/** In this order. One that fails costs what it brings, and not the page. */
const steps = {
  followLine,
  saveWhatIsLeft: () => saveWhatIsLeft(boot.STUDIO_ME?.email ?? ''),
  startGuests,
  startSpeech,
  startSiteSpeech,
  followSpeech,
  startMultiplayer,
  startRoblox,
  startRobloxGames,
  showSetsHere,
  followComputer,
  showMobile,
  startGames: () => void gpLoad(),
  keepProfileFresh,
  followSiteLive,
  showWhatFits,
  soundDrops,
  saveOnLeaving,
  closeSheetsByBack,
  showPage,
  nameForPhonePage,
  followHome,
  startPhoneGuide,
  startPhoneFrame,
  tellTimeZone,
};

function showPage() {
  render(
    <>
      <PhonePage />
      <ShareCodeWindows />
      <GameWindows />
      <DisconnectBanner />
      <SpeechSheet />
      <Questions />
      <Toast />
    </>,
    document.getElementById('topMobilePane') ?? document.body,
  );
}

for (const [name, step] of Object.entries(steps)) {
  try {
    step();
  } catch (error) {
    console.warn(`[phone] ${name}`, error);
  }
}

import { startSiteLive } from './live/connection/site/index.ts';
import { startSiteSpeech } from './live/speech/site/index.ts';
import { startGuestShelf } from './overlay/overlay-cards/site/index.ts';
import { startGuestAccount } from './site/guest-account/index.tsx';
import { startGuests } from './site/guests/index.tsx';
import { startMultiplayer } from './site/multiplayer/index.ts';
import { startRoomCards } from './site/multiplayer/room-cards.tsx';
import { startPartner } from './site/partner/index.ts';
import { startProgramLinks } from './site/program-links/index.tsx';
import { startRobloxGames } from './site/roblox-games/index.ts';
import { startTabWristband } from './site/tab-wristband/index.tsx';
import { startWithoutProgram } from './site/without-program/index.ts';
import { startSiteGuide } from './tabs/first-live/site/index.tsx';

// What only the member site's pages have. They are built with it, and the program's without.
startGuests();
startGuestAccount();
startProgramLinks();
startSiteLive();
startTabWristband();
startMultiplayer();
startRoomCards();
startRobloxGames();
startSiteSpeech();
startPartner();
startWithoutProgram();
startSiteGuide();
startGuestShelf();

import { startSiteGuide } from './first-live/site/index.tsx';
import { startGuestAccount } from './guest-account/index.tsx';
import { startGuests } from './guests/index.tsx';
import { startSiteLive } from './live/site/index.ts';
import { startMultiplayer } from './multiplayer/index.ts';
import { startRoomCards } from './multiplayer/room-cards.tsx';
import { startGuestShelf } from './overlay-cards/site/index.ts';
import { startPartner } from './partner/index.ts';
import { startProgramLinks } from './program-links/index.tsx';
import { startRobloxGames } from './roblox-games/index.ts';
import { startSiteSpeech } from './speech/site/index.ts';
import { startTabWristband } from './tab-wristband/index.tsx';
import { startWithoutProgram } from './without-program/index.ts';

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

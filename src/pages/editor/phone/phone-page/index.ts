/**
 * The editor on the phone. The member site's phone page stands around it, with a bar of its own, and calls what it needs by
 * name.
 */
export { closeSheetsByBack } from './back.ts';
export { startPhoneFrame } from './frame.ts';
export { startPhoneGuide } from './guide.ts';
export { followHome } from './home.ts';
export { nameForPhonePage } from './names.ts';
export { showSetsHere } from './open-set.ts';
export { followComputer } from './other-devices.ts';
export { PhonePage } from './phone-page.tsx';
export { followSpeech, SpeechSheet } from './speech.tsx';

/** Everything that is seen and pressed. It knows no route and no store: it shows what it is given, and says what was done. */
export { EmojiText, splitEmoji, TriggerIcon } from './emoji.tsx';
export { TextField } from './fields/text-field.tsx';
export { appAlert, appChoice, appConfirm, Questions } from './floating/questions.tsx';
export { pcToast, Toast } from './floating/toast.tsx';
export { Window } from './floating/window.tsx';
export { Icon, type IconName } from './icon.tsx';
export { isOwnKey } from './keys.ts';
export { Button, IconButton } from './parts/button.tsx';
export { Badge, Mark } from './parts/marks.tsx';
export { Empty, Failed, Guarded } from './parts/states.tsx';
export { usePress } from './use-press.ts';
export { JA_VIEWER, TX } from './words.ts';

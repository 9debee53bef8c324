import { followErrors } from './client-log.ts';
import { followInbox } from './inbox.ts';

/** The way to the operators: questions, requests and reports of faults, and their answers. */
export { openInquiry } from './forms.ts';
export { HelpButton } from './help-button.tsx';
export { InquiryWindows } from './inquiry-windows.tsx';

export function startHelp(): void {
  followErrors();
  followInbox();
}

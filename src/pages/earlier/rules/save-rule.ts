import { sendCommand } from '../../editor/frame/server-events.ts';
import { appAlert } from '../../editor/ui/index.ts';
import { NOT_SENT } from '../page/send.ts';

/**
 * Nobody answers this command, and what is sent on a broken line is lost. False when it was not sent, which the streamer
 * has been told by then.
 */
export async function saveRule(username: string | undefined, action: object): Promise<boolean> {
  if (sendCommand('saveAction', { username, action })) return true;
  await appAlert(NOT_SENT);
  return false;
}

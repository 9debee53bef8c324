/** What the maker's app for the iPhone can do for the page that it shows. */
interface PhoneApp {
  call(plugin: string, method: string, options: object): Promise<unknown>;
}

/** The app's name for it stands here alone. */
const phoneApp = () => (globalThis as { PlumivoApp?: PhoneApp }).PlumivoApp;

/** Fails without the app, and with one that is too old for the method. */
export async function callPhone<Answer>(plugin: string, method: string, options: object = {}): Promise<Answer> {
  const app = phoneApp();
  if (!app?.call) throw new Error(`no way to the phone's app for ${plugin} ${method}`);
  return (await app.call(plugin, method, options)) as Answer;
}

/**
 * The maker's app for the iPhone, as far as its pages notice: a browser whose name for itself has "PlumivoApp" in it is
 * taken for the app. Each call stands on the console and in `phoneAppCalls`.
 */

const PACK_MS = 4000;
const SIGN_IN_MS = 1500;

const VOICES = [
  { id: 3, name: 'こだま', style: 'ノーマル', file: 0 },
  { id: 1, name: 'こだま', style: 'ささやき', file: 0 },
  { id: 8, name: 'つむじ', style: 'ノーマル', file: 1 },
];

const installed = new Set<number>();
let coming: { file: number; began: number } | null = null;
let isReading = false;

function packs() {
  const progress = coming ? Math.min(1, (Date.now() - coming.began) / PACK_MS) : 0;
  if (coming && progress === 1) {
    installed.add(coming.file);
    coming = null;
  }
  return { downloading: coming?.file ?? '', progress, installed: [...installed], error: '' };
}

const CALLS: Readonly<Record<string, (options: Record<string, unknown>) => unknown>> = {
  'BgAudio vvVoices': () => ({ voices: VOICES }),
  'BgAudio vvStatus': packs,
  'BgAudio vvDownload': ({ file }) => {
    coming = { file: Number(file), began: Date.now() };
    return packs();
  },
  'BgAudio vvRemove': ({ file }) => installed.delete(Number(file)),
  'BgAudio vvSay': () => ({}),
  'BgAudio startLive': () => {
    isReading = true;
  },
  'BgAudio stop': () => {
    isReading = false;
  },
  'BgAudio getSound': () => ({ running: isReading }),
  'QVRApp login': ({ provider }) => {
    // The phone's window would stand in front now, and lead back when it closes.
    setTimeout(
      () => location.assign(`/auth/${provider}/web?returnTo=${encodeURIComponent(location.pathname)}`),
      SIGN_IN_MS,
    );
    return { ok: true };
  },
  'QVRApp appleSignIn': ({ nonce }) => ({ ok: true, identityToken: `apple for ${nonce}` }),
};

if (navigator.userAgent.includes('PlumivoApp')) {
  const phoneAppCalls: string[] = [];
  const call = async (plugin: string, method: string, options: Record<string, unknown>) => {
    const name = `${plugin} ${method}`;
    phoneAppCalls.push(name);
    const { token, ...told } = options;
    console.log('[phone app]', name, told);
    const answer = CALLS[name];
    if (!answer) throw new Error(`the phone's app has no ${name}`);
    return answer(options);
  };
  Object.assign(window, { phoneAppCalls, PlumivoApp: { call } });
}

import type { Services } from '../../services.ts';

/**
 * Has the member site sign the requests to TikTok, in the streamer's name. It must run before the first connect: the
 * connector reads the address once, when it loads.
 */
export function setUpSigning({ config, log }: Pick<Services, 'config' | 'log'>, env: NodeJS.ProcessEnv): void {
  if (env.QVR_SIGN_PROXY === '0') {
    console.log('[sign] 代行は無効（QVR_SIGN_PROXY=0）＝従来どおり直接署名');
  } else if (!config.AUTH_TOKEN) {
    console.log('[sign] デバイストークンが無いため直接署名');
  } else {
    // The address holds the token, and the connector's errors can hold the address.
    const token = encodeURIComponent(config.AUTH_TOKEN);
    log.addSecret(token);
    const site = (env.AUTH_API_BASE || config.MEMBER_SITE_URL).replace(/\/+$/, '');
    env.SIGN_API_URL = `${site}/sign/${token}`;
    console.log('[sign] メンバーサイト経由で署名');
  }
}

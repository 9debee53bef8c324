import { randomUUID } from 'node:crypto';
import type { Services } from './services.ts';

/** The single account of this machine. It is there before the server listens, unless the database failed. */
export interface LocalAccount {
  /** Null until the account exists; it never changes afterwards. */
  readonly LOCAL_STREAMER_ID: number | null;
  /** Settles when the account exists, fails when it could not be made. */
  readonly _localUserReady: Promise<void>;
  /** The account's id, looked up once more when it is still missing. */
  findAccount(): number | null;
}

export const LOCAL_USER_LOGIN = 'local-user';

export function createLocalAccount(services: Pick<Services, 'db'>): LocalAccount {
  let id: number | null = null;
  const ready = new Promise<void>((resolve) => {
    id = provideAccount(services);
    resolve();
  });
  // Whoever needs the account waits for `ready` and sees the failure there.
  ready.catch((error) => console.error('[account]', error));
  return {
    get LOCAL_STREAMER_ID() {
      return id;
    },
    _localUserReady: ready,
    findAccount() {
      id ??= services.db.getStreamerAccount(LOCAL_USER_LOGIN)?.id ?? null;
      return id;
    },
  };
}

function provideAccount({ db }: Pick<Services, 'db'>): number {
  // Nothing ever compares a password with this: the device token is the login.
  const id = db.getStreamerAccount(LOCAL_USER_LOGIN)?.id ?? db.createStreamerAccount(LOCAL_USER_LOGIN, randomUUID());
  // A process that ended between the two left an account that can't keep any of the streamer's names.
  if (!db.getUserByStreamerId(id)) {
    db.addUser(LOCAL_USER_LOGIN, id);
    console.log('✅ ローカルユーザーを作成しました:', LOCAL_USER_LOGIN);
  }
  return id;
}

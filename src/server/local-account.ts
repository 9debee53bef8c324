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

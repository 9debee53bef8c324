/** The one streamer of this machine: the login identity and the ids on every platform. */
export interface Accounts {
  getUser(username: string): User | null;
  getUserByStreamerId(streamerId: number): Omit<User, 'streamerId'> | null;
  getPrimaryUser(): User | null;
  getAdminSettings(): { users: (User & { loginName: string | null; streamerAccountId: number | null })[] };
  addUser(username: string, streamerId?: number | null): void;
  deleteUser(username: string): void;
  getStreamerProfile(streamerId: number): StreamerProfile | null;
  /** Writes both names; another TikTok id also forgets the picture of the former one. */
  updateStreamerProfile(streamerId: number, tiktokId: unknown, minecraftUsername: unknown): void;
  updateStreamerYoutube(streamerId: number, channelId: unknown): void;
  updateStreamerKick(
    streamerId: number,
    channel: unknown,
    rooms?: { channelId?: unknown; chatroomId?: unknown } | null,
  ): void;
  updateStreamerTwitch(streamerId: number, channel: unknown): void;
  updateStreamerAvatar(streamerId: number, address: unknown): void;
  getStreamerAccount(loginName: string): StreamerAccount | undefined;
  createStreamerAccount(loginName: string, passwordHash: string): number;
  getAllMinecraftUsernames(): string[];
  /** Takes over the letter case that the Minecraft server reports. */
  correctMinecraftUsername(oldName: string, newName: string): void;
}

export interface User {
  dbId: number;
  username: string;
  streamerId: number | null;
  tiktokId: string;
  minecraftUsername: string;
  youtubeChannelId: string;
  kickChannel: string;
  kickRooms: { channelId: number; chatroomId: number } | null;
  twitchChannel: string;
  /** Always empty: actions belong to sets. */
  actions: never[];
}

export interface StreamerProfile {
  tiktokId: string;
  minecraftUsername: string;
  avatarUrl: string;
}

export interface StreamerAccount {
  id: number;
  login_name: string;
  password_hash: string;
}

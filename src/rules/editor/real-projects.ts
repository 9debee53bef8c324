/** Projects of the real world, as the member site's page gets them: viewers' gifts switch machines in the streamer's room. */
export interface RealProject {
  id: string;
  /** A set whose category has this name belongs to it. */
  name: string;
  /** One line. */
  desc: string;
  /** These four may be empty. */
  catchText: string;
  level: string;
  prepTime: string;
  rental: string;
  about: string;
  devices: readonly RoomMachine[];
  /** What a new set begins with. */
  rows: readonly { trigger: RealTrigger; sec: number }[];
  setup: readonly { t: string; d: string }[];
  needs: readonly string[];
  safety: readonly string[];
}

export interface RoomMachine {
  name: string;
  /** How it is connected. */
  via: string;
  buy: string;
  how: string;
}

/** "like", "follow", or else a gift. */
export interface RealTrigger {
  type?: string;
  /** So many likes. */
  every?: number;
  giftIds?: readonly (string | number)[];
  giftName?: string;
}

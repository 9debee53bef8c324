/**
 * Games for several players are opened by the member site's page alone: their windows ask it for what lets the streamer in.
 * The program knows none of them.
 */
type OpenRoom = (id: string, options?: RoomOptions) => boolean;

export interface RoomOptions {
  /** Opened beside the rules: the game shows its gift list as it was set up for the computer. */
  onPc?: boolean;
  /** An empty window that waits for it. */
  into?: Window | null;
}

let open: OpenRoom = () => false;

export function registerRooms(openRoom: OpenRoom): void {
  open = openRoom;
}

/**
 * Opens the window in which the streamer makes a room. False: there is none. Without `into` the streamer has been told why
 * by then.
 */
export const openRoom: OpenRoom = (id, options) => open(id, options);

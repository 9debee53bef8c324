/** The lines that the editor's log view shows: the newest 300, polled every few seconds. */
export interface EditorLog {
  pushWebEditorLog(message: string): void;
  /** The entries after the one with this number, oldest first. */
  webEditorLogSince(id: unknown): { appConnected: true; lines: { msg: string; at: string }[]; lastId: number };
}

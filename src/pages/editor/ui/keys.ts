/** Whether this key was pressed for itself. Those that end a composition of Japanese text mean nothing else. */
export function isOwnKey(event: KeyboardEvent, key: string): boolean {
  return event.key === key && !event.isComposing && event.keyCode !== 229;
}

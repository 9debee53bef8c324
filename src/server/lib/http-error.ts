/** A failure that is told as it stands to whoever has asked over HTTP. */
export function httpError(status: number, message: string): Error & { status: number; expose: true } {
  return Object.assign(new Error(message), { status, expose: true as const });
}

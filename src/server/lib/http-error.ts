/** A failure that is told as it stands to whoever has asked over HTTP. */
export function httpError(status: number, message: string, cause?: unknown): Error & { status: number; expose: true } {
  return Object.assign(new Error(message, { cause }), { status, expose: true as const });
}

/** The status of such a failure; undefined for one that would only tell how the program works. */
export function toldStatus(error: unknown): number | undefined {
  const { status, expose } = error as { status?: number; expose?: boolean };
  return status && (status < 500 || expose) ? status : undefined;
}

/** The message is for the streamer; `code` tells the program what it is about. */
export class KickError extends Error {
  readonly code: string;

  constructor(code: string, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

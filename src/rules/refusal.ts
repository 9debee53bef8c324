/** For good: the same is refused at any other time. Not so when somebody has to sign in first, or to wait. */
export function isRefused(status: number): boolean {
  return status >= 400 && status < 500 && ![401, 408, 429].includes(status);
}

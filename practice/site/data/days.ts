const DAY_MS = 86_400_000;

/** The streamer has used the site until yesterday, whenever that is. */
export function daysAgo(days: number, time: string): string {
  const day = new Date(Date.now() - days * DAY_MS);
  const parts = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  return `${parts.map((part) => String(part).padStart(2, '0')).join('-')} ${time}`;
}

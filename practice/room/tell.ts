/** What happened to a device or in a game, for whoever watches the practice room. */
export async function tellRoom(by: string, what: string): Promise<void> {
  if (!process.env.PRACTICE_ROOM) return;
  await fetch(`${process.env.PRACTICE_ROOM}/happened`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ by, what }),
  }).catch(() => {});
}

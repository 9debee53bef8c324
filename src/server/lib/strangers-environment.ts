/**
 * The environment for programs that aren't ours, games and their plugins for some. What would speak in the streamer's name
 * is left out. The address that signs requests to TikTok holds the account's token too.
 */
export function environmentForStrangers(): NodeJS.ProcessEnv {
  const { AUTH_TOKEN, SESSION_SECRET, SIGN_API_URL, RCON_PASSWORD, KICK_CLIENT_SECRET, ...others } = process.env;
  return others;
}

/** In the user data while a Minecraft game runs, and afterwards when nobody has seen its end. The server writes it. */
export const RUNNING_GAME = 'mc-server.pid.json';

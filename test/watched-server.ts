/** The whole server, which also tells how many timers and sockets it has open. */
import '../src/server/start.js';

process.on('message', (message) => {
  if (message !== 'what is open?') return;
  const open = process.getActiveResourcesInfo().filter((name) => name === 'Timeout' || name === 'TCPSocketWrap');
  process.send?.(open.length);
});

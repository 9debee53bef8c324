// What any server with these packages costs: plain JavaScript, no logic, and a compile cache as ours has one.
import { enableCompileCache, flushCompileCache } from 'node:module';

enableCompileCache(`${process.env.USER_DATA}/compile-cache`);
const { createServer } = await import('node:http');
const { default: Database } = await import('better-sqlite3');
const { default: express } = await import('express');
const { default: session } = await import('express-session');
const { Server } = await import('socket.io');

const db = new Database(`${process.env.USER_DATA}/data.db`);
db.pragma('journal_mode = WAL');
db.exec('CREATE TABLE IF NOT EXISTS settings (key TEXT PRIMARY KEY, value TEXT)');
const app = express();
app.use(session({ secret: 'bare', resave: false, saveUninitialized: false }));
app.get('/', (_request, response) => response.send('bare'));
const server = createServer(app);
new Server(server);
server.listen(Number(process.env.QVR_PORT), '127.0.0.1', () => {
  process.send('ready');
  flushCompileCache();
});

/** What a double click, a sign-in link and `npm start` run. */
import { runProgram } from './program.ts';

// Fixed, also when a setting moves the server's port: the sign-in page and the overlays know this one.
await runProgram('http://localhost:3000');

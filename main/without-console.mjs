// Starts the application where a double click opens a console for it, as on Windows and macOS. That would stand behind the
// windows all day, and end them when it is closed; on Windows, a start that fails would take it away before anybody had
// read why.
import { spawn } from 'node:child_process';
import { join } from 'node:path';

spawn(process.execPath, [...process.execArgv, join(import.meta.dirname, 'main.mjs'), ...process.argv.slice(2)], {
  detached: true,
  stdio: 'ignore',
}).unref();

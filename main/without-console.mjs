// Starts the application on Windows. Its console would stand behind the windows all day, and end them when it is closed;
// if the start failed, it would be gone before anybody had read why.
import { spawn } from 'node:child_process';
import { join } from 'node:path';

spawn(process.execPath, [...process.execArgv, join(import.meta.dirname, 'main.mjs'), ...process.argv.slice(2)], {
  detached: true,
  stdio: 'ignore',
}).unref();

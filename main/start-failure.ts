import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { findOnPath } from '../lib/process/search-path.ts';
import { APPLICATION_ROOT, applicationFolders } from './folders.ts';

const TITLE = 'Corvalen could not start';

/** Notes why the application didn't start, and shows it to its user. Resolves when this process may end. */
export async function tellOfFailure(reason: string): Promise<void> {
  const log = logStartFailure(reason);
  // Started from a menu, there is nobody who reads what a program prints.
  if (existsSync(join(APPLICATION_ROOT, 'release.json')) && !process.stderr.isTTY)
    await showStartFailure(log ? `${reason}\n\nThis is also noted in ${log}.` : reason);
}

async function showStartFailure(reason: string): Promise<void> {
  const command = messageCommand(reason);
  if (!command) return;
  const [program, ...args] = command;
  if (process.platform !== 'win32') {
    // It stays until the user has read it.
    spawn(program, args, { detached: true, stdio: 'ignore' })
      .on('error', () => {})
      .unref();
    return;
  }
  // PowerShell needs a console, if only one that nobody sees, and such a child ends with its parent.
  const message = spawn(program, args, { stdio: 'ignore', windowsHide: true });
  await once(message, 'exit').catch(() => {});
}

/** Whatever this desktop has. The application's own dialogs need what has just failed. */
export function messageCommand(
  text: string,
  platform = process.platform,
  env = process.env,
): [program: string, ...args: string[]] | null {
  if (platform === 'darwin') {
    const script = 'on run {title, reason}\ndisplay alert title message reason as critical\nend run';
    return ['osascript', '-e', script, TITLE, text];
  }
  if (platform === 'win32') {
    const literal = (value: string) => `'${value.replace(/['‘’‚‛]/g, '$&$&')}'`;
    const show = `(New-Object -ComObject WScript.Shell).Popup(${literal(text)}, 0, ${literal(TITLE)}, 16)`;
    return ['powershell', '-NoProfile', '-Command', show];
  }
  const commands: [string, ...string[]][] = [
    ['zenity', '--error', '--no-markup', '--width=420', `--title=${TITLE}`, `--text=${text}`],
    ['kdialog', '--title', TITLE, '--error', text],
    ['xmessage', '-center', '-title', TITLE, text],
    ['notify-send', '--urgency=critical', TITLE, text],
  ];
  if (env.XDG_CURRENT_DESKTOP?.includes('KDE')) commands.unshift(commands[1] as (typeof commands)[0]);
  return commands.find(([program]) => findOnPath(program, env)) ?? null;
}

/** Answers the log's path, or null where nothing can be written at all. */
export function logStartFailure(reason: string, folder = applicationFolders().logs): string | null {
  const line = `${new Date().toISOString()} ${TITLE}: ${reason}\n`;
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const file = join(folder, 'start.log');
    appendFileSync(file, line);
    return file;
  } catch {
    // Perhaps this very folder is what the start failed for.
  }
  try {
    const file = join(tmpdir(), `corvalen-start-${userInfo().username}.log`);
    // Everybody may write there: never through a link that another user has laid.
    rmSync(file, { force: true });
    appendFileSync(file, line, { flag: 'ax', mode: 0o600 });
    return file;
  } catch {
    return null;
  }
}

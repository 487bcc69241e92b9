import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { windowClass } from '../desktop/window-class.ts';
import { readTextFile, writeFileAtomic } from '../lib/files/atomic-file.ts';

/**
 * Puts the installation into the user's menu of applications. An archive can't do that itself, since it may be unpacked
 * anywhere. From the entry the desktop also knows whose the windows are, and their icon. Once the launcher is gone, menus
 * show the entry no more.
 */
export async function writeMenuEntry(home: string, launcher: string, icons: string[]): Promise<void> {
  const file = join(process.env.XDG_DATA_HOME || join(home, '.local', 'share'), 'applications', 'corvalen.desktop');
  const entry = `[Desktop Entry]
Type=Application
Name=Corvalen
Comment=Build and keep a design system
Categories=Graphics;Development;
TryExec=${escaped(launcher)}
Exec=${escaped(quoted(launcher))}
Icon=${escaped(icons.find((icon) => existsSync(icon)) ?? '')}
StartupWMClass=${windowClass()}
`;
  if ((await readTextFile(file)) !== entry) await writeFileAtomic(file, entry);
}

/** As one argument of a command line. */
const quoted = (path: string) => `"${path.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;
const escaped = (value: string) => value.replaceAll('\\', '\\\\');

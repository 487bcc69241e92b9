/** What a user downloads: one archive that unpacks to a whole installation. */
import { writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { create } from 'tar';
import { currentPlatform } from '../lib/updates/release-feed.ts';

/** Every system of today unpacks it, with the files' rights. */
export async function writeInstallationArchive(installation: string, version: string): Promise<string> {
  // Has to come before the packing, which takes the folder as it then is.
  writeFileSync(join(installation, 'README.txt'), readme(version));
  // Lies beside the installation, not in it, or the archive would take itself in.
  const file = join(dirname(installation), `Corvalen-${version}-${currentPlatform()}.tar.gz`);
  // Without a time of its own, every folder would be from 1970.
  const options = { gzip: true, portable: true, mtime: new Date() };
  // Packed from the parent folder by name, so that every path starts with the installation's
  // folder and unpacking makes that one folder.
  await create({ file, cwd: dirname(installation), ...options }, [basename(installation)]);
  return file;
}

/**
 * Pieces that `readme` sets into its text as they are, so their line breaks and leading spaces
 * count.
 */
interface SystemNotes {
  launcher: string;
  /** What has to be done before the first start. */
  first?: string;
  settings: string;
  /**
   * Has a line to itself, since a path such as the one for macOS is wider than the column.
   */
  data: string;
  /**
   * Follows the end of a line directly: it starts with a line break, or is empty and adds nothing.
   */
  more: string;
  /**
   * Continues a sentence, hence the leading space: "Delete the others above and the menu entry
   * too".
   */
  remove: string;
}

const SYSTEMS: Partial<Record<NodeJS.Platform, SystemNotes>> = {
  linux: {
    launcher: 'corvalen',
    settings: '~/.loom-desk',
    data: '~/.config/Corvalen',
    more: `
  ~/snap/<browser>/common/Corvalen
                       its windows' data in place of the above, if their browser is a snap
  ~/.local/share/applications/corvalen.desktop
                       its entry in the menu of applications, from the first start on`,
    remove: ' and the menu entry',
  },
  darwin: {
    launcher: 'corvalen',
    first: `
BEFORE THE FIRST START
  macOS blocks what was downloaded from a developer that Apple doesn't know. This lifts it: open
  Terminal, type the line below with a space at its end, drag this folder into Terminal's window,
  and press Enter.
    xattr -dr com.apple.quarantine
`,
    settings: '~/.loom-desk',
    data: '~/Library/Application Support/Corvalen',
    more: '',
    remove: '',
  },
  win32: {
    launcher: 'corvalen.cmd',
    settings: '%USERPROFILE%\\.loom-desk',
    data: '%APPDATA%\\Corvalen',
    more: '',
    remove: '',
  },
};

function readme(version: string, platform = process.platform): string {
  // A platform without an entry gets the notes for Linux.
  const { launcher, first = '', settings, data, more, remove } = SYSTEMS[platform] ?? (SYSTEMS.linux as SystemNotes);
  // The column is 20 wide: `~/.loom-desk` has 12 characters and gets 8 spaces, while the 24 of the
  // Windows path stay as they are and push the description to the right.
  const text = `Corvalen ${version}

Start it with "${launcher}" in this folder. The folder may lie anywhere.
${first}
WHAT IT NEEDS
  A desktop session, and Chromium, Chrome or Edge installed: one of them carries its windows.
  Nothing else. Node.js and npm are in this folder.

WHAT IT WRITES, AND WHERE
  this folder          new versions, installed when Corvalen quits. Where you may not
                       write, whoever looks after the folder updates it.
  ${settings.padEnd(20)} your settings, sign-ins, plugins and skills
  ${data}
                       its windows' data, and in "logs" what to send when something fails${more}
  Your projects lie where you put them. npm keeps the packages of your libraries in its own folder.

HOW TO REMOVE IT
  Quit Corvalen and delete this folder. Delete the others above${remove} too if you want to keep no settings.

The licenses of what comes with Corvalen: LICENSES.txt in versions/<version>.
`;
  // Converted once at the end, so the pieces above must contain plain `\n` only.
  return platform === 'win32' ? text.replaceAll('\n', '\r\n') : text;
}

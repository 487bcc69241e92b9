import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join } from 'node:path';

const NAMES_ON_PATH = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];

const USUAL_PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  // The system takes the one behind our windows for its user's own, which is mostly Chrome.
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ],
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((variable) => {
    const folder = process.env[variable];
    return folder
      ? [
          join(folder, 'Google', 'Chrome', 'Application', 'chrome.exe'),
          join(folder, 'Microsoft', 'Edge', 'Application', 'msedge.exe'),
        ]
      : [];
  }),
};

const NO_BROWSER =
  'Corvalen needs Chromium, Chrome or Edge. Install one of them, or set CORVALEN_BROWSER to the path of its executable.';

/** The user's own choice, which nothing takes the place of. */
export const namedBrowser = () => process.env.CORVALEN_BROWSER?.trim() || null;

/** The installed browser that carries the application's windows, or null. */
export function findBrowser(): string | null {
  const named = namedBrowser();
  if (named) return isExecutable(named) ? named : null;
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap((folder) => NAMES_ON_PATH.map((name) => join(folder, name)));
  const installed = [...onPath, ...(USUAL_PLACES[process.platform] ?? [])].filter(isExecutable);
  return installed.find((browser) => !snapOf(browser)) ?? installed[0] ?? null;
}

/**
 * The snap that a browser comes from, or null. Ubuntu's Chromium is one: the system keeps it out of the home's hidden
 * folders, and gives it a temporary folder of its own.
 */
export function snapOf(browser: string): string | null {
  if (process.platform !== 'linux') return null;
  try {
    const program = realpathSync(browser);
    // One program starts all snaps, and knows by the link's name which is meant.
    if (basename(program) === 'snap') return basename(browser);
    const script = statSync(program).size < 10_000 ? readFileSync(program, 'utf8') : '';
    return /\/snap\/bin\/([\w-]+)/.exec(script)?.[1] ?? null;
  } catch {
    return null;
  }
}

export function browserOrExplain(): string {
  const browser = findBrowser();
  if (browser) return browser;
  const named = namedBrowser();
  throw new Error(named ? notABrowser(named) : NO_BROWSER);
}

export const notABrowser = (path: string) =>
  `${path} isn't a browser that can show Corvalen's windows. Set CORVALEN_BROWSER to the executable of Chromium, Chrome or Edge.`;

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * Where the files of a page may come from: the project and the workspace or repository around it, installed packages, and
 * what the library's own settings name.
 */
const { existsSync, readdirSync, readFileSync, realpathSync } = require('node:fs');
const Module = require('node:module');
const { homedir } = require('node:os');
const { dirname, join, relative, resolve, sep } = require('node:path');

/** Kept in the environment, since workers and child processes read for the same page. */
const NAMED = 'CORVALEN_SHOWN_FOLDERS';
const IN_PACKAGE = /[\\/]node_modules[\\/]/;

/** A link is as good or bad as what it leads to. */
function realPath(path) {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}

const HOME = realPath(homedir());
const covers = (folder, path) => `${path}${sep}`.startsWith(folder.endsWith(sep) ? folder : folder + sep);
/** In such a folder lies all that the user has, whoever names it. */
const isTooMuch = (folder) => covers(folder, HOME);
/** Where the home folder itself is the project, what programs keep there about the user is none of it. */
const OF_PROGRAMS = /^(\.(?!(storybook|corvalen)\b)|(Library|AppData)[\\/])/i;

function upwards(folder) {
  const above = dirname(folder);
  return above === folder ? [folder] : [folder, ...upwards(above)];
}

function isRoot(folder) {
  if (['.git', '.hg', 'pnpm-workspace.yaml'].some((name) => existsSync(join(folder, name)))) return true;
  try {
    return 'workspaces' in JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  } catch {
    return false;
  }
}

/** Adds folders that the library's settings name. */
function show(folders) {
  add(folders.map(realPath).filter((folder) => !isTooMuch(folder)));
}

function add(folders) {
  process.env[NAMED] = JSON.stringify([...new Set([...JSON.parse(process.env[NAMED] ?? '[]'), ...folders])]);
}

/** The library, in which its tools start, may be there over a link only. */
function showProject(project) {
  const folders = [project, process.cwd()].map(realPath);
  show([...folders, ...folders.flatMap(upwards).filter(isRoot)]);
  if (realPath(project) === HOME) add([HOME]);
}

let shown = { text: '', folders: [] };

function isInFolder(path) {
  const text = process.env[NAMED] ?? '[]';
  if (text !== shown.text) shown = { text, folders: JSON.parse(text) };
  return shown.folders.some(
    (folder) => covers(folder, path) && !(folder === HOME && OF_PROGRAMS.test(relative(HOME, path))),
  );
}

/** The folders from which something was imported, beside those of packages: there begins the search for packages. */
const importing = new Set([process.cwd()]);

function isShown(path) {
  if (IN_PACKAGE.test(path)) return true;
  if (!isInFolder(path) && !isLinkedPackage(path) && !isPackageOfYarn(path)) return false;
  importing.add(dirname(path));
  return true;
}

/** Looked up anew each time: few files need it, and a package may be linked while its page is shown. */
function isLinkedPackage(path) {
  const folders = new Set([...importing].flatMap(upwards));
  return [...folders].some((folder) => linksIn(join(folder, 'node_modules')).some((linked) => covers(linked, path)));
}

function linksIn(folder) {
  let entries = [];
  try {
    entries = readdirSync(folder, { withFileTypes: true });
  } catch {}
  return entries.flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.name.startsWith('@') && entry.isDirectory()) return linksIn(path);
    const linked = entry.isSymbolicLink() ? realPath(path) : null;
    return linked && !isTooMuch(linked) && existsSync(join(linked, 'package.json')) ? [linked] : [];
  });
}

/** Yarn can do without `node_modules`: its packages stay in archives, for most people in their home folder. */
function isPackageOfYarn(path) {
  const yarn = Module.findPnpApi?.(process.cwd() + sep);
  const locators = yarn?.getAllLocators?.() ?? [];
  return locators.some((locator) => {
    const { packageLocation } = yarn.getPackageInformation(locator) ?? {};
    if (!packageLocation) return false;
    const place = yarn.resolveVirtual?.(packageLocation) ?? packageLocation;
    return path.endsWith('.zip') ? covers(path, place) : !isTooMuch(place) && covers(resolve(place), path);
  });
}

module.exports = { isShown, realPath, show, showProject, upwards };

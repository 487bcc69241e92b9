import { hasX } from './display.ts';

const ON_X = 'Corvalen';
/** Made by the browser from the address that its windows start with, which is always the same one. */
const ON_WAYLAND = 'chrome-desk.corvalen.localhost__blank.html-Default';

/** Told to the browser, which follows it on X only. */
export const WINDOW_CLASS_SWITCH = `--class=${ON_X}`;

/** By which a desktop knows whose the windows are: its menu entry names it too. */
export const windowClass = () => (hasX() ? ON_X : ON_WAYLAND);

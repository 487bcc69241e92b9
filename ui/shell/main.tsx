import './start-up/begin.ts';

// On its own, so that the services are asked before the browser has read all of the screens. The first start of an update
// waits for the promise, to learn whether its files are sound.
Object.assign(globalThis, { screensLoaded: import('./screens.tsx') });

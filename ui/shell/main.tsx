import './start-up/begin.ts';

// On its own, so that the services are asked before the browser has read all of the screens.
void import('./screens.tsx');

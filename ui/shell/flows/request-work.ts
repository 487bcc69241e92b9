import { type BeforeWork, proceedImmediately } from '../../branches/edit-intent.ts';

/** Every change that a screen starts asks here first. */
export const requestWork: BeforeWork = proceedImmediately;

/*
 * Starts `dev.ts` on the Node that the packages bring, once they are installed.
 */
import { continueWith } from './packages.mjs';

continueWith('dev.ts');

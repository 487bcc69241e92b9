/*
 * Hands `start.ts` to `continueWith`, which takes over from here.
 */
import { continueWith } from './packages.mjs';

continueWith('start.ts');

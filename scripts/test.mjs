/*
 * Hands `test.ts` to `continueWith`, which takes over from here.
 */
import { continueWith } from './packages.mjs';

continueWith('test.ts');

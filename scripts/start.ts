/*
 * Prepares what the application needs, and only then imports its entry.
 */
import { ensureBrowser, ensureDisplay, ensureInterface, ensureNodeRuntime } from './prepare.ts';

ensureDisplay();
ensureBrowser();
ensureNodeRuntime();
await ensureInterface();
console.log('Starting Corvalen …');
await import('../main/main.mjs');

import { ensureBrowser, ensureInterface, ensureNodeRuntime } from './prepare.ts';

ensureBrowser();
ensureNodeRuntime();
await ensureInterface();
console.log('Starting Corvalen …');
await import('../main/main.ts');

/** The sample studio in its own windows. All that it keeps lies in `build/dev`. Delete that folder to start anew. */
import { join } from 'node:path';
import { ensureBrowser, ensureDisplay, ensureNodeRuntime, root } from './prepare.ts';
import { openSampleStudio } from './sample-studio.ts';

ensureDisplay();
ensureBrowser();
ensureNodeRuntime();
await openSampleStudio(join(root, 'build', 'dev'));
console.log(`Starting Corvalen with the interface from ${process.env.CORVALEN_DEV_URL} …`);
await import('../main/main.mjs');

/** Notes what the tests start, for the end of the run. Each file of tests has a process of its own. */
import { appendFileSync } from 'node:fs';
import { inject } from 'vitest';
import { onEachChild } from './processes.ts';

const list = inject('startedChildren');
onEachChild((child) => appendFileSync(list, `${child}\n`));

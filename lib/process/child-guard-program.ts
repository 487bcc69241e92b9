/** Reads "+<process id>" and "-<process id>" until its parent is gone, then kills the groups that are left. */
import { createInterface } from 'node:readline';
import { signalGroup } from './children.ts';

const left = new Set<number>();

createInterface({ input: process.stdin })
  .on('line', (line) => {
    const pid = Number(line.slice(1));
    if (line.startsWith('+')) left.add(pid);
    else left.delete(pid);
  })
  .on('close', () => {
    for (const pid of left) signalGroup({ pid }, 'SIGKILL');
  });

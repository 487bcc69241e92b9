import { readdirSync, readFileSync } from 'node:fs';

/** The running processes whose environment holds a text. Only Linux tells; elsewhere there are none. */
export function processesWith(text: string): string[] {
  if (process.platform !== 'linux') return [];
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name) && name !== String(process.pid))
    .flatMap((id) => {
      try {
        const environment = readFileSync(`/proc/${id}/environ`, 'utf8');
        const command = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ').trim();
        return environment.includes(text) && command ? [`${id} ${command.slice(0, 200)}`] : [];
      } catch {
        return [];
      }
    });
}

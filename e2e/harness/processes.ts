import type { ChildProcess } from 'node:child_process';
import { subscribe } from 'node:diagnostics_channel';
import { readdirSync, readFileSync } from 'node:fs';

const LOOK_MS = 100;

interface Running {
  id: string;
  /** The system gives a number again once its process has ended. */
  startedAt: string;
  /** The numbers of its parent, its process group and its session. */
  from: string[];
  isOver: boolean;
}

/**
 * Remembers what some processes start, and what that starts, also once it has detached itself: it still bears the group or
 * the session of the one that did. Only Linux tells; elsewhere there is nothing.
 */
export class Descendants {
  /** When each was started, by its number; empty for one that was over too soon to tell. */
  readonly #known = new Map<string, string>();
  /** Those of them that nobody bore at the last look, neither as a process nor as its group or session. */
  #unborne = new Set<string>();
  /** How many of the first ones are known. */
  #taken = 0;
  readonly #timer = setInterval(() => this.#look(), LOOK_MS).unref();
  readonly #first: () => string[];

  /** The first ones, as `onEachChild` tells of them. There may be more of them at each look. */
  constructor(first: () => string[]) {
    this.#first = first;
  }

  /** Each of those that run now, with its command. */
  running(): string[] {
    return this.#look().flatMap(({ id }) => {
      const command = contentOf(`/proc/${id}/cmdline`).replaceAll('\0', ' ').trim();
      return command ? [`${id} ${command.slice(0, 200)}`] : [];
    });
  }

  forget(): void {
    clearInterval(this.#timer);
  }

  #look(): Running[] {
    const first = this.#first();
    for (const child of first.slice(this.#taken)) {
      const [id = '', startedAt = ''] = child.split(' ');
      this.#known.set(id, startedAt);
    }
    this.#taken = first.length;
    const ids = process.platform === 'linux' ? readdirSync('/proc') : [];
    const all = new Map(ids.flatMap((id) => readProcess(id) ?? []).map((one) => [one.id, one]));
    const isOurs = (id: string) =>
      this.#known.has(id) && (!all.has(id) || all.get(id)?.startedAt === this.#known.get(id));
    // A child may be listed before its parent.
    for (let before = -1; before !== this.#known.size; ) {
      before = this.#known.size;
      for (const { id, startedAt, from } of all.values()) {
        if (!isOurs(id) && from.some(isOurs)) this.#known.set(id, startedAt);
      }
    }
    // The system gives a number to a stranger once no process, group or session bears it.
    const borne = new Set([...all.values()].flatMap(({ id, from }) => [id, ...from]));
    const unborne = [...this.#known.keys()].filter((id) => !borne.has(id));
    for (const id of this.#known.keys()) {
      const isStrangers = all.has(id) && !isOurs(id);
      // One look can miss a child that starts meanwhile, and still bears the number as its group.
      if (isStrangers || (this.#unborne.has(id) && !borne.has(id))) this.#known.delete(id);
    }
    this.#unborne = new Set(unborne);
    return [...all.values()].filter(({ id, isOver }) => isOurs(id) && !isOver);
  }
}

/** Tells of each child of this process as it starts: one that ends at once may leave others behind. */
export function onEachChild(tell: (child: string) => void): void {
  subscribe('child_process', (message) => {
    const { process: child } = message as { process: ChildProcess };
    child.once('spawn', () => tell(nameOf(child)));
  });
}

/** As `Descendants` knows a process. */
export const nameOf = ({ pid }: ChildProcess) => `${pid} ${readProcess(String(pid))?.startedAt ?? ''}`;

function readProcess(id: string): Running | null {
  if (!/^\d+$/.test(id)) return null;
  const stat = contentOf(`/proc/${id}/stat`);
  // The program's name stands in brackets and may hold blanks and brackets itself.
  const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
  const [state, parent, group, session] = fields;
  if (!state || !parent || !group || !session) return null;
  return { id, startedAt: fields[19] ?? '', from: [parent, group, session], isOver: state === 'Z' };
}

function contentOf(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

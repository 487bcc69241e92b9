import { join } from 'node:path';

const UI = join(import.meta.dirname, '..', 'ui');

/**
 * What the window reads one after the other. Each part is one file, since the number of files costs more time here than
 * their size: they come from this machine.
 */
const PARTS = {
  begin: 'shell/start-up/begin.ts',
  screens: 'shell/screens.tsx',
  studio: 'shell/frame.tsx',
};

/** Only what is asked for of it is read: of the kit's members by their one door, of the icons by their list. */
const KIT_MEMBER = /\/ui\/kit\/[^/]+\/[^/]+\.tsx?$/;
const ICONS = '/lucide-react/';

export const hasSideEffects = (module: string): boolean => !KIT_MEMBER.test(module);

interface Graph {
  getModuleInfo(module: string): { importedIds: string[] } | null;
}

/** Answers the part that a module belongs to: the first that can't do without it. Null for what is read later. */
export function interfaceParts(): (module: string, graph: Graph) => string | null {
  const parts = new Map<string, string>();
  return (module, graph) => {
    if (parts.size === 0) {
      for (const [part, start] of Object.entries(PARTS)) {
        const add = (id: string) => {
          if (parts.has(id) || id.includes(ICONS)) return;
          parts.set(id, part);
          graph.getModuleInfo(id)?.importedIds.forEach(add);
        };
        add(join(UI, start));
      }
    }
    return parts.get(module) ?? null;
  };
}
